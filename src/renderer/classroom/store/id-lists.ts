/** The list with the ids that it doesn't have yet. Nothing changes nothing, an empty list empties it. */
export function mergeIds(list: string[], ids: string | readonly string[] | undefined): string[] {
  if (ids === undefined || ids === '') return list;
  const added = [ids].flat();
  return added.length === 0 ? [] : [...new Set([...list, ...added])];
}

export function withoutId(list: readonly string[], id: string): string[] {
  return list.filter((one) => one !== id);
}
