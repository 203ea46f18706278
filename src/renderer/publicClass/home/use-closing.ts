import { whenever } from '@vueuse/core';
import { ref } from 'vue';
import { endWithScope } from '@foundation/utilities/end-with-scope';
import { t } from '@foundation/language';
import { publicClassReport } from '@foundation/reports';
import { LocalStore } from '@foundation/settings';
import { answerOf, dismissConfirm, isConfirmed } from '@foundation/ui';
import FinishLive from '../dialogs/settings/FinishLive.vue';
import LiveEndPanel from '../dialogs/settings/LiveEndPanel.vue';
import { usePublicClass } from '../page';
import { shopCommands } from '../services/api';
import { homeText } from './texts';
import { useMulTeachersModule, usePublicClassStore, useRoomModule, teacherNamed } from '../store';

const LEAVING = 'leave-live';

/** Every way out of the room: asked where something would be lost, and never waited for without an end. */
export function useClosing() {
  const { services, ipc } = usePublicClass();
  const room = useRoomModule();
  const live = usePublicClassStore();
  const teachers = useMulTeachersModule();
  let isClosing = false;
  /** The teacher has to leave, and reads why. */
  let isSentOut = false;
  /** The server is asked to end the live. */
  const isEnding = ref(false);
  /** Nothing is left but the summary of the live. */
  let isOver = false;

  /** `leaving` resolves when the last requests are done, or take too long. */
  async function closeWindow(leaving: Promise<void>): Promise<void> {
    ipc.hidePublicClass();
    await leaving.catch(ipc.logFailure);
    LocalStore.setData({ liveStreamFlag: null });
    ipc.changePublicClassCloseFlag(0);
    ipc.closePublicClass();
  }

  /** `isEnd`: the live ends for good; what the server doesn't end is paused, and the teacher learns of it. */
  async function handleCloseAction(isEnd = false): Promise<void> {
    if (isClosing) return;
    isClosing = true;
    isEnding.value = isEnd;
    const hasEnded = isEnd && (await services.run.endForGood());
    const leaving = services.run.leave(hasEnded);
    if (isEnd && !hasEnded) {
      isEnding.value = false;
      await isConfirmed({ title: t('inform'), message: homeText('endFailed'), cancelText: '' });
    }
    if (hasEnded) offerFigures();
    if (hasEnded && live.isDaviv) {
      isOver = true;
      await leaving;
      isEnding.value = false;
      await answerOf(LiveEndPanel, () => ({ ask: () => shopCommands.getEndAliveMsg() }));
    }
    await closeWindow(leaving);
  }

  /** The course home shows what the live has brought. */
  function offerFigures(): void {
    const { alive_id = '', app_id = '' } = room.roomInfo;
    ipc.sendToTargetWindow('entrance', 'publicClassOver', { alive_id, app_id });
  }

  async function leave(): Promise<void> {
    if (isOver) return closeWindow(Promise.resolve());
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

  followEnds(beSentOut, () => {
    if (!isClosing) offerFigures();
  });
  ipc.registerIpcEvent('publicClassClose', () => void leaveBySystem());

  return { leave, stop, handleCloseAction, isEnding };
}

/** The live: also that of a host who has come back and not started it again. */
function endsWithHim(): boolean {
  const { isRoundTable, isHost, streamPushing } = useRoomModule();
  return usePublicClassStore().inClass || (isRoundTable && isHost && streamPushing);
}

/** The question before this teacher leaves, where he or others would lose something. */
function leaveQuestion(): { title: string; message?: string } | undefined {
  const room = useRoomModule();
  if (room.isRoundTable && !room.isHost) {
    const message = useMulTeachersModule().onStage ? t('l_leaveRemind') : undefined;
    return { title: t('l_temporarilyLeaveRemind'), message };
  }
  if (endsWithHim()) return { title: t('l_exitConfirm'), message: t('l_liveExitRemind') };
  if (!room.isRoundTable) return undefined;
  return { title: t('l_confirmLeave'), message: t('l_leaveRoomTeacherBreak') };
}

/** Others, or the server, end what this teacher does in the room; `onStopped`: the live is over for good. */
function followEnds(
  beSentOut: (title: string, message: string, confirmText?: string) => Promise<void>,
  onStopped: () => void,
): void {
  const { services } = usePublicClass();
  const { run, quorvoTim } = services;
  const room = useRoomModule();
  endWithScope(
    services.on('replaced', (wasLive) => {
      const title = t(wasLive ? 'l_user_remove_self_title_back' : 'l_user_remove_self_title_fron');
      services.sensorsLogService.answerTakeOver('leave', wasLive);
      void beSentOut(title, t('l_user_remove_self_desc'), t('l_back_list'));
    }),
    run.on('lostLive', ({ teacherName, beforeClass }) => {
      const who = teacherName
        ? teacherNamed(teacherName)
        : t(usePublicClassStore().isDaviv ? 'l_otherAnchor' : 'l_otherTeacher');
      const what = t(beforeClass ? 'l_beenSwitchConfirm' : 'l_switchConfirm');
      void beSentOut(t('inform'), who + what + t(room.theirLive ? 'l_liveSuspend' : 'l_previewSuspend'));
    }),
    run.on(
      'stopped',
      () => void beSentOut(t('inform'), t(room.roomEnd ? 'l_liveEndManually' : 'l_leaveTooLong')),
    ),
    run.on('notPushed', () => void beSentOut(t('inform'), homeText('notPushed'), t('sure'))),
    quorvoTim.on('liveStopped', () => {
      onStopped();
      void beSentOut(t('inform'), t('l_liveEndManually'));
    }),
  );
  // Also for a teacher who enters as the live ends.
  whenever(
    () => room.roomEnd,
    () => void beSentOut(t('inform'), t('l_liveEndManually')),
  );
}
