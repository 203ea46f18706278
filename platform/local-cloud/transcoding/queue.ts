import { atMost } from '@common/at-most';

const MOST_AT_ONCE = 2;

/** Which document is drawn next: urgent ones have no page yet, or somebody waits for one of their pages. */
export function openQueue() {
  const inTurn = atMost(MOST_AT_ONCE);
  /** Whether each document that waits for its turn is urgent. */
  const waiting = new Map<string, boolean>();

  return {
    take<Result>(id: string, isUrgent: boolean, task: () => Promise<Result>): Promise<Result> {
      waiting.set(id, isUrgent);
      const begin = () => {
        waiting.delete(id);
        return task();
      };
      return inTurn(begin, () => waiting.get(id) === true);
    },
    /** Nothing for a document that doesn't wait. */
    hurry(id: string): void {
      if (waiting.has(id)) waiting.set(id, true);
    },
    /** A document with pages that can be used should make room. */
    hasUrgent: (): boolean => [...waiting.values()].includes(true),
  };
}
