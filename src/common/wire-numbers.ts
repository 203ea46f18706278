type NumberKeys<Entry> = {
  [Key in keyof Entry]-?: NonNullable<Entry[Key]> extends number ? Key : never;
}[keyof Entry];

/**
 * Servers send numbers as numbers or as texts: the named fields of a record that has just arrived are numbers from
 * then on. Anything but a record stays what it is.
 */
export const numbersOf =
  <Entry extends object>(...keys: NumberKeys<Entry>[]) =>
  (record: Entry): Entry => {
    if (typeof record !== 'object' || record === null || Array.isArray(record)) return record;
    const known = keys.filter((key) => record[key] !== undefined);
    return { ...record, ...Object.fromEntries(known.map((key) => [key, Number(record[key])])) };
  };

/** Servers leave an empty list out, or send null for it. */
export const listOf = <Entry>(list: Entry[] | null | undefined): Entry[] => (Array.isArray(list) ? list : []);

/** `numbersOf` for a list of records. Whatever else stands in it is passed over: it would stop all others. */
export const eachOf =
  <Entry>(read: (record: Entry) => Entry) =>
  (list: Entry[] | null | undefined): Entry[] =>
    listOf(list)
      .filter((entry) => typeof entry === 'object' && entry !== null)
      .map(read);
