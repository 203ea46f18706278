const FIRST_PAUSE_MS = 3000;
const LONGEST_PAUSE_MS = 40_000;

/**
 * What the server keeps and this client shows. Call `refresh` after the entry, and after every message that may
 * have changed it:
 *
 *     const muted = new ServerCopy(async () => store.setForbidList(await server.getMuted()));
 *     im.on('txIm-enter-room', () => muted.refresh());
 *
 * A change that is told while the answer is on its way has it asked for once more, and a failure is repeated.
 */
export class ServerCopy {
  private latest = 0;
  private loading: Promise<void> | undefined;

  constructor(private readonly load: () => Promise<unknown>) {}

  /** Resolves once this client holds what the server held at the call, or something newer. */
  refresh(): Promise<void> {
    this.latest += 1;
    return (this.loading ??= this.loadLatest());
  }

  private async loadLatest(): Promise<void> {
    let pause = FIRST_PAUSE_MS;
    for (;;) {
      const asked = this.latest;
      try {
        await this.load();
        if (asked !== this.latest) continue;
        this.loading = undefined;
        return;
      } catch {
        // A failed request is in the log already.
        await new Promise((resolve) => setTimeout(resolve, pause));
        pause = Math.min(2 * pause, LONGEST_PAUSE_MS);
      }
    }
  }
}
