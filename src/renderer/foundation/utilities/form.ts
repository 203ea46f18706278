/** Pairs of a form: lists as `ids[0]`, records as `conf[key]`; undefined fields are left out. */
function* pairsOf(name: string, value: unknown): Generator<string> {
  if (value === undefined) return;
  if (typeof value !== 'object' || value === null) {
    yield `${encodeURIComponent(name)}=${encodeURIComponent(String(value ?? ''))}`;
    return;
  }
  for (const [key, field] of Object.entries(value)) yield* pairsOf(`${name}[${key}]`, field);
}

export function encodeForm(fields: object): string {
  return Object.entries(fields)
    .flatMap(([name, value]) => [...pairsOf(name, value)])
    .join('&');
}
