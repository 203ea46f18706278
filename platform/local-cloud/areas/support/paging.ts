/** Rows of a page that counts from 1. */
export function pageOf<Row>(rows: Row[], page: number, size: number): Row[] {
  const start = (Math.max(1, Math.floor(page)) - 1) * Math.max(1, Math.floor(size));
  return rows.slice(start, start + Math.max(1, Math.floor(size)));
}

export const contains = (text: string, part: string) =>
  text.toLowerCase().includes(part.trim().toLowerCase());
