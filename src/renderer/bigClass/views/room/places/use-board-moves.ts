import {
  DropTarget,
  FREE_TILE_SIZE,
  ImCustomMsgKinds as Kinds,
  MOST_ON_BOARD,
  OnBoardMode,
} from '@classroom/constants';
import {
  useClassGlobalModule,
  useOperateAuthModule,
  useRootStore,
  useScreenShareModule,
} from '@classroom/store';
import type { MemberRecord } from '@common/records';
import { t } from '@foundation/language';
import { toast, type Toast } from '@foundation/ui';
import { usePodium } from '../../../orders/podium';
import { useClassroom } from '../../../page';
import { roomText } from '../texts';
import { isInStrip, keepInside, toDragData, type Rect, type RoomAreas } from './places';

type Member = Readonly<MemberRecord>;

/** Members' videos go onto the board, about on it, and back. */
export function useBoardMoves() {
  const { services } = useClassroom();
  const { _changeOnBoardStatus } = usePodium(services);
  const root = useRootStore();
  const board = useClassGlobalModule();
  const members = useOperateAuthModule();
  const share = useScreenShareModule();
  let refusal: Toast | undefined;

  /** A double click presses twice, and is told once. */
  function refuse(text: string): false {
    if (!refusal?.visible || refusal.message !== text) refusal = toast.error(text);
    return false;
  }

  const isOnBoard = (member: Member) => board.boardUserIdObj.list.includes(member.user_id);
  const isFree = () => board.boardUserIdObj.mode === OnBoardMode.free;
  const isFull = () => board.boardUserIdObj.list.length >= MOST_ON_BOARD;
  const hasPicture = (member: Member) => members.cameraOpenList.includes(member.user_id);

  /** Whether the video may be moved; if not, the user is told why. */
  function mayDrag(member: Member): boolean {
    if (share.getIsSelfScreenSharing) return false;
    if (!root.inClass) return refuse(t('c_untilCourseStartZoomIn'));
    if (isOnBoard(member)) {
      if (!isFree()) return false;
    } else if (member.is_forbid_camera) return refuse(t('c_cantZoomInWithoutCamera'));
    else if (!hasPicture(member)) return refuse(t('c_noWebcamDetectedZoomInProhibited'));
    else if (isFull()) return refuse(roomText(isFree() ? 'boardIsFull' : 'mostOnBoard'));
    if (share.getIsOpenScreenCapture) return refuse(roomText('notWhileSharing'));
    return true;
  }

  /** Stands on the board where it was let go, or goes back into the strip. */
  function drop(member: Member, tile: Rect, areas: RoomAreas): void {
    if (!isInStrip(tile, areas)) {
      // The board may have filled up, or a share begun, since the tile was taken.
      if (mayDrag(member)) place(member, isOnBoard(member) ? tile : landing(tile), areas);
    } else if (isOnBoard(member)) toggleSmallStream(member);
  }

  function place(userInfo: Member, tile: Rect, areas: RoomAreas): void {
    const dragAction = isOnBoard(userInfo) ? DropTarget.outsideNormalDrag : DropTarget.toBoard;
    const detail = isFree()
      ? { mode: OnBoardMode.free, dragData: toDragData(keepInside(tile, areas), areas) }
      : { mode: OnBoardMode.adaptive };
    void _changeOnBoardStatus({ userInfo, flag: 1, onBoardDetail: { ...detail, dragAction } });
  }

  function toggleSmallStream(userInfo: Member): void {
    const { mode } = board.boardUserIdObj;
    const onBoardDetail = { mode, dragAction: DropTarget.toPlatform };
    void _changeOnBoardStatus({ userInfo, flag: 0, onBoardDetail });
  }

  /** Onto the board's grid. Videos that stand freely there join it. */
  function toggleBigStream(member: Member): void {
    if (!root.inClass) {
      refuse(t('c_untilCourseStartZoomIn'));
      return;
    }
    const refusals = [
      isFull() && !isOnBoard(member) && roomText('mostOnBoard'),
      !member.is_online && roomText('studentIsOffline'),
      !hasPicture(member) && t('c_noWebcamDetectedZoomInProhibited'),
      Boolean(member.is_forbid_camera) && t('c_cantZoomInWithoutCamera'),
      share.getIsOpenScreenCapture && roomText('notWhileSharing'),
    ].filter((text) => text !== false);
    refusals.forEach((text) => refuse(text));
    if (refusals.length > 0) return;

    const { list } = members.getNewOnBoard;
    if (isFree() && list.length > 0) {
      const userList = isOnBoard(member) ? [...list] : [...list, member];
      services.quorvoMsg.sentCustomMsg({
        type: Kinds.BATCH_ON_BOARD_MSG,
        data: { userList, stateType: 'on_board', flag: 1 },
      });
      return;
    }
    const onBoardDetail = { mode: OnBoardMode.adaptive };
    void _changeOnBoardStatus({ userInfo: member, flag: 1, onBoardDetail });
  }

  /** Puts a video onto the board or back, after a double click. */
  function toggleStream(member: Member): void {
    if (isOnBoard(member)) toggleSmallStream(member);
    else if (isFull()) refuse(roomText('limitReached'));
    else toggleBigStream(member);
  }

  /** The button of a tile: one that stands freely joins the grid. */
  function toggleVideoStream(member: Member): void {
    if (isOnBoard(member) && !isFree()) toggleSmallStream(member);
    else toggleBigStream(member);
  }

  return { mayDrag, drop, place, toggleStream, toggleVideoStream };
}

/** A video from the strip grows around its middle. */
function landing({ left, top, width, height }: Rect): Rect {
  const { width: newWidth, height: newHeight } = FREE_TILE_SIZE;
  return { left: left + (width - newWidth) / 2, top: top + (height - newHeight) / 2, ...FREE_TILE_SIZE };
}
