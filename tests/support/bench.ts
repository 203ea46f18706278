/** One measured figure; `npm run bench` prints those of all files in tests/bench. */
export interface BenchRow {
  what: string;
  figure: number;
  unit: string;
  /** "under 10 ms" */
  aim?: string;
}

/** Default export of each file in tests/bench. */
export type Bench = () => Promise<BenchRow[]>;

export function median(values: number[]): number {
  const sorted = [...values].sort((a, b) => a - b);
  return sorted[Math.floor(sorted.length / 2)] ?? Number.NaN;
}
