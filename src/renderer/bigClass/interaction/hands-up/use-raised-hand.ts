/*
 * Sends the student's raise-hand message and blocks another one until the hand is down again. The
 * sending is answered by events: success starts the unlocking timer, failure lowers the hand at
 * once so that the student can try again. Disposal of the scope stops the timers and both
 * subscriptions.
 */
import { onScopeDispose, ref } from 'vue';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import { usePersonalInfoModule, useRootStore } from '@classroom/store';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { useClassroom } from '../../page';
import { handsText } from './texts';

const LOCK_SECONDS = 5;

/** A student's own hand. After it has gone up the next one has to wait. */
export function useRaisedHand() {
  const { services } = useClassroom();
  const { quorvoMsg, sensorsLogService } = services;
  const root = useRootStore();
  const self = usePersonalInfoModule();

  const isUp = ref(false);
  const countDown = ref(0);
  let ticks: ReturnType<typeof setInterval> | undefined;
  let unlocking: ReturnType<typeof setTimeout> | undefined;

  function lower(): void {
    clearInterval(ticks);
    clearTimeout(unlocking);
    isUp.value = false;
  }

  function putHandsUp(): void {
    // Outside class and the interactive stage a press does nothing, without a toast.
    if (!root.inClass && !root.interactiveStage) return;
    if (isUp.value) {
      toast.error(handsText('waiting'));
      return;
    }
    // Set before the message is sent, so a second press is turned away while the answer is still
    // on its way.
    isUp.value = true;
    countDown.value = LOCK_SECONDS;
    ticks = setInterval(() => (countDown.value = Math.max(0, countDown.value - 1)), 1000);
    const { user_id: userId = '', user_name: userName = '' } = self.getUserInfo;
    quorvoMsg.sentCustomMsg({ type: Kinds.RAISE_HAND_MSG, data: { userId, userName } });
    sensorsLogService.sentLog('ADM01004_raise_hand');
  }

  const subscriptions = [
    quorvoMsg.on(`sendCustomSuccess-${Kinds.RAISE_HAND_MSG}`, () => {
      toast.success(t('c_raiseHandSuccessfully'));
      // The lock counts from the success, the countdown from the press: if the answer takes one
      // second, the countdown shows 0 at five seconds and the hand goes down at six.
      unlocking = setTimeout(lower, LOCK_SECONDS * 1000);
    }),
    quorvoMsg.on(`sendCustomFail-${Kinds.RAISE_HAND_MSG}`, () => {
      toast.error(handsText('failed'));
      lower();
    }),
  ];
  onScopeDispose(() => {
    lower();
    subscriptions.forEach((stop) => stop());
  });

  return { isUp, countDown, putHandsUp };
}
