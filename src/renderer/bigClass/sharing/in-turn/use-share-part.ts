import { onScopeDispose } from 'vue';
import { SwitchStatus } from '@classroom/constants';
import {
  usePersonalInfoModule,
  useScreenShareMemberModule,
  useScreenShareModule,
  useUsersModule,
} from '@classroom/store';
import { findMember, goesFirst } from '@classroom/store/members';
import { untilAccepted } from '@foundation/http';
import { toast } from '@foundation/ui';
import { keepStored } from '../../keep-stored';
import { turnsOf } from '../../orders/podium-services';
import { useClassroom } from '../../page';
import type { StoredSharing } from '../../services/tool-service';
import { sourceKindOf, type ShareContent } from '../share-messages';
import { sharingText } from '../texts';
import { ownPartOf } from '../own-part';
import type { TurnParts, useOwnTurn } from '../own-screen/use-own-turn';
import type { ShareSelection } from './use-share-selection';

/** When two shares began at once: by then the one that gave way has stored its last record. */
const CONFIRM_RECORD_MS = 1500;
const CHECK_RECORD_MS = 3000;
/** Names the turns in which the server is told of the share. */
export const SHARE_RECORD = 'share';

export interface MultiShareParts extends TurnParts {
  turn: ReturnType<typeof useOwnTurn>;
  selection: ShareSelection;
}

/** This client's part in a share of several: whom it follows, whose screen it sees, and how it leaves. */
export function useSharePart({ own, turn, selection }: MultiShareParts) {
  const { services, ipc } = useClassroom();
  const { ToolService } = services;
  const share = useScreenShareModule();
  const self = usePersonalInfoModule();
  const ownPart = ownPartOf(services);
  const leads = () => share.getIsMultiShare && share.getControllerId === self.getSelfUserId;

  /**
   * Stores the share's state for members who enter later: in the order of the changes, and again until it has
   * arrived, or the others have left the share.
   */
  function record(fields: Partial<StoredSharing>): void {
    const changes = { ...ownPart.unsaved, ...fields };
    ownPart.unsaved = changes;
    const isWanted = () => ownPart.unsaved === changes && (!leads() || ownPart.isFollowed);
    void turnsOf(services).take(SHARE_RECORD, async () => {
      const isStored =
        isWanted() && (await keepStored(() => ToolService.setMultiScreenShareDetail(changes), { isWanted }));
      if (isStored && isWanted()) ownPart.unsaved = {};
    });
  }

  /** The student's client stores his answer; the leader's, too, when a change of its own would arrive after it. */
  function recordAnswer(answer: ShareContent): void {
    const isOwn = answer.puppetId === self.getSelfUserId;
    if (!isOwn && !(leads() && !ownPart.isSaved)) return;
    record({
      puppet_id: answer.puppetId,
      is_allow_control: answer.isAllowControl ? 1 : 0,
      current_switch_status: answer.currentSwitchStatus,
      is_multi_share: 2,
      controller_id: share.getControllerId,
      screen_type: sourceKindOf(answer.selectTabType) === 'window' ? 1 : 0,
    });
  }

  function setPuppet(userId: string): void {
    // The leader's client stores whose turn it is: an own answer that hasn't arrived is out of date.
    if (!leads()) ownPart.unsaved = {};
    share.commit('updateCurrentSharingUserId', userId);
    share.commit('setCurrentSwitchStatus', SwitchStatus.pending);
    share.commit('updateCurrentSharingUserIsAllowControl', false);
    share.commit('setIsPaused', false);
  }

  /** This client's part in the share is over, whoever ended it. */
  function leave(): void {
    ownPart.unsaved = {};
    turn.endTurn();
    selection.stopWaiting();
    share.commit('resetCurrentScreenSharingUser');
    share.commit('setScreenSharingType', '');
    share.commit('setFirstConfirm', null);
    share.commit('setIsPaused', false);
  }

  function follow(controllerId = ''): void {
    // The own single share began at the same moment.
    if (share.getIsSingleShare && own.isRunning()) {
      own.closeStatusBar();
      own.stop();
    }
    if (share.getIsMultiShare && controllerId && controllerId !== share.getControllerId) {
      if (leads()) tellPrecedence(controllerId);
      leave();
    }
    share.commit('setScreenSharingType', 'multi');
    if (controllerId) share.commit('setControllerId', controllerId);
  }

  /* Two who begin at the same moment. */

  const nameOf = (userId: string) => findMember(useUsersModule().users, userId)?.user_name ?? '';

  /** To the user whose share gives way. */
  function tellPrecedence(controllerId: string): void {
    useScreenShareMemberModule().commit('setPanelState', false);
    toast.info(sharingText('otherGoesFirst', { name: nameOf(controllerId) }));
  }

  /** Whether the share that runs goes before one that this member has begun. */
  function isOutranked(controllerId = ''): boolean {
    const { getControllerId: leaderId, getIsMultiShare: isRunning } = share;
    if (!isRunning || !leaderId || !controllerId || leaderId === controllerId) return false;
    const isPresent = findMember(useUsersModule().users, leaderId)?.is_online;
    return Boolean(isPresent) && goesFirst(leaderId, controllerId);
  }

  let timer: ReturnType<typeof setTimeout> | undefined;

  /**
   * Somebody else's order was passed over. The server keeps the latest record, which can be his, so the leader
   * writes his own once more. Everybody else asks: the share that he follows can have ended unheard.
   */
  function settle(follows: (stored: Partial<StoredSharing>) => void): void {
    const look = () => void (timer = setTimeout(() => lookForOther(follows), CHECK_RECORD_MS));
    clearTimeout(timer);
    if (!leads()) look();
    // The order can be heard before the own end has been confirmed.
    else timer = setTimeout(() => (leads() ? confirmRecord() : look()), CONFIRM_RECORD_MS);
  }

  function lookForOther(follows: (stored: Partial<StoredSharing>) => void): void {
    const asking = untilAccepted(() => ToolService.getMultiScreenShareDetail()).then((stored) => {
      const isOther = Number(stored.is_multi_share) && stored.controller_id !== share.getControllerId;
      if (isOther && !leads()) follows(stored);
    });
    asking.catch(ipc.logFailure);
  }

  function confirmRecord(): void {
    const { getCurrentSharingUserId: puppetId, getCurrentSwitchStatus: status } = share;
    record({
      is_multi_share: puppetId ? 2 : 1,
      controller_id: self.getSelfUserId,
      puppet_id: puppetId,
      current_switch_status: status,
      perspective_follow: share.getMultiSharePerspectiveFollow ? 1 : 0,
    });
  }
  onScopeDispose(() => clearTimeout(timer));

  return { record, recordAnswer, setPuppet, follow, leave, isOutranked, tellPrecedence, settle };
}

export type SharePart = ReturnType<typeof useSharePart>;
