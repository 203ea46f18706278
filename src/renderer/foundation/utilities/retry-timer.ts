const STEP_MS = 2000;
const LONGEST_PAUSE_MS = 20_000;

/** For services that hear of a failure by an event: tries again later after each one, until something has worked. */
export class RetryTimer {
  private failures = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;

  plan(step: () => void): void {
    this.failures += 1;
    this.stop();
    this.timer = setTimeout(step, Math.min(LONGEST_PAUSE_MS, this.failures * STEP_MS));
  }

  /** It has worked: the next pause is the shortest again. */
  reset(): void {
    this.stop();
    this.failures = 0;
  }

  stop(): void {
    clearTimeout(this.timer);
  }
}
