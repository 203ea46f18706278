import { steadyNow } from '@common/steady-time';

export const CountdownStatus = { stop: 0, start: 1, clear: 2, restart: 3 } as const;

export interface CountdownMessage {
  status: (typeof CountdownStatus)[keyof typeof CountdownStatus];
  /** Seconds to count down. */
  duration?: number;
  /** Counts up instead. */
  isPositive?: boolean;
  /** Seconds that have passed already when counting up. */
  pastTime?: number;
  /** Goes on below 0. */
  needToNegative?: boolean;
  /** Stays ready for another start after a stop or clear. */
  handleClose?: boolean;
}

const SECOND_MS = 1000;

/** Posts the seconds once a second. Counting down follows the clock, so a late tick skips instead of lagging. */
export class Countdown {
  private timer: ReturnType<typeof setInterval> | undefined;
  private seconds = 0;
  private order: CountdownMessage = { status: CountdownStatus.start };
  private staysReady = false;

  constructor(
    private readonly post: (seconds: number) => void,
    private readonly close: () => void,
  ) {}

  receive(message: CountdownMessage): void {
    this.staysReady ||= message.handleClose ?? false;
    switch (message.status) {
      case CountdownStatus.start:
        if (this.timer === undefined) this.order = message;
        // A running count up goes on from the new value; a running countdown keeps its end.
        if (this.order.isPositive) this.seconds = message.pastTime ?? 0;
        else if (this.timer === undefined && message.duration) this.seconds = message.duration;
        this.run();
        return;
      case CountdownStatus.restart:
        if (this.timer === undefined) this.order = { ...this.order, ...message };
        this.run();
        return;
      case CountdownStatus.clear:
        this.seconds = 0;
        break;
    }
    clearInterval(this.timer);
    this.timer = undefined;
    if (!this.staysReady) this.close();
  }

  private run(): void {
    if (this.timer !== undefined) return;
    const { isPositive, needToNegative } = this.order;
    if (isPositive) {
      this.timer = setInterval(() => this.post(this.seconds++), SECOND_MS);
      return;
    }
    if (this.seconds <= 0 && !needToNegative) return;
    const end = steadyNow() + this.seconds * SECOND_MS;
    this.timer = setInterval(() => {
      const left = Math.round((end - steadyNow()) / SECOND_MS);
      this.seconds = needToNegative ? left : Math.max(0, left);
      this.post(this.seconds);
    }, SECOND_MS);
  }
}
