/*
 * Applies the orders heard from other clients to the screen share store and to this client's own
 * turn. A launch or switch is first weighed against the running share: if that one goes first, the
 * order is dropped and the server's record is looked at later. Otherwise the client follows the
 * controller, and a student who is concerned is asked or takes his turn. Answers are matched with
 * the watched student and ends with the controller, because messages of an earlier turn or share
 * can still arrive.
 */
import { SwitchStatus } from '@classroom/constants';
import { usePersonalInfoModule, useScreenShareMemberModule, useScreenShareModule } from '@classroom/store';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { sourceKindOf, type OrderHandlers } from '../share-messages';
import type { MultiShareParts, SharePart } from './use-share-part';

/** Carries out others' orders in a share of several. */
export function receivedOrders({ picker, turn, selection }: MultiShareParts, part: SharePart): OrderHandlers {
  const { isOwnTurn, ask, takeTurn, endTurn } = turn;
  const share = useScreenShareModule();
  const self = usePersonalInfoModule();
  // A missing or empty id is nobody's, so a message without one is not taken for this user's.
  const isOwn = (userId?: string) => Boolean(userId) && userId === self.getSelfUserId;

  /** Of two shares that begin at the same moment one goes on, the same for everybody. */
  function passesOver(controllerId?: string): boolean {
    if (!part.isOutranked(controllerId)) return false;
    part.settle(({ controller_id, puppet_id }) => {
      // Must come before the switch: with the old leader still set, the stored order would be
      // outranked and passed over again.
      share.commit('setControllerId', controller_id ?? '');
      handlers.switch!({ controllerId: controller_id, puppetId: puppet_id }, undefined);
    });
    return true;
  }

  const handlers: OrderHandlers = {
    launch({ controllerId }, config) {
      if (passesOver(controllerId)) return;
      // A launch without config names everybody. With processor ['s2'], s1 follows the share but
      // isn't asked.
      const isNamed = !config || config.allDeal || config.processor?.includes(self.getSelfUserId);
      if (isNamed && self.selfIsStaff) {
        useScreenShareMemberModule().commit('setPanelState', false);
        picker.hide();
      }
      // Comes before ask, because following a new controller leaves the old share, which ends the
      // turn and clears the choice made there.
      part.follow(controllerId);
      if (!isNamed || self.selfIsStaff) return;
      // An earlier share's choice doesn't count in this one.
      share.commit('setFirstConfirm', null);
      picker.forget();
      ask();
    },

    switch({ puppetId = '', prePuppetId, controllerId, reSelect }) {
      if (passesOver(controllerId)) return;
      // Read before setPuppet overwrites the current student; without prePuppetId it is the only
      // trace of who was watched.
      const before = prePuppetId || share.getCurrentSharingUserId;
      // A client that has missed the launch joins the share by this message.
      if (share.getMultiSharePerspectiveFollow || isOwn(puppetId)) part.follow(controllerId);
      part.setPuppet(puppetId);
      if (!reSelect && isOwn(before)) {
        toast.info(t('c_teacherEndWatch'));
        share.commit('setFirstConfirm', null);
      }
      // When the turn goes from s1 to s2, s2 takes it and s1 ends his; for other students only the
      // store changes.
      if (isOwn(puppetId)) {
        if (reSelect) share.commit('setFirstConfirm', null);
        void takeTurn();
      } else if (isOwn(before) && !self.selfIsStaff) endTurn();
    },

    response(answer) {
      const { puppetId = '', selectTabType, isAllowControl } = answer;
      const { currentSwitchStatus, newCurrentSwitchStatus } = answer;
      const status = newCurrentSwitchStatus ?? currentSwitchStatus ?? SwitchStatus.pending;
      const sharerId = share.getCurrentSharingUserId;
      // While s1 is watched, an answer from s3 is dropped. With nobody watched yet, whoever
      // answers becomes the current one.
      if (!share.getIsMultiShare || (sharerId && sharerId !== puppetId)) return;
      share.commit('updateCurrentSharingUserId', puppetId);
      share.commit('setCurrentSwitchStatus', status);
      share.commit('updateCurrentSharingUserSelectTabType', sourceKindOf(selectTabType));
      share.commit('updateCurrentSharingUserIsAllowControl', Boolean(isAllowControl));
      part.recordAnswer(answer);
      if (status === SwitchStatus.fulfilled && self.selfIsStaff) {
        if (sourceKindOf(selectTabType) === 'window') toast.warning(t('c_sharingAndDisOperate'));
        else if (isAllowControl) toast.info(t('c_shareingAndOperate'));
      }
      // Pending is no answer, so the wait goes on; any other status ends it.
      if (status !== SwitchStatus.pending) selection.stopWaiting();
      if (status === SwitchStatus.quit) share.commit('setIsPaused', false);
    },

    quit({ controllerId, prePuppetId, checkedUsers = [] }) {
      // A controller who reconnects ends his old share, when another one may run already.
      const isOther = controllerId && controllerId !== share.getControllerId;
      if (!share.getIsMultiShare || isOther) return;
      part.leave();
      if (isOwn(prePuppetId)) toast.info(t('c_teacherEndWatch'));
      else if (self.selfIsStaff || checkedUsers.includes(self.getSelfUserId)) {
        toast.info(t('c_multiWayScreeEnd2'));
      }
    },

    'follow-switch'(_content, config) {
      const isFollowing = Boolean(config?.perspectiveFollow);
      share.commit('setMultiSharePerspectiveFollow', isFollowing);
      // The student whose turn it is stays in the share, as his screen is the one being watched.
      if (!isFollowing && !isOwnTurn()) share.commit('setScreenSharingType', '');
    },

    remove({ userId }) {
      if (!isOwn(userId)) return;
      toast.info(t('c_teacherCancleWatch'));
      endTurn();
      share.commit('setFirstConfirm', null);
    },

    paused({ puppetId, isPaused }) {
      const isWatched = puppetId === share.getCurrentSharingUserId;
      if (self.selfIsStaff && isWatched) share.commit('setIsPaused', Boolean(isPaused));
    },
  };
  return handlers;
}
