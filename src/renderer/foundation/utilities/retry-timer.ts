const STEP_MS = 2000;
const LONGEST_PAUSE_MS = 20_000;

/** For services that hear of a failure by an event: tries again later after each one, until something has worked. */
export class RetryTimer {
  private failures = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private step: (() => void) | undefined;

  get isPlanned(): boolean {
    return this.step !== undefined;
  }

  plan(step: () => void): void {
    this.stop();
    this.failures += 1;
    this.step = step;
    this.timer = setTimeout(() => this.hurry(), Math.min(LONGEST_PAUSE_MS, this.failures * STEP_MS));
  }

  /** The network is back: what waits is tried at once. */
  hurry(): void {
    const { step } = this;
    this.stop();
    step?.();
  }

  /** It has worked: the next pause is the shortest again. */
  reset(): void {
    this.stop();
    this.failures = 0;
  }

  stop(): void {
    clearTimeout(this.timer);
    this.step = undefined;
  }
}
