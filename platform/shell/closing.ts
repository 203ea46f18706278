import type { DevToolsPipe, DevToolsSession } from './devtools';

/** A page may run its own last steps this long before it is ended anyway. */
const CLOSE_LIMIT_MS = 3000;

/** Decides whether a page may go and sees to its end. */
export class Closing {
  guard: (() => boolean) | null = null;
  isOver = false;
  /** Its end, or its loading anew, has been decided: the page's question is answered with yes. */
  private isDecided = false;
  private readonly over: Promise<void>;
  private tellOver!: () => void;

  constructor(
    private readonly pipe: DevToolsPipe,
    private readonly session: DevToolsSession,
  ) {
    this.over = new Promise((done) => (this.tellOver = done));
  }

  /** The page has raised a question of the browser's: whether it may go, or one of its own scripts'. */
  answer(question: string): void {
    const accept = question !== 'beforeunload' || this.isDecided || this.guard?.() !== false;
    this.session.tell('Page.handleJavaScriptDialog', { accept });
  }

  async reload(): Promise<void> {
    this.isDecided = true;
    await this.session.send('Page.reload');
  }

  /** The browser asks before a download too, when main has started it. */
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
