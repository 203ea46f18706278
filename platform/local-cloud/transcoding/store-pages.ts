import { mkdir, readdir, rename, writeFile } from 'node:fs/promises';
import { join, parse } from 'node:path';
import { STEPS_FILE, THUMBNAIL, type Outline, type Page } from './drawing';
import { readPages, type DocumentFile } from './read-pages';

export interface StoredDocument extends DocumentFile {
  /** Where its pictures go; those of an interrupted run are kept. */
  folder: string;
}

export interface Progress extends Outline {
  pagesDone: number;
}

const UNFINISHED_FILE = 'unfinished';

/**
 * Writes a document's pictures one by one: people look at the first ones while the others are drawn. Ends before the
 * last page when it is told to pause.
 */
export async function storePages(
  { folder, ...document }: StoredDocument,
  tell: (progress: Progress) => void,
): Promise<Progress> {
  await mkdir(folder, { recursive: true });
  const kept = new Set((await readdir(folder)).map((file) => parse(file).name));
  /** By page, how many pictures are missing. */
  let left: number[] | undefined;
  const countDone = () => left?.filter((missing) => missing <= 0).length ?? 0;

  async function begin({ steps }: Outline): Promise<number[]> {
    await write(STEPS_FILE, JSON.stringify(steps));
    const missing = [...steps];
    for (const name of kept) if (/^\d+(_\d+)?$/.test(name)) missing[parseInt(name) - 1]! -= 1;
    return missing;
  }

  /** Readers never see a partial file. */
  async function write(file: string, content: Page): Promise<void> {
    await writeFile(join(folder, UNFINISHED_FILE), content);
    await rename(join(folder, UNFINISHED_FILE), join(folder, file));
  }

  const outline = await readPages(document, async (name, draw, outline) => {
    left ??= await begin(outline);
    if (kept.has(name)) return;
    const { picture, thumbnail } = await draw();
    if (thumbnail) await write(`${name}${THUMBNAIL}.jpg`, thumbnail);
    await write(`${name}.${typeof picture === 'string' ? 'svg' : 'jpg'}`, picture);
    if ((left[parseInt(name) - 1]! -= 1) <= 0) tell({ ...outline, pagesDone: countDone() });
  });
  return { ...outline, pagesDone: countDone() };
}
