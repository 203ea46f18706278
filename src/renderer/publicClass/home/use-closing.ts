import { onScopeDispose, ref } from 'vue';
import { LessonStates } from '@foundation/constants';
import { t } from '@foundation/language';
import { publicClassReport } from '@foundation/reports';
import { LocalStore } from '@foundation/settings';
import { answerOf, dismissConfirm, isConfirmed } from '@foundation/ui';
import FinishLive from '../dialogs/settings/FinishLive.vue';
import LiveEndPanel from '../dialogs/settings/LiveEndPanel.vue';
import { usePublicClass } from '../page';
import { teacherNamed } from '../services/stage/between-teachers';
import { homeText } from './texts';
import { useMulTeachersModule, usePublicClassStore, useRoomModule } from '../store';

/** The window goes at the latest this long after it was hidden. */
const LONGEST_EXIT_MS = 5000;
const LEAVING = 'leave-live';

/** Every way out of the room: asked where something would be lost, and never waited for without an end. */
export function useClosing() {
  const { services, ipc } = usePublicClass();
  const room = useRoomModule();
  const live = usePublicClassStore();
  const teachers = useMulTeachersModule();
  let isClosing = false;
  /** He has to leave, and reads why. */
  let isSentOut = false;
  /** The server is asked to end the live. */
  const isEnding = ref(false);
  /** Nothing is left but the summary of the live. */
  let isOver = false;

  function finishWindowClose(): void {
    LocalStore.setData({ liveStreamFlag: null });
    ipc.changePublicClassCloseFlag(0);
    ipc.closePublicClass();
  }

  /** `isEnd`: the live ends for good; what the server doesn't end is paused, and the teacher learns that first. */
  async function handleCloseAction(isEnd = false): Promise<void> {
    if (isClosing) return;
    isClosing = true;
    let hasEnded = false;
    if (isEnd) {
      isEnding.value = true;
      hasEnded = await services.run.endForGood();
    }
    if (isEnd && !hasEnded) {
      isEnding.value = false;
      await isConfirmed({ title: t('inform'), message: homeText('endFailed'), cancelText: '' });
    }
    const { alive_id = '', app_id = '' } = room.roomInfo;
    if (hasEnded) ipc.sendToTargetWindow('entrance', 'publicClassOver', { alive_id, app_id });
    if (hasEnded && live.isDaviv) {
      isOver = true;
      await services.run.leave(hasEnded);
      live.lessonState = LessonStates.AFTER_CLASS;
      isEnding.value = false;
      await answerOf(LiveEndPanel, () => ({ ask: () => services.room.getEndAliveMsg() }));
      finishWindowClose();
      return;
    }
    ipc.hidePublicClass();
    setTimeout(finishWindowClose, LONGEST_EXIT_MS);
    services.quorvoTrtc.on('on-exit-room', finishWindowClose);
    await services.run.leave(hasEnded);
  }

  /** The live: also that of a host who has come back and not started it again. */
  const endsWithHim = () => live.inClass || (room.isRoundTable && room.isHost && room.streamPushing);

  /** What leaving costs, or nothing to ask. */
  function leaveQuestion(): { title: string; message?: string } | undefined {
    if (room.isRoundTable && !room.isHost) {
      const message = teachers.onStage ? t('l_leaveRemind') : undefined;
      return { title: t('l_temporarilyLeaveRemind'), message };
    }
    if (endsWithHim()) return { title: t('l_exitConfirm'), message: t('l_liveExitRemind') };
    if (!room.isRoundTable) return undefined;
    return { title: t('l_confirmLeave'), message: t('l_leaveRoomTeacherBreak') };
  }

  async function leave(): Promise<void> {
    if (isOver) return finishWindowClose();
    const question = isSentOut ? undefined : leaveQuestion();
    // The window can be closed from outside while the question stands.
    dismissConfirm(LEAVING);
    if (!question || (await isConfirmed({ ...question, confirmType: LEAVING }))) await handleCloseAction();
  }

  /** The system closes the window: a round table is asked about only where somebody would lose something. */
  async function leaveBySystem(): Promise<void> {
    const isMissed = room.isHost ? endsWithHim() || teachers.onStageCount > 1 : teachers.onStage;
    if (room.isRoundTable && !isMissed && !isOver) await handleCloseAction();
    else await leave();
  }

  /** Pause or end: two choices whose consequences differ. */
  async function stop(): Promise<void> {
    publicClassReport({ content: '结束直播' });
    const choice = await answerOf<'pause' | 'end' | undefined>(FinishLive, () => ({}));
    services.sensorsLogService.click('取消');
    // The live may be another teacher's by now.
    if (!choice || isSentOut) return;
    services.quorvoErrorReport.report({
      api_url: choice === 'end' ? 'end_live' : 'pause_live',
      api_code: 200,
    });
    await handleCloseAction(choice === 'end');
  }

  /** There is nothing left to decide: the reason is told, then the window closes. */
  async function beSentOut(title: string, message: string, confirmText = t('c_iKnow')): Promise<void> {
    if (isClosing || isSentOut) return;
    isSentOut = true;
    dismissConfirm(LEAVING);
    await isConfirmed({ title, message, confirmText, cancelText: '' });
    await handleCloseAction();
  }

  const { run, quorvoTim } = services;
  const subscriptions = [
    services.on('replaced', (wasLive) => {
      const title = t(wasLive ? 'l_user_remove_self_title_back' : 'l_user_remove_self_title_fron');
      services.sensorsLogService.answerTakeOver('leave', wasLive);
      void beSentOut(title, t('l_user_remove_self_desc'), t('l_back_list'));
    }),
    run.on('lostLive', ({ teacherName, beforeClass }) => {
      const who = teacherName
        ? teacherNamed(teacherName)
        : t(live.isDaviv ? 'l_otherAnchor' : 'l_otherTeacher');
      const what = t(beforeClass ? 'l_beenSwitchConfirm' : 'l_switchConfirm');
      void beSentOut(t('inform'), who + what + t(room.theirLive ? 'l_liveSuspend' : 'l_previewSuspend'));
    }),
    run.on(
      'stopped',
      () => void beSentOut(t('inform'), t(room.roomEnd ? 'l_liveEndManually' : 'l_leaveTooLong')),
    ),
    run.on('notPushed', () => void beSentOut(t('inform'), homeText('notPushed'), t('sure'))),
    quorvoTim.on('liveStopped', () => {
      if (isClosing) return;
      const { alive_id = '', app_id = '' } = room.roomInfo;
      ipc.sendToTargetWindow('entrance', 'publicClassOver', { alive_id, app_id });
      void beSentOut(t('inform'), t('l_liveEndManually'));
    }),
  ];
  onScopeDispose(() => subscriptions.forEach((end) => end()));
  ipc.registerIpcEvent('publicClassClose', () => void leaveBySystem());

  return { leave, stop, handleCloseAction, isEnding };
}
