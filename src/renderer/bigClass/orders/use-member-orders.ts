/*
 * Turns the room's messages about podium places, rights and the board into store changes, and into
 * engine calls and notices where they concern the own user. The subscriptions at the end pass each
 * message to movePodium, changeRight or moveOnBoard, while a batch for the board goes straight to
 * the store. Messages that lack the needed data are dropped. All notices go through tell, which
 * keeps the latest one for each subject.
 */
import { endWithScope } from '@foundation/utilities/end-with-scope';
import {
  exceptedBy,
  ImCustomMsgKinds as Kinds,
  MEMBER_ORDERS,
  RIGHTS,
  type ClassMessages,
  type RightField,
} from '@classroom/constants';
import type { Flag } from '@common/records';
import { useClassGlobalModule, useOperateAuthModule, usePersonalInfoModule } from '@classroom/store';
import { t, type TextKey } from '@foundation/language';
import { toast, type Toast } from '@foundation/ui';
import { announce } from '@foundation/utilities/announce';
import { useClassroom } from '../page';
import { flagOf, isInPlace, type RightMessage } from './order-messages';

/** What a student on the podium is told; he sees his own camera. */
const TEXTS: Partial<Record<RightField, readonly [taken: TextKey, given: TextKey]>> = {
  is_forbid_microphone: ['c_microphoneDisabled2', 'c_youAreFreeTalk'],
  is_forbid_board: ['c_whiteboardDisabled', 'c_whiteboardEnabled'],
};

/** The others see and hear the user differently from now on: he learns it wherever he looks. */
const SEEN_TOAST = { duration: 6000, untilSeen: true };

/** Obeys what teachers and assistants say about the members' places and rights. */
export function useMemberOrders({ onMoved }: { onMoved: (userId: string) => void }): void {
  const { quorvoMsg, quorvoTrtc } = useClassroom().services;
  const members = useOperateAuthModule();
  const self = usePersonalInfoModule();
  const isOwn = (userId: string | undefined) => userId === self.getSelfUserId;

  /** The last notice about the podium and each right: the next change outdates it, and the podium changes all. */
  const notices = new Map<'podium' | RightField, Toast>();
  function tell(about: 'podium' | RightField, type: 'success' | 'info' | 'error', text: string): void {
    // Closed notices stay in the map until their key is set again, so close() can be called more
    // than once on the same notice.
    for (const [key, notice] of notices) if (about === 'podium' || key === about) notice.close();
    notices.set(about, toast[type](text, SEEN_TOAST));
    announce(text);
  }

  function movePodium({ flag, userInfo }: ClassMessages[typeof Kinds.UPTO_PLATFORM_MSG]): void {
    const userId = userInfo.user_id;
    if (isInPlace(userId, flag)) return;
    // Has to be read before the store changes; afterwards the own state would match the flag and
    // nothing would be news.
    const isNews = isOwn(userId) && Boolean(self.getUserPlatformState) !== Boolean(flag);
    if (flag) {
      if (isNews) tell('podium', 'success', t('c_onStageCanInteract'));
      members.addOnPlatformId(userId);
      const { is_forbid_microphone } = userInfo;
      if (isOwn(userId)) {
        quorvoTrtc.switchAnchorRole();
        // His tile stays when he was sent off and called back in one moment, as after a break.
        quorvoTrtc.muteLocalAudio(Boolean(is_forbid_microphone));
      }
      // Runs for other members too, so that their records also take the microphone flag that came
      // with the call.
      members.syncStateNewAction({ userId, stateType: 'is_forbid_microphone', flag: is_forbid_microphone });
      return;
    }
    // His picture and sound end with his tile.
    members.removeOnBoardId(userId);
    // The board was left first, so this removal leaves nobody there without a place on the podium.
    members.removeOnPlatformId(userId);
    if (!isOwn(userId)) return;
    if (isNews) tell('podium', 'error', t('c_downstageedMsg'));
    quorvoTrtc.switchAudienceRole();
  }

  function changeRight(stateType: RightField, data: RightMessage['data']): void {
    // The key all marks an order to everybody, whatever its value: { flag: 1, all: false } passes,
    // {} is dropped.
    if (!data || !(data.userInfo || 'all' in data)) return;
    const { userInfo } = data;
    const flag = flagOf(data);
    const except = exceptedBy(data);
    // An order to everybody spares staff and those excepted: with except ['me'], my microphone
    // stays as it is while the others' records change.
    const isForSelf = userInfo
      ? isOwn(userInfo.user_id)
      : !self.selfIsStaff && !except.includes(self.getSelfUserId);
    // Comes before the store is written, because changeOwnRight compares the flag with the old
    // value in self.userInfo.
    if (isForSelf) changeOwnRight(stateType, flag);
    const target = userInfo ? { userId: userInfo.user_id } : { type: 'all' as const, except };
    members.syncStateNewAction({ ...target, stateType, flag });
  }

  function changeOwnRight(stateType: RightField, flag: Flag): void {
    // The engine is set even if the flag is no news or the user is off the podium; those
    // conditions decide about the notice alone.
    if (stateType === 'is_forbid_microphone') quorvoTrtc.muteLocalAudio(Boolean(flag));
    const isOnPodium = useClassGlobalModule().onPlatformUserIdList.includes(self.getSelfUserId);
    // Flag 1 forbids and picks the first text, flag 0 the second. A right without texts, such as
    // is_forbid_camera, yields undefined and stays silent.
    const text = TEXTS[stateType]?.[flag ? 0 : 1];
    const isNews = Boolean(self.userInfo[stateType]) !== Boolean(flag);
    if (text && isNews && isOnPodium && !self.selfIsStaff) tell(stateType, 'info', t(text));
  }

  function moveOnBoard({ flag, userInfo, onBoardDetail }: ClassMessages[typeof Kinds.UPTO_ON_BOARD_MSG]) {
    const userId = userInfo.user_id;
    if (!flag) {
      members.removeOnBoardId(userId);
      return;
    }
    members.addOnBoardId({ userId, onBoardDetail: onBoardDetail ?? {} });
    // Called for a single arrival, once the store has his place; removals and batches don't report
    // here.
    onMoved(userId);
  }

  endWithScope(
    quorvoMsg.on(`getCustomMsg-${Kinds.UPTO_PLATFORM_MSG}`, ({ data }) => data?.userInfo && movePodium(data)),
    ...RIGHTS.map((right) =>
      quorvoMsg.on(`getCustomMsg-${MEMBER_ORDERS[right].kind}`, ({ data }) => changeRight(right, data)),
    ),
    quorvoMsg.on(
      `getCustomMsg-${Kinds.UPTO_ON_BOARD_MSG}`,
      ({ data }) => data?.userInfo && moveOnBoard(data),
    ),
    quorvoMsg.on(`getCustomMsg-${Kinds.BATCH_ON_BOARD_MSG}`, ({ data }) => {
      // An empty list passes this check and reaches the store as an empty userIdList.
      if (!Array.isArray(data?.userList)) return;
      const userIdList = data.userList.map(({ user_id }) => user_id);
      members.batchUpdateOnBoardStatus({ userIdList, flag: data.flag });
    }),
  );
}
