/** Rows of a page that counts from 1. */
export function pageOf<Row>(rows: Row[], page: number, size: number): Row[] {
  const start = (Math.max(1, Math.floor(page)) - 1) * Math.max(1, Math.floor(size));
  return rows.slice(start, start + Math.max(1, Math.floor(size)));
}

/** Names of files from a Mac write "é" as two characters, keyboards as one. */
const plain = (text: string) => text.normalize().toLowerCase();

export const contains = (text: string, part: string) => plain(text).includes(plain(part.trim()));
