import timers from 'node:timers';
import { vi } from 'vitest';

/** Turns of the event loop in which nothing happened: what was sent over this machine's sockets has arrived. */
const CALM_TURNS = 6;

/**
 * Libraries of the server take their timers from Node's module, some for good: without a heartbeat in the page's time
 * connections would end.
 */
for (const name of ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] as const) {
  Object.assign(timers, {
    [name]: (...values: unknown[]) => Reflect.apply(globalThis[name], undefined, values),
  });
}

/**
 * Time of a test whose pages and server run in this process: it stands while somebody works, and otherwise
 * leaps from one timer to the next.
 */
export class QuickTime {
  private readonly nextTurn = setImmediate;
  private busy = 0;

  constructor(start: Date) {
    const toFake = [
      'setTimeout',
      'clearTimeout',
      'setInterval',
      'clearInterval',
      'Date',
      'performance',
    ] as const;
    vi.useFakeTimers({ toFake: [...toFake], now: start });
  }

  /** Time stands until the work is done. */
  async during<Result>(work: Promise<Result>): Promise<Result> {
    this.busy += 1;
    try {
      return await work;
    } finally {
      this.busy -= 1;
    }
  }

  async pass(ms: number): Promise<void> {
    let isOver = false;
    setTimeout(() => (isOver = true), ms);
    while (!isOver) {
      await this.settle();
      await vi.advanceTimersToNextTimerAsync();
    }
    await this.settle();
  }

  end(): void {
    vi.useRealTimers();
  }

  private async settle(): Promise<void> {
    for (let calm = 0; calm < CALM_TURNS; calm = this.busy ? 0 : calm + 1) {
      await new Promise((done) => this.nextTurn(done));
    }
  }
}
