import { onScopeDispose } from 'vue';
import { steadyNow } from '@common/steady-time';
import { usePersonalInfoModule, useRootStore } from '@classroom/store';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { useClassroom } from '../page';
import type { LessonEdit } from '../services/group/notices';

const EDIT_DELAY_MS = 3000;

/** Reacts to administrators, another login and the end of a connection while the class is open. */
export function useRoomEvents() {
  const { services, ipc } = useClassroom();
  const { courseManage, quorvoTim, quorvoTrtc, user } = services;
  const root = useRootStore();
  const self = usePersonalInfoModule();
  const timers = new Set<ReturnType<typeof setTimeout>>();

  async function applyEdit(edit: LessonEdit, toldAt: number): Promise<void> {
    const { beforeTime = 0, endTime = 0, currentPlatformUser } = edit;
    if (edit.stopTime) {
      self.commit('setStopTime', edit.stopTime);
      services.lesson.changeLocalLessonData({ stop_time: edit.stopTime });
    }
    if (edit.isUpdatePlatformUser && currentPlatformUser !== undefined) {
      courseManage.keepPlatformNumber(currentPlatformUser, toldAt);
    }
    if (edit.isUpdateStartTime && (root.beforeClass || root.interactiveStage)) {
      root.commit('setPlannedEnd', { toStart: beforeTime, toEnd: endTime });
      courseManage.updateBeforeClassLessonState(beforeTime);
    }
    // There may be fewer places on the podium now: the list tells which members have lost theirs.
    void user.getOperateAuthUserList(true);
    if (user.isStudentRole() && root.beforeClass) await courseManage.closeBigClass();
    // The store may still have the times of the entry, which would set the countdown back.
    else if (edit.isUpdateStartTime) courseManage.emit('schedule-changed');
  }

  function leaveAsRemoved(): void {
    ipc.handleAssistantKickedOut();
    services.quorvoBoard?.destroy();
    void courseManage.closeBigClass();
  }

  const stops = [
    quorvoTim.on('admin-edit-lesson-info', (edit) => {
      toast.warning(t('c_courseModifiedByAdminMsg'));
      const toldAt = steadyNow();
      timers.add(setTimeout(() => void applyEdit(edit, toldAt), EDIT_DELAY_MS));
    }),
    quorvoTim.on('admin-edit-assistant-info', ({ userIds }) => {
      if (userIds?.includes(self.getSelfUserId)) leaveAsRemoved();
    }),
    quorvoTim.on('admin-edit-teacher-info', ({ teacher_ids: ids }) => {
      if (ids?.includes(self.getSelfUserId)) leaveAsRemoved();
      else if (ids?.length) void user.getOperateAuthUserList();
    }),
    quorvoTim.on('kicked-out', () => {
      ipc.handleKickedOut();
      // The class goes on at the user's other client, with its recording and carousel.
      ipc.stopShareRecord();
      ipc.closeBigClass();
    }),
    quorvoTrtc.on('on-exit-room', () => void courseManage.closeBigClass('reload')),
    courseManage.on('auto-report-log', () => {
      const userId = self.getSelfUserId;
      if (userId)
        ipc.reportXLog({ timeStamp: Date.now(), originType: 1, type: 'autoReport', userId, day: 1 });
    }),
  ];
  onScopeDispose(() => {
    stops.forEach((stop) => stop());
    timers.forEach(clearTimeout);
  });
}
