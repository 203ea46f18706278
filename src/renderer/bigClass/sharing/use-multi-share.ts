/*
 * Keeps the state of a share of several in step with the orders that travel between the clients.
 * Each order passes through run, which picks a handler by its action: the received table for
 * orders of others, the sent table for own orders that have gone out, while regret takes those
 * that failed. Handlers write to the share store, hand capture and confirmation to own and turn,
 * and the leader's waiting to selection. The leader's side also records the state at the server.
 * Ending goes through leave, which has to run before recordEnd, since that writes only while no
 * such share is running.
 */
import { onScopeDispose } from 'vue';
import { ImCustomMsgKinds as Kinds, SwitchStatus, type ShareOrder } from '@classroom/constants';
import {
  usePersonalInfoModule,
  useScreenShareMemberModule,
  useScreenShareModule,
  useUsersModule,
  type SourceKind,
} from '@classroom/store';
import { findMember } from '@classroom/store/members';
import type { Flag } from '@common/records';
import { TerminalNames } from '@foundation/constants';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { useClassroom } from '../page';
import type { StoredSharing } from '../services/tool-service';
import { isLastLaunch } from './share-messages';
import { useRecordEnd } from './use-record-end';
import type { TurnParts, useOwnTurn } from './use-own-turn';
import type { ShareSelection } from './use-share-selection';

type Content = NonNullable<ShareOrder['content']>;
/**
 * Partial, because a table may lack an action: paused has a handler for received orders and none
 * for sent ones.
 */
type Handlers = Partial<
  Record<ShareOrder['action'], (content: Content, config: ShareOrder['config']) => void>
>;

interface Parts extends TurnParts {
  turn: ReturnType<typeof useOwnTurn>;
  selection: ShareSelection;
}

/**
 * Anything but 'window', a missing value included, counts as a whole screen.
 */
const kindOf = (text?: string): SourceKind => (text === 'window' ? 'window' : 'screen');
/**
 * A member who isn't found has no terminal and so doesn't count as a phone: the leader waits for
 * him as for a computer.
 */
const isPhone = (terminal?: number) =>
  terminal === TerminalNames.android || terminal === TerminalNames.iphone;

/**
 * A teacher watches the screens of several students in turn, and everybody watches with him. Each client
 * follows the orders of the one who leads; he himself follows them once they have gone out.
 */
