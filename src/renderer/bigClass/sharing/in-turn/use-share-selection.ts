import { onScopeDispose, watch } from 'vue';
import { ImCustomMsgKinds as Kinds, SwitchStatus } from '@classroom/constants';
import {
  usePersonalInfoModule,
  useScreenShareMemberModule,
  useScreenShareModule,
  useUsersModule,
} from '@classroom/store';
import { findMember } from '@classroom/store/members';
import { t } from '@foundation/language';
import { dismissConfirm, isConfirmed } from '@foundation/ui';
import { useClassroom } from '../../page';
import { sendOrder, sendQuit } from '../share-messages';

const ANSWER_PATIENCE_MS = 180_000;

const question = {
  isShadowClose: false,
  buttonRightDown: true,
  confirmType: 'close-stop-screen-share',
  width: 480,
} as const;

/** The leader's choice of students for a share of several, and of the screen that is watched next. */
export function useShareSelection() {
  const { services } = useClassroom();
  const share = useScreenShareModule();
  const chosen = useScreenShareMemberModule();
  const ownId = () => usePersonalInfoModule().getSelfUserId;
  const memberOf = (userId: string) => findMember(useUsersModule().users, userId);
  const leads = () => share.getIsMultiShare && share.getControllerId === ownId();

  /** The order to turn to this student is on its way: pressed again, it would ask him twice. */
  let nextId = '';
  const forgetNext = () => void (nextId = '');

  /** `reSelect` asks the same student once more, and him alone. */
  function selectUser(userId: string, reSelect = false): void {
    if (!leads() || !userId) return;
    if (!memberOf(userId)?.is_online) {
      void tellDeparture(userId);
      return;
    }
    const { getCurrentSharingUserId: prePuppetId } = share;
    if (userId === nextId || (userId === prePuppetId && !reSelect)) return;
    nextId = userId;
    const content = { controllerId: ownId(), puppetId: userId, prePuppetId, reSelect };
    sendOrder(services, { action: 'switch', content }, reSelect ? userId : undefined);
  }

  /** Forward from the last one leads to the first only when `wraps`. */
  function turnPage(direction: 1 | -1, wraps = false): void {
    const ids = chosen.checkedMemberIds;
    const next = ids[ids.indexOf(share.getCurrentSharingUserId) + direction];
    if (next !== undefined) selectUser(next);
    else if (direction === 1 && wraps && ids[0]) selectUser(ids[0]);
  }

  /** When the watched student is removed, the next one in the list is watched. */
  function remove(userId: string): void {
    const index = chosen.checkedMemberIds.indexOf(userId);
    if (index < 0) return;
    chosen.commit('removeCheckedMember', userId);
    if (userId !== share.getCurrentSharingUserId) return;
    selectUser(chosen.checkedMemberIds[index] ?? chosen.checkedMemberIds[0] ?? '');
  }

  async function dismiss(userId: string): Promise<void> {
    const isWatched = userId === share.getCurrentSharingUserId;
    const texts = { title: t('c_deleteMember'), message: t('c_watchingMemberScreen') };
    const answers = { confirmText: t('sure'), cancelText: t('cancel') };
    if (isWatched && !(await isConfirmed({ ...question, ...texts, ...answers }))) return;
    remove(userId);
    sendOrder(services, { action: 'remove', content: { userId } }, userId);
  }

  async function tellDeparture(userId: string): Promise<void> {
    const isEmpty = chosen.checkedMemberIds.length === 0;
    // The record of a leaving member changes several times: the latest question replaces the earlier one.
    dismissConfirm(question.confirmType);
    const isKnown = await isConfirmed({
      ...question,
      title: t(isEmpty ? 'c_multiWayScreeEnd' : 'c_tips'),
      message: t('c_studentExitClassRoom', { x: memberOf(userId)?.user_name ?? '' }),
      confirmText: t('sure'),
      cancelText: '',
    });
    if (isKnown) remove(userId);
  }

  function end(): void {
    if (leads()) sendQuit(services, ownId(), share.getCurrentSharingUserId, chosen.checkedMemberIds);
  }

  async function askToEnd(): Promise<void> {
    const isWanted = await isConfirmed({
      title: t('c_confirmEndMultiwayScreenSharing'),
      confirmText: t('sure'),
      cancelText: t('cancel'),
      buttonRightDown: true,
      confirmType: 'close-stop-screen-share',
      width: 520,
    });
    if (isWanted) end();
  }

  /* Timeout for a student who doesn't answer. */

  let timer: ReturnType<typeof setTimeout> | undefined;
  const stopWaiting = () => clearTimeout(timer);

  /** Asks only when there is another student to turn to. */
  function waitFor(userId: string): void {
    stopWaiting();
    if (chosen.checkedMemberIds.length === 1 || !userId) return;
    timer = setTimeout(() => void askForPatience(userId), ANSWER_PATIENCE_MS);
  }

  const isPending = () => share.getCurrentSwitchStatus === SwitchStatus.pending;

  async function askForPatience(userId: string): Promise<void> {
    if (!leads() || share.getCurrentSharingUserId !== userId || !isPending()) return;
    const turnsOn = await isConfirmed({
      ...question,
      title: t('c_tips'),
      message: t('c_waitingLong'),
      confirmText: t('c_watchNext'),
      cancelText: t('c_keepWait'),
    });
    if (share.getCurrentSharingUserId !== userId) return;
    if (turnsOn) turnPage(1, true);
    // The student may have answered while the question was open.
    else if (isPending()) selectUser(userId, true);
  }

  watch(
    () => chosen.checkedMemberIds.length,
    (count) => {
      if (count <= 1) stopWaiting();
      if (count === 0) end();
    },
  );
  watch(
    () => chosen.isChange,
    ({ flag, userId }) => {
      if (!flag || !leads() || userId !== share.getCurrentSharingUserId) return;
      void tellDeparture(userId);
      chosen.commit('setIsChange', { flag: false, userId });
    },
  );
  const stops = [
    services.quorvoMsg.on(`sendCustomSuccess-${Kinds.SCREEN_SHARE_MSG}`, forgetNext),
    services.quorvoMsg.on(`sendCustomFail-${Kinds.SCREEN_SHARE_MSG}`, forgetNext),
  ];
  onScopeDispose(() => {
    stopWaiting();
    stops.forEach((stop) => stop());
  });

  return { leads, selectUser, turnPage, remove, dismiss, end, askToEnd, waitFor, stopWaiting };
}

export type ShareSelection = ReturnType<typeof useShareSelection>;
