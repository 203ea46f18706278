import type { SyncRecord } from '../wire';

const GAP_MS = 500;
/** A sender's numbers may begin anywhere; a wild one must not make us count for ever. */
const WIDEST_GAP = 100_000;

interface Heard {
  highest: number;
  /** Numbers below it that have not come. */
  missing: Set<number>;
}

/** Knows which records have been taken, from wherever they come, and notices when some are missing. */
export class Inbox {
  private readonly heard = new Map<string, Heard>();
  private gaps: { heard: Heard; first: number }[] = [];
  private gapTimer?: ReturnType<typeof setTimeout>;

  constructor(
    /** Own records come back through the history. */
    private readonly ownInstance: string,
    private readonly onGap: () => void,
  ) {}

  /** Each record counts once. Histories leave out what is void, so gaps in them mean nothing. */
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
