import { computed, type ShallowRef } from 'vue';
import { FREE_TILE_SIZE, OnBoardMode, ScreenShareEnums } from '@classroom/constants';
import {
  useClassGlobalModule,
  useOperateAuthModule,
  useScreenShareModule,
  useStudentModule,
} from '@classroom/store';
import type { MemberRecord } from '@common/records';
import { fromDragData, gridCell, keepInside, type Rect, type RoomAreas } from './places';

/** Up to six stand side by side in their full shape, up to nine in one row. */
const FULL_WIDTH = 6;
const ROW = 9;

interface TileState {
  member: Readonly<MemberRecord>;
  /** On the board. */
  place?: Rect;
  isFree: boolean;
  isHandsUp: boolean;
  isHidden: boolean;
}

/** The members shown, and the place of each tile: in the strip, in the board's grid or freely on the board. */
export function useTilePlaces(areas: Readonly<ShallowRef<RoomAreas | undefined>>) {
  const members = useOperateAuthModule();
  const classGlobal = useClassGlobalModule();
  const students = useStudentModule();
  const share = useScreenShareModule();

  const videoUsers = computed(() => [
    ...new Set([...members.getTeacherList, ...members.getNewOnPlatformList]),
  ]);
  const raised = computed(() => new Set(students.handsUpList.map(({ userId }) => userId)));
  /** While the own screen is shared everybody is back in the strip. */
  const onBoard = computed(() => {
    if (share.getIsSelfScreenSharing || !areas.value) return [];
    const shown = new Set(videoUsers.value.map(({ user_id }) => user_id));
    return classGlobal.boardUserIdObj.list.filter((userId) => shown.has(userId));
  });
  const isFree = computed(() => classGlobal.boardUserIdObj.mode === OnBoardMode.free);

  function placeOnBoard(userId: string, { board }: RoomAreas): Rect {
    const index = onBoard.value.indexOf(userId);
    if (!isFree.value) return gridCell(index, onBoard.value.length, board);
    const stored = fromDragData(classGlobal.onBoardDetail[userId]?.dragData ?? '', areas.value!);
    return stored ?? keepInside({ ...board, ...FREE_TILE_SIZE }, areas.value!);
  }

  const isBar = computed(
    () => share.getIsSelfScreenSharing && share.getOperateBarStatus === ScreenShareEnums.operateBar.regular,
  );

  const tiles = computed((): TileState[] =>
    videoUsers.value.map((member) => {
      const userId = member.user_id;
      const isAway = onBoard.value.includes(userId);
      return {
        member,
        place: isAway ? placeOnBoard(userId, areas.value!) : undefined,
        isFree: isAway && isFree.value,
        isHandsUp: raised.value.has(userId),
        isHidden: isBar.value && userId !== share.getCurrentTalkingFirstUserId,
      };
    }),
  );

  const strip = computed(() => {
    const count = isBar.value ? 1 : videoUsers.value.length - tiles.value.filter(({ place }) => place).length;
    const isSharing = share.getIsSelfScreenSharing;
    const rows = count > ROW ? 2 : 1;
    const columns = Math.min(ROW, isSharing ? Math.max(1, count) : Math.max(FULL_WIDTH, count));
    const part = (parts: number) => `calc((100% - ${parts - 1} * var(--gap)) / ${parts})`;
    return { hasTwoRows: rows === 2, style: { '--tile-width': part(columns), '--tile-height': part(rows) } };
  });

  /** Changes when a tile is to move, but not with the window's size. */
  const layout = computed(() => {
    const tiles = videoUsers.value.map(({ user_id }) => user_id);
    const places = onBoard.value.map((userId) => classGlobal.onBoardDetail[userId]?.dragData);
    return JSON.stringify([tiles, onBoard.value, isFree.value, isFree.value && places]);
  });

  return { tiles, strip, layout };
}
