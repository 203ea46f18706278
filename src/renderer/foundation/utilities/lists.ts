/** The truthy values of those keys, in their order: ids → records. */
export function pickValues<Value>(record: Record<string, Value>, keys: string | readonly string[]): Value[] {
  return [keys]
    .flat()
    .map((key) => record[key as string])
    .filter((value): value is Value => Boolean(value));
}

/** `count` distinct items at random positions; all of them when there are not more. */
export function randomPick<Item>(count: number, list: readonly Item[]): Item[] {
  const rest = [...list];
  if (count >= rest.length) return rest;
  const picked: Item[] = [];
  while (picked.length < count) {
    picked.push(...rest.splice(Math.floor(Math.random() * rest.length), 1));
  }
  return picked;
}
