/*
 * Turns raise-hand messages into entries of the shared student store and takes them out again by
 * age. A sweep runs while there are hands, and hold and release, called by the page or over IPC,
 * decide when it may remove any. Invitations from the page and from IPC both end in upStage, which
 * checks the member before it changes the podium.
 */
import { computed, ref, watch } from 'vue';
import { steadyNow } from '@common/steady-time';
import { endWithScope } from '@foundation/utilities/end-with-scope';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import { usePodium } from '../../orders/podium';
import { useOperateAuthModule, usePersonalInfoModule, useStudentModule } from '@classroom/store';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { useClassroom } from '../../page';
import { handsText } from './texts';

const LIFETIME_MS = 5000;
const LOOK_MS = 200;

/** The hands that are up now, for the teaching side. They go down by themselves, but not under the pointer. */
export function useHandsList() {
  const { services, ipc } = useClassroom();
  const podium = usePodium(services);
  const chat = useStudentModule();
  const members = useOperateAuthModule();
  const hands = computed(() => chat.getHandsUpList);

  /** Until then no hand goes down. */
  let heldUntil = 0;
  const isOpen = ref(false);

  const hold = () => {
    // No time reaches Infinity, so the sweep rests until release sets a finite end.
    heldUntil = Infinity;
    isOpen.value = hands.value.length > 1;
  };
  const release = () => void (heldUntil = steadyNow() + LIFETIME_MS);
  function fold(): void {
    isOpen.value = false;
    release();
  }

  function lowerOldHands(): void {
    const now = steadyNow();
    if (now < heldUntil) return;
    // Runs in the first sweep after a hold has ended: it folds the list once, and the reset to 0
    // keeps later sweeps from folding it again.
    if (heldUntil > 0) isOpen.value = false;
    heldUntil = 0;
    // Hands are pushed in order of time, so the oldest is in front and the loop can stop at the
    // first young one. With a look each 200 ms a hand goes down shortly after 5000 ms, not exactly
    // then.
    while (hands.value[0] && now - hands.value[0].time > LIFETIME_MS) chat.commit('shiftHandsUpList');
  }

  watch(
    () => hands.value.length > 0,
    (areThere, _before, onCleanup) => {
      if (!areThere) return;
      const timer = setInterval(lowerOldHands, LOOK_MS);
      onCleanup(() => clearInterval(timer));
    },
    { immediate: true },
  );
  // A single hand leaves nothing to unfold.
  watch(
    () => hands.value.length < 2,
    (areFew) => areFew && (isOpen.value = false),
  );

  async function upStage(userId: string): Promise<void> {
    if (!usePersonalInfoModule().selfIsStaff) return;
    const member = members.getNewOnlineList.find((one) => one.user_id === userId);
    if (!member) toast.error(handsText('isOffline'));
    else if (member.on_platform) toast.error(t('c_studentOnStagedAlready'));
    else await podium._changePodiumStatus(member, 1);
  }

  endWithScope(
    services.quorvoMsg.on(`getCustomMsg-${Kinds.RAISE_HAND_MSG}`, ({ data: { userId, userName } }) => {
      // A repeated message neither adds a second row nor renews the time of the first.
      if (hands.value.some((hand) => hand.userId === userId)) return;
      chat.commit('pushHandsUpList', { userId, userName, time: steadyNow() });
    }),
    ipc.registerIpcEvent('hand-up-callback', ({ flag, userId }) => {
      if (flag && userId) void upStage(userId);
    }),
    ipc.registerIpcEvent('hold-hands', (isHeld) => (isHeld ? hold() : release())),
  );

  const isOnPodium = (userId: string) => members.getNewOnPlatformList.some((one) => one.user_id === userId);
  return { hands, isOpen, hold, release, fold, upStage, isOnPodium };
}
