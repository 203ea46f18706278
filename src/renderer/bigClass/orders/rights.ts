import type { Flag } from '@common/records';
import type { BoardPlacement, DropTarget } from '@classroom/constants/board-tiles';
import type { ClassMessage } from '@classroom/constants/class-messages';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants/im-messages';
import { isOwnRoleTeacher } from '@foundation/constants/roles';
import { failureText } from '@foundation/http';
import { t } from '@foundation/language';
import {
  useAuthModule,
  useClassGlobalModule,
  useOperateAuthModule,
  usePersonalInfoModule,
  useRootStore,
  toDragText,
} from '@classroom/store';
import { isStudentMember } from '@classroom/store/members';
import { toast } from '@foundation/ui/toast/toast';
import { isMember, seatRoleOf, type Member, type PodiumServices } from './podium-services';

export interface BoardChange {
  userInfo: Member;
  flag: Flag;
  onBoardDetail?: BoardPlacement & { dragAction?: DropTarget };
}

/** Flags of rights forbid: 1 takes a right away, 0 gives it. */
export function useRights({ courseManage, quorvoMsg }: PodiumServices) {
  const send = (message: ClassMessage) => void quorvoMsg.sentCustomMsg(message);

  /** An assistant asks the server first. */
  async function _changeVoiceAuth(userInfo: Member, flag: Flag): Promise<void> {
    if (!isOwnRoleTeacher(usePersonalInfoModule().role)) {
      try {
        const isAllowed = flag ? 0 : 1;
        const role = seatRoleOf(userInfo);
        const answer = await courseManage.checkMicOrCameraAuth(userInfo.user_id, isAllowed, role, 1);
        if (!answer.operation_flag) {
          toast.error(failureText(answer));
          return;
        }
      } catch (refusal) {
        toast.error(failureText(refusal));
        return;
      }
    }
    send({ type: Kinds.AUTH_MIC_MSG, data: { userInfo, stateType: 'is_forbid_microphone', flag } });
  }

  function _changeCameraAuth(userInfo: Member, flag: Flag): void {
    send({ type: Kinds.AUTH_CAMERA_MSG, data: { userInfo, stateType: 'is_forbid_camera', flag } });
  }

  function _changeBoardAuth(userInfo: Member, flag: Flag): void {
    if (useRootStore().inClass) {
      send({ type: Kinds.AUTH_BOARD_MSG, data: { userInfo, stateType: 'is_forbid_board', flag } });
    } else toast.error(t('c_boardAuthDisableMsg'));
  }

  /** Of a member, or of somebody of whom only the id is known. */
  function _changeDiscussAuth(user: Member | string, flag: Flag): void {
    const userId = typeof user === 'string' ? user : user.user_id;
    send({ type: Kinds.FORBIDDEN_WORD_MSG, data: { userId, stateType: 'is_forbid_words', flag } });
  }

  function _sendRewardMsg(userInfo: Member, action: 'add' | 'reduce'): void {
    const rewardNum = (userInfo.reward || 0) + (action === 'add' ? 1 : -1);
    const { user_id: userId, user_name: userName } = userInfo;
    send({ type: Kinds.REWARD_MSG, data: { userId, userName, rewardNum, action } });
  }

  /**
   * The member's video goes onto the board, moves on it or leaves it: here at once, elsewhere when the
   * server agrees. False when it refused and the video is back where it was; a dragged tile is to be shown
   * there again.
   */
  async function _changeOnBoardStatus({ userInfo, flag, onBoardDetail = {} }: BoardChange): Promise<boolean> {
    if (!isMember(userInfo)) return false;
    const { addOnBoardId, removeOnBoardId } = useOperateAuthModule();
    const userId = userInfo.user_id;
    const place = (detail: BoardPlacement | undefined) =>
      detail ? addOnBoardId({ userId, onBoardDetail: detail }) : removeOnBoardId(userId);

    const board = useClassGlobalModule();
    const before = board.getNewOnBoardIdsList.includes(userId)
      ? (board.onBoardDetail[userId] ?? {})
      : undefined;
    const { mode, dragData, dragAction } = onBoardDetail;
    place(flag ? onBoardDetail : undefined);
    try {
      const role = seatRoleOf(userInfo);
      await courseManage.updatePodiumList(userId, role, flag, mode, toDragText(dragData), dragAction);
    } catch (refusal) {
      toast.error(failureText(refusal));
      place(before);
      return false;
    }
    let moved = userInfo;
    if (isStudentMember(userInfo) && Boolean(before) !== Boolean(flag)) {
      const mayTalk = flag || useAuthModule().getAuthObj[Kinds.AUTH_MIC_MSG];
      moved = { ...userInfo, is_forbid_microphone: mayTalk ? 0 : 1 };
      if (moved.is_forbid_microphone !== userInfo.is_forbid_microphone) {
        await _changeVoiceAuth(userInfo, moved.is_forbid_microphone);
      }
    }
    send({ type: Kinds.UPTO_ON_BOARD_MSG, data: { userInfo: moved, flag, onBoardDetail } });
    return true;
  }

  return {
    _changeVoiceAuth,
    _changeCameraAuth,
    _changeBoardAuth,
    _changeDiscussAuth,
    _sendRewardMsg,
    _changeOnBoardStatus,
  };
}
