import { onScopeDispose, watch } from 'vue';
import { SwitchStatus } from '@classroom/constants';
import { usePersonalInfoModule, useScreenShareModule, useUsersModule } from '@classroom/store';
import { findMember, isStudentMember } from '@classroom/store/members';
import { insist } from '@foundation/http';
import { useClassroom } from '../page';
import type { TurnParts, useOwnTurn } from './own-screen/use-own-turn';

/** The end of a share is stored a moment after the class has heard of it. */
const CHECK_MS = 3000;

interface Parts extends Pick<TurnParts, 'own'> {
  turn: ReturnType<typeof useOwnTurn>;
  leave(): void;
}

/** This page came in, or came back, while a share of several was running. */
export function useRestoredShare({ own, turn, leave }: Parts): void {
  const { services, ipc } = useClassroom();
  const share = useScreenShareModule();

  function answer(): void {
    if (!turn.isOwnTurn() || own.isRunning()) return;
    if (share.getCurrentSwitchStatus === SwitchStatus.pending) turn.ask();
    else if (share.getCurrentSwitchStatus === SwitchStatus.fulfilled) turn.quitTurn();
  }

  /** Whoever enters while the share ends has missed the message, and still finds the share at the server. */
  async function check(): Promise<void> {
    const { is_multi_share: isRunning } = await services.ToolService.getMultiScreenShareDetail();
    if (share.getIsMultiShare && !Number(isRunning)) leave();
  }

  let timer: ReturnType<typeof setTimeout> | undefined;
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
      clearTimeout(timer);
      timer = setTimeout(() => insist(check).catch((error) => ipc.consoleLog(error, 'warn')), CHECK_MS);
    },
  );
  onScopeDispose(() => clearTimeout(timer));
}
