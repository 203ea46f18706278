import type { DevToolsSession } from '../browser/devtools';

/**
 * Unanswered pings after which a page counts as unresponsive. They are counted, not timed: time also passes
 * while the machine sleeps.
 */
const LOOKS_WITHOUT_ANSWER = 4;

/** Detects pages that block in their own scripts, and their recovery. */
export class PageWatch {
  isHanging = false;
  private missed = 0;
  /** Number of the unanswered ping; 0 without one. */
  private open = 0;
  private last = 0;

  constructor(
    private readonly session: DevToolsSession,
    private readonly tell: (event: 'unresponsive' | 'responsive') => void,
  ) {}

  look(): void {
    if (!this.open) return this.ask();
    this.missed += 1;
    // Tells it anew after each such silence: the user may have chosen to wait.
    if (this.missed % LOOKS_WITHOUT_ANSWER !== 0) return;
    this.isHanging = true;
    this.tell('unresponsive');
  }

  private ask(): void {
    const question = ++this.last;
    this.open = question;
    const answered = () => question === this.open && this.reset();
    this.session.send('Runtime.evaluate', { expression: '0', silent: true }).then(answered, answered);
  }

  /** The page answers, or it has gone and another takes its place. */
  reset(): void {
    this.open = 0;
    this.missed = 0;
    if (!this.isHanging) return;
    this.isHanging = false;
    this.tell('responsive');
  }
}
