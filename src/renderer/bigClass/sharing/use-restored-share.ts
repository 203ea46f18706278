import { onScopeDispose, watch } from 'vue';
import { ImCustomMsgKinds as Kinds, SwitchStatus } from '@classroom/constants';
import { usePersonalInfoModule, useScreenShareModule, useUsersModule } from '@classroom/store';
import { findMember, isStudentMember } from '@classroom/store/members';
import { useClassroom } from '../page';
import type { TurnParts, useOwnTurn } from './own-screen/use-own-turn';

/** The end of a share is stored a moment after the class has heard of it, and much later when requests are lost. */
const FIRST_LOOK_MS = 3000;

interface Parts extends Pick<TurnParts, 'own'> {
  turn: ReturnType<typeof useOwnTurn>;
  leave(): void;
}

/** This page came in, or came back, while a share of several was running. */
export function useRestoredShare({ own, turn, leave }: Parts): void {
  const { services } = useClassroom();
  const share = useScreenShareModule();

  function answer(): void {
    if (!turn.isOwnTurn() || own.isRunning()) return;
    if (share.getCurrentSwitchStatus === SwitchStatus.pending) turn.ask();
    else if (share.getCurrentSwitchStatus === SwitchStatus.fulfilled) turn.quitTurn();
  }

  /**
   * Whoever enters while the share ends has missed the message, and still finds the share at the server. It is asked
   * ever more rarely until its leader is heard: from then on the end will be heard as well.
   */
  let timer: ReturnType<typeof setTimeout> | undefined;
  function lookAfter(pause: number): void {
    clearTimeout(timer);
    const look = setTimeout(async () => {
      const stored = await services.ToolService.getMultiScreenShareDetail().catch(() => undefined);
      if (timer !== look || !share.getIsMultiShare) return;
      if (!stored || Number(stored.is_multi_share)) lookAfter(2 * pause);
      else leave();
    }, pause);
    timer = look;
  }
  function stopLooking(): void {
    clearTimeout(timer);
    timer = undefined;
  }

  watch(
    () => share.getIsInit,
    (isInit) => {
      if (!isInit) return;
      // The next reconnect restores the share again.
      share.commit('setIsInit', false);
      const { getControllerId: controllerId } = share;
      if (!share.getIsMultiShare || controllerId === usePersonalInfoModule().getSelfUserId) return;
      if (own.isRunning() && !turn.isOwnTurn()) {
        // The own single share was over for the class when this client disconnected.
        own.closeStatusBar();
        own.stop();
        void own.recordSingleEnd();
      }
      const controller = findMember(useUsersModule().users, controllerId);
      if (!controller?.is_online || isStudentMember(controller)) return leave();
      answer();
      lookAfter(FIRST_LOOK_MS);
    },
  );
  const stopListening = services.quorvoMsg.on(`getCustomMsg-${Kinds.SCREEN_SHARE_MSG}`, ({ userId }) => {
    if (userId === share.getControllerId) stopLooking();
  });
  onScopeDispose(() => {
    stopListening();
    stopLooking();
  });
}
