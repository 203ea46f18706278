import { GROWING_PAUSES_MS } from './again';
import { leaveTrace } from './http-failure';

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
  private endPause = () => {};

  constructor(private readonly task: () => Promise<unknown>) {}

  /** Resolves once both hold what held at the call, or something newer. */
  update(): Promise<void> {
    this.latest += 1;
    this.endPause();
    return (this.running ??= this.run());
  }

  private async run(): Promise<void> {
    for (let failures = 0; ;) {
      const begun = this.latest;
      try {
        await this.task();
        if (begun !== this.latest) continue;
        this.running = undefined;
        return;
      } catch (error) {
        leaveTrace(error);
        // News ends the pause: the line may be back.
        if (begun !== this.latest) failures = 0;
        const pause = GROWING_PAUSES_MS[failures] ?? GROWING_PAUSES_MS.at(-1)!;
        await new Promise<void>((resolve) => {
          this.endPause = resolve;
          setTimeout(resolve, pause);
        });
        failures += 1;
      }
    }
  }
}
