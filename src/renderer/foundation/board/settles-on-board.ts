import type { BoardEventName, Whiteboard } from '@platform/whiteboard';
import { contentOf, type BoardContent } from './board-files';
import { onBoardEvent } from './follow-board';

const ANSWER_MS = 15_000;
/** Warnings that a file is on the board already. */
const EXISTS = [7, 8, 9];
const CHANGES: readonly BoardEventName[] = [
  'TEB_HISTROYDATA_SYNCCOMPLETED',
  'TEB_ADDFILE',
  'TEB_ADDTRANSCODEFILE',
  'TEB_SWITCHFILE',
  'TEB_GOTOBOARD',
  'TEB_ADDELEMENT',
];

/** True once the board has what was given to it; false after its refusal, or when it stays silent. */
export function settlesOnBoard(board: Whiteboard, isThere: (now: BoardContent) => boolean): Promise<boolean> {
  // Somebody may turn the page while a picture is loading.
  const page = board.getCurrentBoard();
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
      ...CHANGES.map((name) => onBoardEvent(board, name, look)),
      onBoardEvent(board, 'TEB_WARNING', (code) => EXISTS.includes(code) || finish(false)),
      onBoardEvent(board, 'TEB_ERROR', () => finish(false)),
    ];
    look();
  });
}
