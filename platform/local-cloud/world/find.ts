/** Looks up an id that came from outside: names like "constructor" find nothing. */
export const find = <Row>(records: Record<string, Row>, id: string | undefined): Row | undefined =>
  id !== undefined && Object.hasOwn(records, id) ? records[id] : undefined;
