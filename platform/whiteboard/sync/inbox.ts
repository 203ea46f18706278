import type { SyncRecord } from '../wire';

const GAP_MS = 500;
const UNKNOWN_MS = 5000;
const RETRY_MS = 250;

interface Heard {
  /** Everything up to here has been applied. */
  upTo: number;
  beyond: Set<number>;
}

export interface InboxOptions {
  /** Applies a record; false when it names something that has not arrived yet. */
  apply(record: SyncRecord, age: number): boolean;
  /** Something is missing: read the end of the history. */
  onGap(): void;
}

/**
 * Takes records from wherever they come (messages, history, twice), applies each once, and notices
 * what is missing.
 */
export class Inbox {
  private readonly heard = new Map<string, Heard>();
  private early: { record: SyncRecord; age: number; since: number }[] = [];
  private gapTimer?: ReturnType<typeof setTimeout>;
  private retryTimer?: ReturnType<typeof setTimeout>;

  constructor(private readonly options: InboxOptions) {}

  take(record: SyncRecord, { age = 0, fromHistory = false } = {}): void {
    const [instance, number] = record.seq;
    if (number > 0 && !this.isNew(instance, number, fromHistory)) return;
    if (!this.options.apply(record, age)) {
      this.early.push({ record, age, since: performance.now() });
      this.retryTimer ??= setTimeout(() => this.retry(), RETRY_MS);
    } else if (this.early.length > 0) {
      this.retry();
    }
  }

  /** Own records come back through the history. */
  skipOwn(instance: string): void {
    this.heard.set(instance, { upTo: Infinity, beyond: new Set() });
  }

  close(): void {
    clearTimeout(this.gapTimer);
    clearTimeout(this.retryTimer);
    this.early = [];
  }

  private isNew(instance: string, number: number, fromHistory: boolean): boolean {
    let heard = this.heard.get(instance);
    if (!heard) {
      // The history leaves out what later records made void, so its first number may be any.
      heard = { upTo: fromHistory ? number - 1 : 0, beyond: new Set() };
      this.heard.set(instance, heard);
    }
    if (number <= heard.upTo || heard.beyond.has(number)) return false;
    heard.beyond.add(number);
    if (fromHistory) {
      for (const later of heard.beyond) if (later < number) heard.beyond.delete(later);
      heard.upTo = Math.max(heard.upTo, number);
      heard.beyond.delete(number);
    }
    while (heard.beyond.delete(heard.upTo + 1)) heard.upTo += 1;
    if (heard.beyond.size > 0) {
      this.gapTimer ??= setTimeout(() => {
        this.gapTimer = undefined;
        if ([...this.heard.values()].some(({ beyond }) => beyond.size > 0)) this.options.onGap();
      }, GAP_MS);
    }
    return true;
  }

  private retry(): void {
    clearTimeout(this.retryTimer);
    this.retryTimer = undefined;
    const now = performance.now();
    const waiting = this.early;
    this.early = [];
    for (const entry of waiting) {
      if (now - entry.since > UNKNOWN_MS) continue;
      if (!this.options.apply(entry.record, entry.age + (now - entry.since))) this.early.push(entry);
    }
    if (this.early.length > 0) this.retryTimer = setTimeout(() => this.retry(), RETRY_MS);
  }
}
