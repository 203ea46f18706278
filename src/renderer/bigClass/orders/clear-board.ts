import { ImCustomMsgKinds as Kinds, OnBoardMode } from '@classroom/constants';
import { useClassGlobalModule, useOperateAuthModule } from '@classroom/store';
import type { ServicesRoot } from '../services/services-root';

type Messages = Pick<ServicesRoot, 'quorvoMsg'>;

/** Videos on the board go back to the podium: what comes needs their place. False when there are none. */
export function clearBoard({ quorvoMsg }: Messages): boolean {
  const { list } = useOperateAuthModule().getNewOnBoard;
  if (list.length === 0) return false;
  const data = { userList: [...list], stateType: 'on_board' as const, flag: 0 as const };
  quorvoMsg.sentCustomMsg({ type: Kinds.BATCH_ON_BOARD_MSG, data });
  return true;
}

const MOST_OF_BOARD_PERCENT = 75;

/** Whether a video that stands freely leaves no room beside it. */
function coversBoard(dragData: string | undefined): boolean {
  try {
    const { width, height } = JSON.parse(dragData ?? '{}').board;
    return Math.min(parseFloat(width), parseFloat(height)) > MOST_OF_BOARD_PERCENT;
  } catch {
    return false;
  }
}

/** Only when nothing could be seen of the board. */
export function uncoverBoard(services: Messages): void {
  const { mode, list } = useOperateAuthModule().getNewOnBoard;
  const { onBoardDetail } = useClassGlobalModule();
  const isCovered =
    mode === OnBoardMode.adaptive || list.some((one) => coversBoard(onBoardDetail[one.user_id]?.dragData));
  if (isCovered) clearBoard(services);
}
