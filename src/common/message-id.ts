/** The part of an IM message's id that is the same at every client. */
export function realIdOf(id: string): string {
  const parts = id.split('-');
  return (parts.length === 3 ? parts[2] : parts.at(-2)) ?? id;
}
