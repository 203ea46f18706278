import { onScopeDispose } from 'vue';
import type { TeacherMessages } from '@common/live-messages';
import { t, type TextKey } from '@foundation/language';
import { toast } from '@foundation/ui';
import { usePublicClass } from '../../page';
import type { Received } from '../../services/contract';
import { filterDaviv, isOwn, useMulTeachersModule, useRoomModule } from '../../store';

/**
 * What other teachers of a round table switch to. They have told the server themselves, and its word alone changes the
 * own layout: by now this teacher may show something newer.
 */
export function useModeNotices(): void {
  const { services, ipc } = usePublicClass();
  const { room, quorvoTim, stage } = services;
  const load = (task: Promise<unknown>) => void task.catch((error) => ipc.consoleLog(error, 'warn'));

  function hear<Kind extends keyof TeacherMessages>(
    kind: Kind,
    text: TextKey,
    follow: (message: Received<TeacherMessages[Kind]>) => boolean | void = () => {},
  ): void {
    const stop = quorvoTim.on(kind, ((message: Received<TeacherMessages[Kind]>) => {
      if (!useRoomModule().isRoundTable || isOwn(message.teacherId)) return;
      if (follow(message) === false) return;
      toast.warning(`“${message.teacherName}” ${filterDaviv(t(text))}`);
    }) as never);
    onScopeDispose(stop);
  }

  hear('switchToCamera', 'l_switchCameraMode', () => {
    void stage.refresh();
  });
  hear('switchToCourse', 'l_startedDemonstrateCourseware', () => {
    load(room.getCourseware());
  });
  hear('switchBoardIndex', 'l_startedDemonstrateWhiteboard', ({ switchUser }) => {
    load(room.getUsingWhiteboard());
    return Boolean(switchUser);
  });
  hear('deleteCourseware', 'l_closedCourseware');
  hear('deleteBoard', 'l_deletedWhiteboard');
  hear('tipsScreenCapture', 'l_startedScreenSharing', () => {
    void stage.refresh();
  });
  hear('stopScreenSharing', 'l_stoppedScreenSharing', () => {
    if (useMulTeachersModule().sharingMyScreen) return false;
    void stage.refresh();
  });
}
