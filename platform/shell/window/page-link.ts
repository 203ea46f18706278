import { setTimeout as wait } from 'node:timers/promises';
import type { DevToolsSession } from '../browser/devtools';
import { MAIN_TO_PAGE, type MessageHead, type PageReport } from '../wire';

/** Messages of other pages kept for one that is still loading; main's own are few and never lost. */
const QUEUE_LIMIT = 100;
/** Number of round trips after which a missing message counts as dropped. */
const LAST_ANSWERS = 10;
const NEXT_ANSWER_MS = 20;

interface PageLinkEvents {
  message(head: MessageHead, valuesText: string): void;
  report(report: PageReport): void;
}

/** The two message queues between main and one page; either keeps its order. */
export class PageLink {
  /** Token that identifies the page in blocking requests; each document gets a new one. */
  token: Buffer | undefined;
  /** A blocking request: the page waits until main has answered. */
  isWaiting = false;
  /** Messages that the page has posted before `open`. */
  private early: string[] | undefined = [];
  private loaded = false;
  private queue: string[] = [];
  private isQueueFull = false;
  /** Number of the last message that was handled. */
  private handled = 0;
  private waiting: { number: number; go(): void }[] = [];

  constructor(
    private readonly session: DevToolsSession,
    private readonly events: PageLinkEvents,
  ) {}

  /** Takes a message that the page's script has posted. */
  receive(text: string): void {
    if (this.early) this.early.push(text);
    else this.handle(text);
  }

  /** A page can begin before its window has been handed over, when nobody listens to it yet. */
  open(): void {
    const early = this.early ?? [];
    this.early = undefined;
    for (const text of early) this.handle(text);
  }

  private handle(text: string): void {
    const end = text.indexOf('\n');
    if (end === -1) {
      this.receiveReport(JSON.parse(text).report);
      return;
    }
    const head: MessageHead = JSON.parse(text.slice(0, end));
    try {
      this.events.message(head, text.slice(end + 1));
    } finally {
      this.handled = head.n ?? this.handled;
      this.waiting = this.waiting.filter(({ number, go }) => {
        if (number > this.handled) return true;
        go();
        return false;
      });
    }
  }

  private receiveReport(report: PageReport): void {
    if (report.kind === 'begun') {
      this.token = Buffer.from(report.token);
      this.handled = 0;
      this.loaded = false;
    }
    this.events.report(report);
    if (report.kind === 'loaded') {
      this.loaded = true;
      this.isQueueFull = false;
      for (const expression of this.queue.splice(0)) this.deliver(expression);
    }
  }

  /**
   * Settles when the page's message of that number has been handled. The browser drops the last messages of
   * a document that is being replaced; its successor cannot begin while it still waits for an answer.
   */
  async handledUntil(number: number): Promise<void> {
    if (this.handled >= number) return;
    const handled = new Promise<void>((go) => this.waiting.push({ number, go }));
    await Promise.race([handled, this.droppedBefore(number)]);
  }

  private async droppedBefore(number: number): Promise<void> {
    for (let answers = 0; answers < LAST_ANSWERS; answers++) {
      await wait(NEXT_ANSWER_MS);
      if (this.handled >= number) return;
      await this.session.send('Page.getNavigationHistory').catch(() => {});
    }
  }

  send(senderId: number, channel: string, valuesText: string): void {
    const expression = `${MAIN_TO_PAGE}(${senderId},${JSON.stringify(channel)},${JSON.stringify(valuesText)})`;
    if (this.loaded) {
      this.deliver(expression);
    } else if (senderId === 0 || this.queue.length < QUEUE_LIMIT) {
      this.queue.push(expression);
    } else if (!this.isQueueFull) {
      this.isQueueFull = true;
      console.warn(
        `A page that loads has ${QUEUE_LIMIT} messages to read; "${channel}" and later ones are lost`,
      );
    }
  }

  private deliver(expression: string): void {
    this.session.tell('Runtime.evaluate', { expression, silent: true });
  }

  /** The page is gone: nobody waits for it any more. */
  close(): void {
    this.token = undefined;
    this.loaded = false;
    for (const { go } of this.waiting.splice(0)) go();
  }
}
