import type { DevToolsPipe, DevToolsSession } from '../browser/devtools';

/** Timeout for a page's unload handlers before its target is destroyed. */
const CLOSE_LIMIT_MS = 3000;

/** Closing and reloading of a page, with its close guard. */
export class Closing {
  guard: (() => boolean) | null = null;
  isOver = false;
  /** A close or reload is under way: `beforeunload` dialogs are accepted. */
  private isDecided = false;
  private readonly over: Promise<void>;
  private tellOver!: () => void;

  constructor(
    private readonly pipe: DevToolsPipe,
    private readonly session: DevToolsSession,
  ) {
    this.over = new Promise((done) => (this.tellOver = done));
  }

  /** Answer to a JavaScript dialog: `beforeunload` by the guard, all others with yes. */
  accepts = (question: string): boolean =>
    question !== 'beforeunload' || this.isDecided || this.guard?.() !== false;

  async reload(): Promise<void> {
    this.isDecided = true;
    await this.session.send('Page.reload');
  }

  /** Accepts `beforeunload` during an action: downloads started by main raise it too. */
  async withoutQuestion(action: () => Promise<void>): Promise<void> {
    this.isDecided = true;
    await action().finally(() => (this.isDecided = false));
  }

  pageBegun(): void {
    this.isDecided = false;
  }

  async close(): Promise<void> {
    if (this.isOver || this.guard?.() === false) return;
    this.isDecided = true;
    this.session.tell('Page.close');
    const timer = setTimeout(() => void this.destroy(), CLOSE_LIMIT_MS);
    await this.over;
    clearTimeout(timer);
  }

  async destroy(): Promise<void> {
    if (this.isOver) return;
    this.isDecided = true;
    this.pipe.send('Target.closeTarget', { targetId: this.session.targetId }).catch(() => {});
    await this.over;
  }

  end(): void {
    this.isOver = true;
    this.tellOver();
  }
}
