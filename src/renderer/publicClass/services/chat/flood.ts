const PACE_MS = 500;
const RECORDS_A_TICK = 5;
/** With more waiting, the list would fall minutes behind a busy chat: all are taken at once. */
const MOST_WAITING = 50;

/** Lets a burst of records through at a pace that can be read. */
export class FloodGate<Item> {
  private waiting: Item[] = [];
  private timer: ReturnType<typeof setInterval> | undefined;
  /**
   * Whether all that waits is taken at each tick. It stays so until little comes: the last record isn't to be
   * seconds late.
   */
  private isFlood = false;

  constructor(private readonly take: (items: Item[]) => void) {}

  add(item: Item): void {
    this.waiting.push(item);
    if (this.timer) return;
    this.release(1);
    this.timer = setInterval(() => {
      if (this.waiting.length > 0) return this.release(RECORDS_A_TICK);
      clearInterval(this.timer);
      this.timer = undefined;
    }, PACE_MS);
  }

  /** Takes all that waits at once. */
  releaseAll(): void {
    if (this.waiting.length > 0) this.take(this.waiting.splice(0));
  }

  private release(count: number): void {
    const { length } = this.waiting;
    this.isFlood = length > (this.isFlood ? RECORDS_A_TICK : MOST_WAITING);
    this.take(this.waiting.splice(0, this.isFlood ? length : count));
  }
}
