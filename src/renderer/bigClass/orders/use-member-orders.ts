import { endWithScope } from '@foundation/utilities/end-with-scope';
import { ImCustomMsgKinds as Kinds, type ClassMessages } from '@classroom/constants';
import { useClassGlobalModule, useOperateAuthModule, usePersonalInfoModule } from '@classroom/store';
import { t, type TextKey } from '@foundation/language';
import { toast } from '@foundation/ui';
import { useClassroom } from '../page';

type RightOrder = ClassMessages[typeof Kinds.AUTH_MIC_MSG] | ClassMessages[typeof Kinds.AUTH_BOARD_MSG];
/** Toasts for a change of a right: taken away, given. */
type RightTexts = readonly [taken: TextKey, given: TextKey];

/** Obeys what teachers and assistants say about the members' places and rights. */
export function useMemberOrders({ onMoved }: { onMoved: (userId: string) => void }): void {
  const { quorvoMsg, quorvoTrtc } = useClassroom().services;
  const members = useOperateAuthModule();
  const self = usePersonalInfoModule();
  const isOwn = (userId: string | undefined) => userId === self.getSelfUserId;

  function movePodium({ flag, userInfo }: ClassMessages[typeof Kinds.UPTO_PLATFORM_MSG]): void {
    const userId = userInfo.user_id;
    const isNews = isOwn(userId) && Boolean(self.getUserPlatformState) !== Boolean(flag);
    if (flag) {
      if (isNews) toast.success(t('c_onStageCanInteract'));
      if (isOwn(userId)) quorvoTrtc.switchAnchorRole();
      members.addOnPlatformId(userId);
      const { is_forbid_microphone } = userInfo;
      members.syncStateNewAction({ userId, stateType: 'is_forbid_microphone', flag: is_forbid_microphone });
      return;
    }
    // Without its tile the member's picture and sound stop too.
    members.removeOnBoardId(userId);
    members.removeOnPlatformId(userId);
    if (!isOwn(userId)) return;
    if (isNews) toast.error(t('c_downstageedMsg'));
    quorvoTrtc.stopLocalPreview();
    quorvoTrtc.stopLocalAudio();
    quorvoTrtc.switchAudienceRole();
  }

  function changeRight(
    stateType: 'is_forbid_microphone' | 'is_forbid_board',
    { userInfo, flag }: RightOrder,
    texts: RightTexts,
  ): void {
    const isForMe = userInfo ? isOwn(userInfo.user_id) : !self.selfIsStaff;
    const isOnPodium = useClassGlobalModule().onPlatformUserIdList.includes(self.getSelfUserId);
    const isNews = Boolean(self.userInfo[stateType]) !== Boolean(flag);
    if (isForMe && isNews && isOnPodium && !self.selfIsStaff) toast.info(t(texts[flag ? 0 : 1]));
    const target = userInfo ? { userId: userInfo.user_id } : { type: 'all' as const };
    members.syncStateNewAction({ ...target, stateType, flag });
  }

  function changeMicrophone(order: ClassMessages[typeof Kinds.AUTH_MIC_MSG]): void {
    const { userInfo, flag } = order;
    if (userInfo && isOwn(userInfo.user_id)) quorvoTrtc.muteLocalAudio(Boolean(flag));
    else if (!userInfo && !self.selfIsStaff) quorvoTrtc.muteLocalAudio(!order.all);
    changeRight('is_forbid_microphone', order, ['c_microphoneDisabled2', 'c_youAreFreeTalk']);
  }

  function moveOnBoard({ flag, userInfo, onBoardDetail }: ClassMessages[typeof Kinds.UPTO_ON_BOARD_MSG]) {
    const userId = userInfo.user_id;
    if (!flag) {
      members.removeOnBoardId(userId);
      return;
    }
    members.addOnBoardId({ userId, onBoardDetail: onBoardDetail ?? {} });
    onMoved(userId);
  }

  endWithScope(
    quorvoMsg.on(`getCustomMsg-${Kinds.UPTO_PLATFORM_MSG}`, ({ data }) => data?.userInfo && movePodium(data)),
    quorvoMsg.on(`getCustomMsg-${Kinds.AUTH_CAMERA_MSG}`, ({ data }) => {
      if (!data?.userInfo) return;
      const { userInfo, flag } = data;
      members.syncStateNewAction({ userId: userInfo.user_id, stateType: 'is_forbid_camera', flag });
    }),
    quorvoMsg.on(`getCustomMsg-${Kinds.AUTH_MIC_MSG}`, ({ data }) => data && changeMicrophone(data)),
    quorvoMsg.on(
      `getCustomMsg-${Kinds.AUTH_BOARD_MSG}`,
      ({ data }) =>
        data && changeRight('is_forbid_board', data, ['c_whiteboardDisabled', 'c_whiteboardEnabled']),
    ),
    quorvoMsg.on(
      `getCustomMsg-${Kinds.UPTO_ON_BOARD_MSG}`,
      ({ data }) => data?.userInfo && moveOnBoard(data),
    ),
    quorvoMsg.on(`getCustomMsg-${Kinds.BATCH_ON_BOARD_MSG}`, ({ data }) => {
      if (!Array.isArray(data?.userList)) return;
      const userIdList = data.userList.map(({ user_id }) => user_id);
      members.batchUpdateOnBoardStatus({ userIdList, flag: data.flag });
    }),
  );
}
