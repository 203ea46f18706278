const FIRST_PAUSE_MS = 3000;
const LONGEST_PAUSE_MS = 40_000;

/**
 * Keeps this client and the server in step about one thing: the task loads what the server holds, or tells it what
 * holds here. Call `update` after the entry, and after everything that may have changed it:
 *
 *     const muted = new InStep(async () => store.setForbidList(await server.getMuted()));
 *     im.on('txIm-enter-room', () => muted.update());
 *
 * A change that comes while the task runs has it run once more, and a failure is repeated.
 */
export class InStep {
  private latest = 0;
  private running: Promise<void> | undefined;

  constructor(private readonly task: () => Promise<unknown>) {}

  /** Resolves once both hold what held at the call, or something newer. */
  update(): Promise<void> {
    this.latest += 1;
    return (this.running ??= this.run());
  }

  private async run(): Promise<void> {
    let pause = FIRST_PAUSE_MS;
    for (;;) {
      const begun = this.latest;
      try {
        await this.task();
        if (begun !== this.latest) continue;
        this.running = undefined;
        return;
      } catch {
        // A failed request is in the log already.
        await new Promise((resolve) => setTimeout(resolve, pause));
        pause = Math.min(2 * pause, LONGEST_PAUSE_MS);
      }
    }
  }
}
