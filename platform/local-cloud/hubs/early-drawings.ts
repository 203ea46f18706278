import type { SyncRecord } from '../../whiteboard/wire';
import type { World } from '../world/world';
import type { BoardHistory } from './board/history';
import { mayDraw } from './rights/board-changes';

/** The class hears of a right at once, the server a moment later: at the latest when a request has failed. */
const EARLY_MS = 15_000;
const MOST_RECORDS = 1000;

interface Early {
  history: BoardHistory;
  userId: string;
  records: SyncRecord[];
  since: number;
}

/** Keeps what members draw before the server knows that they may. */
export class EarlyDrawings {
  private waiting: Early[] = [];

  constructor(private readonly world: World) {
    world.onChanged(() => this.takeUp());
  }

  keep(history: BoardHistory, userId: string, records: SyncRecord[]): void {
    const count = this.waiting.reduce(
      (sum, early) => sum + (early.userId === userId ? early.records.length : 0),
      0,
    );
    if (count + records.length > MOST_RECORDS) return;
    this.waiting.push({ history, userId, records, since: this.world.now() });
  }

  private takeUp(): void {
    const now = this.world.now();
    this.waiting = this.waiting.filter(({ history, userId, records, since }) => {
      if (now - since > EARLY_MS) return false;
      if (!mayDraw(this.world, userId)) return true;
      history.add(records, now);
      return false;
    });
  }
}
