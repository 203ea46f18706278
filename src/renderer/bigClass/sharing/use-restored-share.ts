import { onScopeDispose, watch } from 'vue';
import { ImCustomMsgKinds as Kinds, SwitchStatus } from '@classroom/constants';
import { leaveTrace } from '@foundation/http';
import {
  usePersonalInfoModule,
  useScreenShareModule,
  useUsersModule,
  type StoredMultiShare,
} from '@classroom/store';
import { findMember, isStudentMember } from '@classroom/store/members';
import { useClassroom } from '../page';
import { hearOfSharing, toMultiShare } from './stored-share';
import type { TurnParts, useOwnTurn } from './own-screen/use-own-turn';

/** Changes of a share are stored a moment after the class has heard of them, and much later when requests are lost. */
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

  let isAnswerHeard = false;
  function isShown({ isMultiShare, puppetId, switchStatus }: StoredMultiShare): boolean {
    const isSameStatus = isAnswerHeard || SwitchStatus[switchStatus] === share.getCurrentSwitchStatus;
    return isMultiShare && puppetId === share.getCurrentSharingUserId && isSameStatus;
  }

  /**
   * A member who enters while the share ends or goes on to the next student has missed the message, and still finds the
   * old state at the server. It is asked ever more rarely until the leader is heard: from then on nothing is missed.
   */
  let timer: ReturnType<typeof setTimeout> | undefined;
  function lookAfter(pause: number): void {
    clearTimeout(timer);
    const look = setTimeout(async () => {
      const answer = await services.ToolService.getMultiScreenShareDetail().catch(leaveTrace);
      if (timer !== look || !share.getIsMultiShare) return;
      const stored = answer && toMultiShare(answer);
      if (!stored || isShown(stored)) return lookAfter(2 * pause);
      hearOfSharing(services, stored);
      share.initScreenSharing(stored);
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
      isAnswerHeard = false;
      lookAfter(FIRST_LOOK_MS);
    },
  );
  const stopListening = services.quorvoMsg.on(`getCustomMsg-${Kinds.SCREEN_SHARE_MSG}`, ({ userId }) => {
    if (userId === share.getControllerId) stopLooking();
    else isAnswerHeard = true;
  });
  onScopeDispose(() => {
    stopListening();
    stopLooking();
  });
}
