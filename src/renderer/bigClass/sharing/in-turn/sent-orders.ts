/*
 * Carries this client's own orders into the store once they have gone out, and keeps the server's
 * record in step for members who enter later. A launch or switch gives way if a share that goes
 * first has begun meanwhile; otherwise the client follows itself as the others do, and then
 * records the change. A student's answer starts the share from the screen already captured, or
 * stops the capture if his turn has passed.
 */
import { SwitchStatus } from '@classroom/constants';
import { useScreenShareMemberModule, useScreenShareModule, useUsersModule } from '@classroom/store';
import { findMember } from '@classroom/store/members';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { isLastLaunch, sourceKindOf, type OrderHandlers } from '../share-messages';
import { isOnPhone } from './use-share-members';
import type { MultiShareParts, SharePart } from './use-share-part';

/** Carries out this client's own orders in a share of several, once they have gone out. */
export function sentOrders(
  { own, turn, selection }: MultiShareParts,
  part: SharePart,
  recordEnd: () => Promise<void>,
): OrderHandlers {
  const share = useScreenShareModule();
  const { record } = part;

  return {
    launch({ controllerId = '' }, config) {
      if (part.isOutranked(controllerId)) {
        // Tells the user once, with the last message of a launch.
        if (isLastLaunch({ config })) part.tellPrecedence(share.getControllerId);
        return;
      }
      // Worked out before follow, which sets both values that are compared here.
      const isNew = !share.getIsMultiShare || share.getControllerId !== controllerId;
      part.follow(controllerId);
      if (isNew) {
        const perspective_follow = share.getMultiSharePerspectiveFollow ? 1 : 0;
        // Only a new share is recorded with 1. Adding students to a running one would otherwise
        // set its 2 back to 1.
        record({ is_multi_share: 1, perspective_follow, controller_id: controllerId });
      }
      selection.waitFor(share.getCurrentSharingUserId);
      if (isLastLaunch({ config })) toast.success(t('c_addShareMemberSuccess'));
    },

    switch({ puppetId = '', controllerId }) {
      if (part.isOutranked(controllerId)) return;
      // The others join the share by this message even if they have missed the launch, so this client must, too.
      part.follow(controllerId);
      part.setPuppet(puppetId);
      const member = findMember(useUsersModule().users, puppetId);
      if (member && isOnPhone(member)) {
        selection.stopWaiting();
        share.commit('setCurrentSwitchStatus', SwitchStatus.rejected);
      } else selection.waitFor(puppetId);
      // Comes after the phone check, so that the stored status is rejected for a phone and pending
      // for other students.
      record({
        is_multi_share: 2,
        puppet_id: puppetId,
        controller_id: controllerId,
        current_switch_status: share.getCurrentSwitchStatus,
      });
    },

    response(answer) {
      const { puppetId, selectTabType, isAllowControl, newCurrentSwitchStatus } = answer;
      const status = newCurrentSwitchStatus ?? SwitchStatus.fulfilled;
      const isCurrent = share.getIsMultiShare && puppetId === share.getCurrentSharingUserId;
      if (!isCurrent) {
        // The turn has passed on while the answer was on its way, so the screen captured for it
        // has no use.
        if (status === SwitchStatus.fulfilled) own.stop();
        return;
      }
      const kind = sourceKindOf(selectTabType);
      share.commit('setCurrentSwitchStatus', status);
      share.commit('updateCurrentSharingUserIsAllowControl', Boolean(isAllowControl));
      part.recordAnswer(answer);
      if (status !== SwitchStatus.fulfilled) return;
      // The capture can have ended before the answer was confirmed; without one there is nothing
      // to show, and the turn is given up.
      if (own.isCaptured()) own.begin('multi', kind);
      else turn.quitTurn();
    },

    quit({ controllerId }) {
      // Another one has taken this share's place while the order was on its way.
      if (share.getIsMultiShare && controllerId !== share.getControllerId) return;
      // Leaving comes first: the end is written only if no share is running by then, and leaving
      // also drops records not yet stored.
      part.leave();
      void recordEnd();
      toast.success(t('c_multiWayScreeEnd1'));
    },

    'follow-switch'(_content, config) {
      const isFollowing = Boolean(config?.perspectiveFollow);
      share.commit('setMultiSharePerspectiveFollow', isFollowing);
      record({ perspective_follow: isFollowing ? 1 : 0 });
    },

    remove() {
      // With a single student on the list there is nobody to turn to, so the wait for an answer
      // stops.
      if (useScreenShareMemberModule().checkedMemberIds.length === 1) selection.stopWaiting();
    },
  };
}
