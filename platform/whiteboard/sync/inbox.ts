import type { SyncRecord } from '../wire';

const GAP_MS = 500;
/** Limits the work for a sender whose sequence numbers jump. */
const WIDEST_GAP = 100_000;

interface Heard {
  highest: number;
  /** Lower numbers not received yet. */
  missing: Set<number>;
}

/** Detects duplicate and missing records by their sequence numbers. */
export class Inbox {
  private readonly heard = new Map<string, Heard>();
  private gaps: { heard: Heard; first: number }[] = [];
  private gapTimer?: ReturnType<typeof setTimeout>;

  constructor(
    /** Own records, which the history returns, are ignored. */
    private readonly ownInstance: string,
    private readonly onGap: () => void,
  ) {}

  /** Returns false for duplicates. Gaps count only outside of histories, which leave out records. */
  isNew({ seq: [instance, number], value }: SyncRecord, fromHistory: boolean): boolean {
    if (instance === this.ownInstance) return false;
    if (number === 0) return true;
    const heard = this.heard.get(instance) ?? { highest: 0, missing: new Set() };
    this.heard.set(instance, heard);
    const isWhole = 'whole' in value.actions[0];
    if (number <= heard.highest) return heard.missing.delete(number) || isWhole;

    const first = Math.max(heard.highest + 1, number - WIDEST_GAP);
    for (let skipped = first; skipped < number; skipped += 1) heard.missing.add(skipped);
    heard.highest = number;
    if (first < number && !fromHistory) {
      this.gaps.push({ heard, first });
      this.gapTimer ??= setTimeout(() => this.checkGaps(), GAP_MS);
    }
    return true;
  }

  close(): void {
    clearTimeout(this.gapTimer);
  }

  private checkGaps(): void {
    this.gapTimer = undefined;
    const gaps = this.gaps;
    this.gaps = [];
    if (gaps.some(({ heard, first }) => heard.missing.has(first))) this.onGap();
  }
}
