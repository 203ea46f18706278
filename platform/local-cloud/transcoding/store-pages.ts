import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Outline } from './drawing';
import { readPages, type DocumentFile } from './read-pages';

export interface StoredDocument extends DocumentFile {
  /** Where its pictures go. */
  folder: string;
}

export interface Progress {
  pagesDone: number;
  pageCount: number;
}

/** Writes a document's pictures one by one: a book's don't fit into the memory together. */
export async function storePages(
  { folder, ...document }: StoredDocument,
  tell: (progress: Progress) => void,
): Promise<Outline> {
  await mkdir(folder, { recursive: true });
  let pagesDone = 0;
  return readPages(document, async ({ name, picture }, pageCount) => {
    const kind = typeof picture === 'string' ? 'svg' : 'jpg';
    await writeFile(join(folder, `${name}.${kind}`), picture);
    if (!name.includes('_')) tell({ pagesDone: ++pagesDone, pageCount });
  });
}
