/*
 * Lets a student sign in once per sign-in and takes the dialog away afterwards. The store's
 * attendance state is the shared truth: `useTimeLeft` marks it as ended when the time is over, the
 * watcher answers that with a short countdown, and `close` resets the flags. A successful
 * `handleSignIn` closes at once, without the countdown.
 */
import { computed, onScopeDispose, ref, watch } from 'vue';
import { ImCustomMsgKinds as Kinds, ToolKindConstants as Tools } from '@classroom/constants';
import { useToolsModule } from '@classroom/store';
import { again, carryOut, failureText } from '@foundation/http';
import { toast } from '@foundation/ui';
import { useClassroom } from '../../page';
import { tellSilence } from '../../tell-silence';
import { interactionText } from '../texts';
import { useTimeLeft } from './use-time-left';

const SECONDS_TO_CLOSE = 3;
const SIGN_AGAIN_MS = 3000;

export function useStudentSignIn() {
  const { services } = useClassroom();
  const { quorvoMsg, ToolService, user } = services;
  const tools = useToolsModule();
  const state = computed(() => tools.getAttendanceState);
  const isSigning = ref(false);
  const closesIn = ref(SECONDS_TO_CLOSE);
  let closing: ReturnType<typeof setInterval> | undefined;

  const { part, clockText } = useTimeLeft(() =>
    tools.commit('setAttendanceState', { isEnd: true, isStart: false, isAutoEnd: true }),
  );

  function close(): void {
    clearInterval(closing);
    const closed = { isOpen: false, isAutoEnd: false, isStart: false, isReenter: false, isEnd: false };
    tools.commit('setAttendanceState', closed);
  }

  watch(
    () => state.value.isEnd,
    (isEnd) => {
      // Stops a countdown still running from an earlier end, so that two intervals never count
      // `closesIn` down together. It also runs when `close` sets `isEnd` back to false, which
      // restores the 3 for next time.
      clearInterval(closing);
      closesIn.value = SECONDS_TO_CLOSE;
      if (!isEnd) return;
      closing = setInterval(() => {
        // The check comes before the subtraction: ticks one to three lead from 3 to 0, and the
        // fourth closes, about four seconds after the end.
        if (closesIn.value === 0) close();
        else closesIn.value -= 1;
      }, 1000);
    },
    { immediate: true },
  );
  onScopeDispose(() => clearInterval(closing));

  async function handleSignIn(): Promise<void> {
    if (isSigning.value || state.value.isEnd) return;
    // Set before the first await, so that a second click returns above.
    isSigning.value = true;
    const { user_id: userId = '' } = user.getUserInfo('user_id');
    // Kept from before the request, since the store may hold another sign-in's key once the answer
    // arrives.
    const key = tools.getToolUniquekey(Tools.ATTENDANCE);
    const { createUserId } = state.value;
    const sign = () => ToolService.signAttendance(key, userId, createUserId);
    try {
      // The server counts a sign-in once, however often it is sent. After a break it may refuse at first.
      await carryOut(sign, () => again(sign, { pauses: [SIGN_AGAIN_MS] }), tellSilence);
      tools.commit('setAttendanceState', { signedKey: key });
      toast.success(interactionText('signedIn'));
      quorvoMsg.sentCustomMsg({ type: Kinds.STUDENT_SIGN_IN_MSG, data: { action: 'sign', userId } });
      // The next sign-in may have begun meanwhile.
      if (tools.getToolUniquekey(Tools.ATTENDANCE) === key) close();
    } catch (refusal) {
      toast.error(`${interactionText('signInFailed')}${failureText(refusal)}`);
    } finally {
      isSigning.value = false;
    }
  }

  return { state, part, clockText, closesIn, isSigning, handleSignIn };
}