export function useMultiShare({ picker, own, turn, selection }: Parts) {
  const { services, ipc } = useClassroom();
  const { quorvoMsg, ToolService } = services;
  const { isOwnTurn, ask, takeTurn, quitTurn, endTurn } = turn;
  const share = useScreenShareModule();
  const chosen = useScreenShareMemberModule();
  const self = usePersonalInfoModule();

  // An empty or missing id is never one's own, even while the own id is still empty.
  const isOwn = (userId?: string) => Boolean(userId) && userId === self.getSelfUserId;
  const memberOf = (userId: string) => findMember(useUsersModule().users, userId);

  // A failed write is logged and not repeated; the next change brings its own fields.
  function record(fields: Partial<StoredSharing>): void {
    ToolService.setMultiScreenShareDetail(fields).catch((error) => ipc.consoleLog(error, 'warn'));
  }

  // The second function is asked before every attempt, so a late retry can't overwrite the record
  // of a share that has begun since.
  const recordEnd = useRecordEnd(
    () => ToolService.setMultiScreenShareDetail({ is_multi_share: 0, controller_id: self.getSelfUserId }),
    () => !share.getIsMultiShare,
  );

  // The next student starts as pending, without control and not paused. What was left from the one
  // before would otherwise count for him.
  function setPuppet(userId: string): void {
    share.commit('updateCurrentSharingUserId', userId);
    share.commit('setCurrentSwitchStatus', SwitchStatus.pending);
    share.commit('updateCurrentSharingUserIsAllowControl', false);
    share.commit('setIsPaused', false);
  }

  // Without a controllerId the leader known so far stays.
  function follow(controllerId = ''): void {
    // The own single share began at the same moment.
    if (share.getIsSingleShare && own.isRunning()) {
      own.closeStatusBar();
      own.stop();
    }
    share.commit('setScreenSharingType', 'multi');
    if (controllerId) share.commit('setControllerId', controllerId);
  }

  /** This client's part in the share is over, whoever ended it. */
  function leave(): void {
    endTurn();
    selection.stopWaiting();
    share.commit('resetCurrentScreenSharingUser');
    share.commit('setScreenSharingType', '');
    share.commit('setFirstConfirm', null);
    share.commit('setIsPaused', false);
  }

  /* Orders of the others. */

  const received: Handlers = {
    launch({ controllerId }, config) {
      // An order without config is meant for everybody. With one, it takes allDeal or the own id
      // in processor: for processor ['a', 'b'], a client with the id 'c' isn't named.
      const isNamed = !config || config.allDeal || config.processor?.includes(self.getSelfUserId);
      // Read before follow, which may replace the controller. Staff who lead a running share
      // themselves keep their panel and picker open.
      const isLed = share.getIsMultiShare && isOwn(share.getControllerId);
      if (isNamed && self.selfIsStaff && !isLed) {
        chosen.commit('setPanelState', false);
        picker.hide();
      }
      // Those who aren't named follow too, as they watch; only named students are asked to agree
      // below.
      follow(controllerId);
      if (!isNamed || self.selfIsStaff) return;
      // An earlier share's choice doesn't count in this one.
      share.commit('setFirstConfirm', null);
      picker.forget();
      ask();
    },

    switch({ puppetId = '', prePuppetId, controllerId, reSelect }) {
      // Must be read before setPuppet replaces the current sharer. If 'a' is shown and an order
      // for 'b' names no prePuppetId, 'a' still learns here that his turn is over.
      const before = prePuppetId || share.getCurrentSharingUserId;
      // Also for whoever missed the beginning.
      if (share.getMultiSharePerspectiveFollow || isOwn(puppetId)) follow(controllerId);
      setPuppet(puppetId);
      // With reSelect the same student is to choose again, so he isn't told that watching has
      // ended.
      if (!reSelect && isOwn(before)) {
        toast.info(t('c_teacherEndWatch'));
        share.commit('setFirstConfirm', null);
      }
      if (isOwn(puppetId)) {
        if (reSelect) share.commit('setFirstConfirm', null);
        void takeTurn();
      } else if (isOwn(before) && !self.selfIsStaff) endTurn();
    },

    response({ puppetId = '', selectTabType, isAllowControl, currentSwitchStatus, newCurrentSwitchStatus }) {
      // The new status wins over the old one; an answer with neither leaves the student pending.
      const status = newCurrentSwitchStatus ?? currentSwitchStatus ?? SwitchStatus.pending;
      const sharerId = share.getCurrentSharingUserId;
      // A late answer of a student who is no longer shown is dropped. While no sharer is known,
      // the answer itself tells who it is.
      if (!share.getIsMultiShare || (sharerId && sharerId !== puppetId)) return;
      share.commit('updateCurrentSharingUserId', puppetId);
      share.commit('setCurrentSwitchStatus', status);
      share.commit('updateCurrentSharingUserSelectTabType', kindOf(selectTabType));
      share.commit('updateCurrentSharingUserIsAllowControl', Boolean(isAllowControl));
      if (status === SwitchStatus.fulfilled && self.selfIsStaff) {
        if (kindOf(selectTabType) === 'window') toast.warning(t('c_sharingAndDisOperate'));
        else if (isAllowControl) toast.info(t('c_shareingAndOperate'));
      }
      // Agreed, refused or quit: any settled answer ends the waiting.
      if (status !== SwitchStatus.pending) selection.stopWaiting();
      if (status === SwitchStatus.quit) share.commit('setIsPaused', false);
    },

    quit({ controllerId, prePuppetId, checkedUsers = [] }) {
      // A controller who reconnects ends his old share, when another one may run already.
      const isOther = controllerId && controllerId !== share.getControllerId;
      if (!share.getIsMultiShare || isOther) return;
      leave();
      // The student who was watched reads a different text from staff and the other checked
      // members. For the rest the share ends without a message.
      if (isOwn(prePuppetId)) toast.info(t('c_teacherEndWatch'));
      else if (self.selfIsStaff || checkedUsers.includes(self.getSelfUserId)) {
        toast.info(t('c_multiWayScreeEnd2'));
      }
    },

    'follow-switch'(_content, config) {
      // Without config, following counts as switched off. The view then closes, except for the
      // student whose turn it is: his share goes on.
      const isFollowing = Boolean(config?.perspectiveFollow);
      share.commit('setMultiSharePerspectiveFollow', isFollowing);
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

  /* The own orders, once they have gone out. */

  const sent: Handlers = {
    launch({ controllerId = '' }, config) {
      // Has to be read before follow, which makes the share a multi one. A launch during a running
      // share only adds members and must not set its record back from 2 to 1.
      const isNew = !share.getIsMultiShare;
      follow(controllerId);
      if (isNew) {
        const perspective_follow: Flag = share.getMultiSharePerspectiveFollow ? 1 : 0;
        record({ is_multi_share: 1, perspective_follow, controller_id: controllerId });
      }
      selection.waitFor(share.getCurrentSharingUserId);
      if (isLastLaunch({ config })) toast.success(t('c_addShareMemberSuccess'));
    },

    switch({ puppetId = '', controllerId }) {
      // Also when the launch itself has failed: the others follow the switch.
      follow(controllerId);
      setPuppet(puppetId);
      // A phone is put down as rejected at once, without waiting for an answer.
      if (isPhone(memberOf(puppetId)?.terminal_type)) {
        selection.stopWaiting();
        share.commit('setCurrentSwitchStatus', SwitchStatus.rejected);
      } else selection.waitFor(puppetId);
      // The status is read back from the store after the branch above, so a phone is recorded as
      // rejected.
      record({
        is_multi_share: 2,
        puppet_id: puppetId,
        controller_id: controllerId,
        current_switch_status: share.getCurrentSwitchStatus,
      });
    },

    response({ puppetId, selectTabType, isAllowControl, currentSwitchStatus, newCurrentSwitchStatus }) {
      const status = newCurrentSwitchStatus ?? SwitchStatus.fulfilled;
      const isCurrent = share.getIsMultiShare && puppetId === share.getCurrentSharingUserId;
      // The leader has gone on, or ended the share, while the answer was under way. A capture made
      // for it has no watchers and is stopped.
      if (!isCurrent) {
        if (status === SwitchStatus.fulfilled) own.stop();
        return;
      }
      const kind = kindOf(selectTabType);
      share.commit('setCurrentSwitchStatus', status);
      share.commit('updateCurrentSharingUserIsAllowControl', Boolean(isAllowControl));
      record({
        puppet_id: puppetId,
        is_allow_control: isAllowControl ? 1 : 0,
        current_switch_status: currentSwitchStatus,
        is_multi_share: 2,
        controller_id: share.getControllerId,
        screen_type: kind === 'window' ? 1 : 0,
      });
      if (status !== SwitchStatus.fulfilled) return;
      // The capture may have ended before the message went out. The class has been told of an
      // agreement by then, so the turn is quit instead of begun.
      if (own.isCaptured()) own.begin('multi', kind);
      else quitTurn();
    },

    quit() {
      // This comes first: recordEnd would find the share still running and write nothing.
      leave();
      void recordEnd();
      toast.success(t('c_multiWayScreeEnd1'));
    },

    'follow-switch'(_content, config) {
      const isFollowing = Boolean(config?.perspectiveFollow);
      share.commit('setMultiSharePerspectiveFollow', isFollowing);
      record({ perspective_follow: isFollowing ? 1 : 0 });
    },

    remove() {
      if (chosen.checkedMemberIds.length === 1) selection.stopWaiting();
    },
  };

  /** The message has failed, so nobody watches: end the capture, and let the user agree once more. */
  function regret({ action, content }: ShareOrder): void {
    // Only a failed agreement has a capture to undo; other orders end with the error text, and a
    // failed pause without even that.
    const isAgreement = action === 'response' && content?.newCurrentSwitchStatus === SwitchStatus.fulfilled;
    if (action !== 'paused') toast.error(t('c_networkError'));
    if (!isAgreement || own.isRunning()) return;
    own.stop();
    // Asks again only if the turn hasn't passed to somebody else meanwhile.
    if (isOwnTurn()) ask();
  }

  const run = (handlers: Handlers) => (message: { data: ShareOrder }) => {
    const { action, content, config } = message.data;
    // The action comes from a message: hasOwn keeps a name such as 'toString' from reaching an
    // inherited function. Missing content becomes an empty object, so handlers can destructure it.
    if (Object.hasOwn(handlers, action)) handlers[action]?.(content ?? {}, config);
  };
  const stops = [
    quorvoMsg.on(`getCustomMsg-${Kinds.SCREEN_SHARE_MSG}`, run(received)),
    quorvoMsg.on(`sendCustomSuccess-${Kinds.SCREEN_SHARE_MSG}`, run(sent)),
    quorvoMsg.on(`sendCustomFail-${Kinds.SCREEN_SHARE_MSG}`, ({ data }) => regret(data)),
  ];
  onScopeDispose(() => stops.forEach((stop) => stop()));

  return { leave };
}
