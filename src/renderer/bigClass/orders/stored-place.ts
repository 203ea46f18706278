import { OnBoardMode, type BoardPlacement } from '@classroom/constants';
import type { UserListAnswer } from '@classroom/store';

/** Where the server has the member's video on the board; undefined: in the strip. */
export function storedPlace(list: UserListAnswer, userId: string): BoardPlacement | undefined {
  if (!Object.values(list.board_user_ids).includes(userId)) return undefined;
  const { on_board_mode: mode, drag_data: dragData } = list.on_board_detail[userId] ?? {};
  return { mode: mode ?? OnBoardMode.adaptive, dragData };
}
