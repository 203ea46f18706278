import type { SyncRecord } from '../wire';

const GAP_MS = 500;
/** Limits the work for a sender whose sequence numbers jump. */
const MOST_GAPS = 1000;

interface Heard {
  highest: number;
  /** Lower numbers not received yet: the first and the last of each gap, the oldest gap first. */
  gaps: [first: number, last: number][];
}

/** Detects duplicate and missing records by their sequence numbers. */
export class Inbox {
  private readonly heard = new Map<string, Heard>();
  private newGaps: { heard: Heard; first: number }[] = [];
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
    const heard = this.heard.get(instance) ?? { highest: 0, gaps: [] };
    this.heard.set(instance, heard);
    const isWhole = 'whole' in value.actions[0];
    if (number <= heard.highest) return fill(heard, number) || isWhole;

    const first = heard.highest + 1;
    heard.highest = number;
    if (first === number) return true;
    heard.gaps.push([first, number - 1]);
    if (heard.gaps.length > MOST_GAPS) heard.gaps.shift();
    if (!fromHistory) {
      this.newGaps.push({ heard, first });
      this.gapTimer ??= setTimeout(() => this.checkGaps(), GAP_MS);
    }
    return true;
  }

  /** These records count as missing again: what they told has been dropped. */
  forget(instance: string, numbers: readonly number[]): void {
    for (const number of numbers) this.heard.get(instance)?.gaps.push([number, number]);
  }

  close(): void {
    clearTimeout(this.gapTimer);
  }

  private checkGaps(): void {
    this.gapTimer = undefined;
    const gaps = this.newGaps;
    this.newGaps = [];
    if (gaps.some(({ heard, first }) => gapAt(heard, first) >= 0)) this.onGap();
  }
}

const gapAt = ({ gaps }: Heard, number: number): number =>
  gaps.findLastIndex(([first, last]) => first <= number && number <= last);

/** Takes a number out of its gap; false when it was received before. */
function fill(heard: Heard, number: number): boolean {
  const index = gapAt(heard, number);
  if (index < 0) return false;
  const [first, last] = heard.gaps[index]!;
  const rest = [
    [first, number - 1],
    [number + 1, last],
  ] satisfies [number, number][];
  heard.gaps.splice(index, 1, ...rest.filter(([start, end]) => start <= end));
  return true;
}
