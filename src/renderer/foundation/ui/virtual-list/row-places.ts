export type RowKey = string | number;

/** Room for rows to come, so that a chat's next message copies nothing. */
const SPARE_ROWS = 500;

/** Offsets of rows of different heights. */
export class RowPlaces {
  /** The top of each row, and behind the last one the height of all; spare places follow. */
  private readonly tops: Float64Array;

  constructor(
    readonly keys: readonly RowKey[],
    private readonly heights: Map<RowKey, number>,
    private readonly usualHeight: number,
    /** Of the first `known` rows, and no longer used by itself. */
    before?: RowPlaces,
    known = 0,
  ) {
    if (before && before.tops.length > keys.length) this.tops = before.tops;
    else {
      this.tops = new Float64Array(keys.length + 1 + SPARE_ROWS);
      if (before) this.tops.set(before.tops);
    }
    let top = this.topOf(known);
    const isMeasured = heights.size > 0;
    for (let index = known; index < keys.length; index += 1) {
      top += isMeasured ? this.heightOf(index) : usualHeight;
      this.tops[index + 1] = top;
    }
  }

  /** With the rows that have come at the end. */
  withMore(more: readonly RowKey[]): RowPlaces {
    const known = this.keys.length;
    const keys = this.keys as RowKey[];
    keys.push(...more);
    return new RowPlaces(keys, this.heights, this.usualHeight, this, known);
  }

  /** Of all rows. */
  get height(): number {
    return this.topOf(this.keys.length);
  }

  /** One index more than there are rows gives the end of the last one. */
  topOf(index: number): number {
    return this.tops[index] ?? 0;
  }

  /** The row that covers a height; the nearest one outside of the list, 0 in an empty one. */
  indexAt(height: number): number {
    let first = 0;
    let last = Math.max(0, this.keys.length - 1);
    while (first < last) {
      const middle = Math.ceil((first + last) / 2);
      if (this.topOf(middle) <= height) first = middle;
      else last = middle - 1;
    }
    return first;
  }

  /** Moves all rows behind this one. False when its height was known. */
  learnHeight(index: number, height: number): boolean {
    const difference = height - this.heightOf(index);
    this.heights.set(this.keys[index]!, height);
    if (difference === 0) return false;
    for (let next = index + 1; next <= this.keys.length; next += 1) this.tops[next]! += difference;
    return true;
  }

  private heightOf(index: number): number {
    return this.heights.get(this.keys[index]!) ?? this.usualHeight;
  }
}
