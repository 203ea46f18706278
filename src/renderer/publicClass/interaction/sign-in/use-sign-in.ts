/*
 * Keeps the shared interaction store in step with the sign-in the server reports for the live.
 * Setup, room entry, sign-in messages, a clock that has run out and the teacher's own start or end
 * all lead to follow, which asks the server and then shows the running sign-in or winds the
 * display down. While one runs, a clock recomputes the seconds left and a poll fetches how many
 * have signed in. Where queries overlap, only the latest may change what is shown.
 */
import { useIntervalFn, useTimeoutPoll } from '@vueuse/core';
import { onScopeDispose } from 'vue';
import { steadyNow } from '@common/steady-time';
import { carryOut, failureText, leaveTrace, untilAnswered } from '@foundation/http';
import { t, type TextKey } from '@foundation/language';
import { isConfirmed, toast, type Toast } from '@foundation/ui';
import { latestOnly } from '@foundation/utilities/latest-only';
import { SIGN_IN_END_SHOWN_MS, SIGNED_COUNT_POLL_MS } from '../../constants/times';
import { usePublicClass } from '../../page';
import { signInCommands, type RunningSignIn } from '../../services/api';
import { useInteractionModule } from '../../store';
import { signInText } from './texts';

const IS_RUNNING = 1;
/**
 * Refusal codes with a wording of their own; any other failure is told as notStarted with its
 * reason.
 */
const REFUSALS: Record<number, TextKey> = {
  1: 'attendance.initiateFailMsg',
  11: 'attendance.initiateFailMsg',
  33: 'attendance.existAttendanceMsg',
};

/** The sign-in of the live, whichever teacher began it. The server says whether one runs. */
export function useSignIn() {
  const { quorvoTim } = usePublicClass().services;
  const signIn = useInteractionModule();
  // Kept apart from beginCount, so that a new count never outdates a query for the sign-in itself.
  const begin = latestOnly();
  const beginCount = latestOnly();
  // On the scale of steadyNow, in ms. The seconds left are derived from it on each tick, so late
  // ticks don't add up to an error.
  let endsAt = 0;
  let endedHere = '';

  const readRunning = async (): Promise<RunningSignIn['sign'] | undefined> => {
    const last = await signInCommands.lastSignIn();
    return last?.state === IS_RUNNING ? last.sign : undefined;
  };

  async function count(): Promise<void> {
    const { signId } = signIn;
    const isLatest = beginCount();
    // The next look follows soon.
    const answer = await signInCommands.getCurrentSignUserCount(signId).catch(leaveTrace);
    // An answer for an earlier sign-in must not be shown as the count of the present one. After a
    // failed request the old number stays.
    if (answer && isLatest() && signId === signIn.signId)
      signIn.signedCount = Number(answer.users_count) || 0;
  }

  const counting = useTimeoutPoll(count, SIGNED_COUNT_POLL_MS, { immediate: false });
  const clock = useIntervalFn(
    () => {
      // Rounded up, so 0 appears only when the time is over: 2400 ms left show as 3, 200 ms as 1.
      signIn.signCutDown = Math.max(0, Math.ceil((endsAt - steadyNow()) / 1000));
      if (signIn.signCutDown > 0) return;
      // Without the pause each further tick at 0 would ask the server again; show resumes the
      // clock if time is left after all.
      clock.pause();
      void follow();
    },
    1000,
    { immediate: false },
  );

  function show({ sign_id, cutdown, type }: RunningSignIn['sign']): void {
    // follow may show the same sign-in repeatedly, and its count must survive that.
    if (signIn.signId !== sign_id) signIn.signedCount = 0;
    signIn.signId = sign_id;
    signIn.signCutDownOrigin = Number(type);
    signIn.signCutDown = Number(cutdown);
    endsAt = steadyNow() + Number(cutdown) * 1000;
    clock.resume();
    counting.resume();
  }

  function tellEnd(): void {
    // Held for the click, because another sign-in may have taken its place in the store by then.
    const { signId: shownSignId } = signIn;
    const notice: Toast = toast.warning({
      message: t('attendance.endedMsg'),
      button: t('attendance.viewList'),
      onOptionClick: () => signIn.$patch({ isShowSignHistoryPopup: true, shownSignId }),
    });
    setTimeout(() => notice.close(), SIGN_IN_END_SHOWN_MS);
  }

  /** Shows what the server says: a clock that has run out here has not ended anything. */
  async function follow(): Promise<void> {
    const isLatest = begin();
    let running: RunningSignIn['sign'] | undefined;
    try {
      running = await untilAnswered(readRunning, isLatest);
    } catch (error) {
      leaveTrace(error);
      if (signIn.signCutDown === 0) counting.pause();
      if (isLatest()) toast.warning(t('l_requestAttendanceFailed'));
      return;
    }
    if (!isLatest()) return;
    if (running) return show(running);
    // Read before the pause below clears it. It tells an end that was watched here from a live in
    // which nothing ran, which gets no notice.
    const wasRunning = counting.isActive.value;
    clock.pause();
    counting.pause();
    signIn.$patch({ signCutDown: 0, signCutDownOrigin: 0 });
    if (!wasRunning) return;
    // One last count for those who signed in after the last poll; signId is still in the store for
    // it.
    void count();
    if (endedHere !== signIn.signId) tellEnd();
  }

  async function start(seconds: number): Promise<void> {
    try {
      const sign_id = await carryOut(
        () => signInCommands.lanuchSignIn(seconds),
        async () => (await readRunning())?.sign_id,
      );
      // Awaited, because the start counts only once the message is out. The error is thrown on
      // after the closing, so the teacher hears of the failure below.
      await quorvoTim
        .sendSysIm({ system_type: 0, system_action: 'teacherSignInV2', sign_id, time: seconds })
        .catch(async (error: unknown) => {
          // Viewers who hear nothing of it can't sign in.
          await signInCommands.forceCloseSign(sign_id).catch(leaveTrace);
          throw error;
        });
    } catch (error) {
      const refusal = REFUSALS[(error as { code?: number }).code ?? 0];
      toast.warning(refusal ? t(refusal) : signInText('notStarted', { reason: failureText(error) }));
    }
    // Also after a failure: if a sign-in is running nevertheless, it gets shown.
    await follow();
  }

  /** Asks the teacher first. */
  async function end(): Promise<void> {
    // Taken before the question, so that the confirmation ends the sign-in it was asked about even
    // if the store changes meanwhile.
    const { signId } = signIn;
    if (!(await isConfirmed({ title: t('attendance.endMsgEarly') }))) return;
    try {
      await carryOut<unknown>(
        () => signInCommands.forceCloseSign(signId),
        async () => (await readRunning())?.sign_id !== signId || undefined,
      );
    } catch (error) {
      toast.error(signInText('notEnded', { reason: failureText(error) }));
      return;
    }
    // Has to be set before follow reads it, or the teacher would be notified of an end he has just
    // made himself.
    endedHere = signId;
    // The server refuses viewers who miss this message and sign in late.
    quorvoTim.sendSysIm({ system_type: 0, system_action: 'teacherSignForceEnd' }).catch(leaveTrace);
    await follow();
  }

  const subscriptions = (['txIm-enter-room', 'teacherSignInV2', 'teacherSignForceEnd'] as const).map(
    (event) => quorvoTim.on(event, () => void follow()),
  );
  onScopeDispose(() => subscriptions.forEach((stop) => stop()));
  // Picks up a sign-in that was already running when this was set up.
  void follow();
  return { start, end };
}
