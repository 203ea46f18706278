import type { Flag } from '@common/records';
import { ImCustomMsgKinds as Kinds } from '@common/class-message-kinds';
import { toDragText, useAuthModule, useClassGlobalModule, useOperateAuthModule } from '@classroom/store';
import { isStudentMember, isTeacherMember } from '@classroom/store/members';
import type { BoardPlacement, DropTarget } from '@classroom/constants';
import { failureText, untilAnswered } from '@foundation/http';
import { toast } from '@foundation/ui/toast/toast';
import { tellRoom } from '../services/messages/tell-room';
import { agreementOf } from './agreement';
import { isMember, podiumRoleOf, turnsOf, type Member, type PodiumServices } from './podium-services';
import type { useRights } from './rights';
import { storedPlace } from './stored-place';

interface BoardChange {
  userInfo: Member;
  flag: Flag;
  onBoardDetail?: BoardPlacement & { dragAction?: DropTarget };
}

const isOnBoard = (userId: string) => useClassGlobalModule().getNewOnBoardIdsList.includes(userId);

/** The teacher's place is fixed. */
const isOnPodium = (member: Member) =>
  isTeacherMember(member) || useClassGlobalModule().onPlatformUserIdList.includes(member.user_id);

/** Undefined: back into the strip. */
function place(userId: string, onBoardDetail: BoardPlacement | undefined): void {
  const { addOnBoardId, removeOnBoardId } = useOperateAuthModule();
  if (onBoardDetail) addOnBoardId({ userId, onBoardDetail });
  else removeOnBoardId(userId);
}

/** Members' videos on the board. */
export function useBoardPlaces(
  services: PodiumServices,
  { _changeRight }: Pick<ReturnType<typeof useRights>, '_changeRight'>,
) {
  const { courseManage } = services;

  /** A student who comes onto the board may talk; one who leaves it may talk when all may. */
  async function changeVoice(userInfo: Member, flag: Flag): Promise<Member> {
    const mayTalk = flag || useAuthModule().getAuthObj[Kinds.AUTH_MIC_MSG];
    const moved: Member = { ...userInfo, is_forbid_microphone: mayTalk ? 0 : 1 };
    if (moved.is_forbid_microphone !== userInfo.is_forbid_microphone) {
      await _changeRight('is_forbid_microphone', userInfo, moved.is_forbid_microphone);
    }
    return moved;
  }

  /**
   * The member's video goes onto the board, moves on it or leaves it: here at once, elsewhere when the
   * server agrees. False when it refused and the video is back where it was; a dragged tile is to be shown
   * there again.
   */
  async function _changeOnBoardStatus({ userInfo, flag, onBoardDetail = {} }: BoardChange): Promise<boolean> {
    if (!isMember(userInfo)) return false;
    const userId = userInfo.user_id;
    const isChanged = isOnBoard(userId) !== Boolean(flag);
    place(userId, flag ? onBoardDetail : undefined);

    const { mode, dragData, dragAction } = onBoardDetail;
    const role = podiumRoleOf(userInfo);
    const store = () =>
      courseManage.updatePodiumList(userId, role, flag, mode, toDragText(dragData), dragAction);
    const move = async (isLatest: () => boolean) => {
      // A student who is taken off the podium meanwhile leaves the board as well.
      const isWanted = () => isLatest() && isOnBoard(userId) === Boolean(flag);
      try {
        // Where it stands is said anew each time, so without an answer it can be said again.
        await untilAnswered(store, isWanted);
      } catch (refusal) {
        if (!isWanted()) return true;
        toast.error(failureText(refusal));
        const list = await untilAnswered(() => courseManage.getUserList());
        place(userId, storedPlace(list, userId));
        return false;
      }
      if (!isWanted()) {
        if (!isLatest() || !isOnPodium(userInfo)) return true;
        // A members' list that was older than this answer has put it back here.
        place(userId, flag ? onBoardDetail : undefined);
      }
      const moved = isChanged && isStudentMember(userInfo) ? await changeVoice(userInfo, flag) : userInfo;
      await tellRoom(services, {
        type: Kinds.UPTO_ON_BOARD_MSG,
        data: { userInfo: moved, flag, onBoardDetail },
      });
      return true;
    };
    const hasMoved = await turnsOf(services).take(`board ${userId}`, (isLatest) =>
      agreementOf(services).during('on_board', userId, () => move(isLatest)),
    );
    return hasMoved ?? true;
  }

  return { _changeOnBoardStatus };
}
