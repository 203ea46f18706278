/** Random choices that a seed repeats. */
export class Chance {
  private state: number;

  constructor(seed: number) {
    this.state = seed;
  }

  /** From 0 up to 1, as `Math.random`. */
  next = (): number => {
    // `| 0` wraps the sum to 32 bits, so the state stays an exact integer however long the
    // sequence gets.
    this.state = (this.state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(this.state ^ (this.state >>> 15), 1 | this.state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    // `>>> 0` makes the number unsigned; the largest, 2 ** 32 - 1, still gives less than 1.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };

  isHit(probability: number): boolean {
    return this.next() < probability;
  }

  between(least: number, most: number): number {
    // Both ends can come up, each half as often as a number between: from 0 to 2, 0 needs a draw
    // below 0.25.
    return Math.round(least + this.next() * (most - least));
  }

  oneOf<Item>(items: readonly Item[]): Item {
    return items[Math.floor(this.next() * items.length)]!;
  }
}

/** Seeds and part of failing requests; by hand, CLASS_SEEDS=1-200 or 4,7 and CLASS_FAULTS=0.1. */
export function trialsOf(name: 'CLASS' | 'LIVE', usualFaults = '0.1'): { seeds: number[]; faults: number } {
  const { [`${name}_SEEDS`]: seeds = '1-2', [`${name}_FAULTS`]: faults = usualFaults } = process.env;
  const given = seeds.split(',').flatMap((part) => {
    // A part without a dash is its own end: "1-3,7" gives 1, 2, 3 and 7.
    const [first, last = first] = part.split('-').map(Number) as [number, number];
    return Array.from({ length: last - first + 1 }, (_, index) => first + index);
  });
  return { seeds: given, faults: Number(faults) };
}
