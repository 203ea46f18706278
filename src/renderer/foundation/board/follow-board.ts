import { onScopeDispose } from 'vue';
import type { BoardEventName, BoardEvents, Whiteboard } from '@platform/whiteboard';

/** Services that make a room's board, and tell of each new one. */
interface BoardKeeper<Board> {
  quorvoBoard: Board | undefined;
  on(event: 'boardInitFinished', handler: () => void): () => void;
}

/**
 * Follows a room's board, and the one that takes its place after a failure. `follow` gives what ends its
 * subscriptions.
 */
export function followBoard<Board extends { initFinished: boolean }>(
  services: BoardKeeper<Board>,
  follow: (board: Board) => (() => void)[],
): void {
  let stops: (() => void)[] = [];
  const leave = () => stops.splice(0).forEach((stop) => stop());

  function begin(): void {
    leave();
    if (services.quorvoBoard?.initFinished) stops = follow(services.quorvoBoard);
  }
  begin();
  onScopeDispose(services.on('boardInitFinished', begin));
  onScopeDispose(leave);
}

export function onBoardEvent<Name extends BoardEventName>(
  board: Whiteboard,
  name: Name,
  handler: (...values: BoardEvents[Name]) => void,
): () => void {
  board.on(name, handler);
  return () => board.off(name, handler);
}
