import { ImCustomMsgKinds as Kinds, OnBoardMode } from '@classroom/constants';
import { useOperateAuthModule } from '@classroom/store';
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

/** Only where videos fill the board; those that stand freely leave room. */
export function uncoverBoard(services: Messages): void {
  if (useOperateAuthModule().getNewOnBoard.mode === OnBoardMode.adaptive) clearBoard(services);
}
