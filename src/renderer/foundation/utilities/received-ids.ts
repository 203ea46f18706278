import { steadyNow } from '@common/steady-time';

/** A channel that was cut for a moment repeats what a whole class has sent meanwhile. */
const KEPT_IDS = 5000;
const KEPT_SECONDS = 120;

/** Every message comes on two channels; the second copy is known by its id. */
export class ReceivedIds {
  /** Oldest first; id → seconds. */
  private readonly arrivals = new Map<string, number>();

  /** False for a copy. */
  isNew(realId: string): boolean {
    if (this.arrivals.has(realId)) return false;
    const now = Math.ceil(steadyNow() / 1000);
    const [oldest] = this.arrivals;
    if (oldest && (now - oldest[1] > KEPT_SECONDS || this.arrivals.size >= KEPT_IDS)) {
      this.arrivals.delete(oldest[0]);
    }
    this.arrivals.set(realId, now);
    return true;
  }
}
