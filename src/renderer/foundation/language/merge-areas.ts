type Merged<Areas extends object[]> = Areas extends [infer First, ...infer Rest extends object[]]
  ? First & Merged<Rest>
  : unknown;

/** One table of all areas. Every page pays for this at its start, and spreading takes three times as long. */
export function mergeAreas<Areas extends object[]>(...areas: Areas): Merged<Areas> {
  return Object.assign({}, ...areas);
}
