/** Position of the first item whose `key` is exactly `value`; -1 when there is none. */
export function findIndexByKey<Item, Key extends keyof Item>(
  list: readonly Item[],
  key: Key,
  value: Item[Key],
): number {
  return list.findIndex((item) => item[key] === value);
}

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

/** Keys or values of all leaves of a nested table, depth first; without a mode its own pairs. */
export function collectObjectEntries(table: object): [key: string, value: unknown][];
export function collectObjectEntries(table: object, mode: 'key'): string[];
export function collectObjectEntries(table: object, mode: 'value'): unknown[];
export function collectObjectEntries(table: object, mode?: 'key' | 'value'): unknown[] {
  const pairs = Object.entries(table);
  if (!mode) return pairs;
  return pairs.flatMap(([key, value]) =>
    typeof value === 'object' && value !== null
      ? collectObjectEntries(value, mode as 'value')
      : [mode === 'key' ? key : value],
  );
}

/** The first value that any of the promises gives; when all fail, the last reason. */
export async function firstFulfilled<Value>(promises: readonly Promise<Value>[]): Promise<Value> {
  let lastReason: unknown = new Error('Nothing to wait for');
  const remembered = promises.map((promise) =>
    promise.catch((reason: unknown) => {
      lastReason = reason;
      throw reason;
    }),
  );
  try {
    return await Promise.any(remembered);
  } catch {
    throw lastReason;
  }
}
