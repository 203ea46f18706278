import type { BoardService } from '../../services/board/board-service';
import { onBoardEvent } from '../follow-board';
import { contentOf, type BoardContent } from './board-files';

const ANSWER_MS = 15_000;
/** Warnings that a file is on the board already. */
const EXISTS = [7, 8, 9];

/** True once the board has what was given to it; false after its refusal, or when it stays silent. */
export function settlesOnBoard(
  board: BoardService,
  isThere: (now: BoardContent) => boolean,
): Promise<boolean> {
  // Somebody may turn the page while a picture is loading.
  const page = board.board.getCurrentBoard();
  return new Promise((resolve) => {
    const finish = (hasWorked: boolean) => {
      clearTimeout(timer);
      stops.forEach((stop) => stop());
      resolve(hasWorked);
    };
    const look = () => {
      if (isThere(contentOf(board, page))) finish(true);
    };
    const timer = setTimeout(() => finish(false), ANSWER_MS);
    const stops = [
      board.on('fileChanged', look),
      board.on('gotoBoard', look),
      board.on('addElement', look),
      onBoardEvent(board, 'TEB_WARNING', (code) => EXISTS.includes(code) || finish(false)),
      onBoardEvent(board, 'TEB_ERROR', () => finish(false)),
    ];
    look();
  });
}
