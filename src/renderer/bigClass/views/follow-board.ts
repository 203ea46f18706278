import { onScopeDispose } from 'vue';
import type { BoardEventName, BoardEvents } from '@platform/whiteboard';
import { useClassroom } from '../page';
import type { BoardService } from '../services/board/board-service';

/**
 * Follows the class's board, and the one that takes its place after a failure. `follow` gives what ends
 * its subscriptions.
 */
export function followBoard(follow: (service: BoardService) => (() => void)[]): void {
  const { services } = useClassroom();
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

/** An event that the service doesn't pass on. */
export function onBoardEvent<Name extends BoardEventName>(
  { board }: BoardService,
  name: Name,
  handler: (...values: BoardEvents[Name]) => void,
): () => void {
  board.on(name, handler);
  return () => board.off(name, handler);
}
