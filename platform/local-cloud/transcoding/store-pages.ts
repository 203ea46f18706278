import { mkdir, readdir, rename, writeFile } from 'node:fs/promises';
import { join, parse } from 'node:path';
import { checkDiskRoom } from '../storage/disk-room';
import { drawBrokenPage, STEPS_FILE, THUMBNAIL, type DrawnPage, type Outline, type Page } from './drawing';
import { UnreadableDocument } from './problems';
import { readPages, type DocumentFile } from './read-pages';

export interface StoredDocument extends DocumentFile {
  /** Where its pictures go; those of an interrupted run are kept. */
  folder: string;
  /** Names of pictures that stopped earlier readers. */
  hopeless?: string[];
}

export interface Progress extends Outline {
  pagesDone: number;
}

const UNFINISHED_FILE = 'unfinished';
/** Say to later runs that some pages could not be drawn. */
const BROKEN_FILE = 'broken';
const COMPLEX_FILE = 'complex';

const isPicture = (name: string) => /^\d+(_\d+)?$/.test(name);

/**
 * Writes a document's pictures one by one: people look at the first ones while the others are drawn. Ends before the
 * last page when it is told to pause. A page that can't be drawn says so in its place. `begin` hears which picture
 * comes next.
 */
export async function storePages(
  { folder, hopeless = [], ...document }: StoredDocument,
  tell: (progress: Progress) => void,
  begin = (_name: string) => {},
): Promise<Progress> {
  await mkdir(folder, { recursive: true });
  const kept = new Set((await readdir(folder)).map((file) => parse(file).name));
  /** By page, how many pictures are missing. */
  let left: number[] | undefined;
  let isReadable = [...kept].some((name) => isPicture(name) && !hopeless.includes(name));
  const countDone = () => left?.filter((missing) => missing <= 0).length ?? 0;

  async function count({ steps }: Outline): Promise<number[]> {
    await write(STEPS_FILE, JSON.stringify(steps));
    const missing = [...steps];
    for (const name of kept) if (isPicture(name)) missing[parseInt(name) - 1]! -= 1;
    return missing;
  }

  /** Readers never see a partial file. */
  async function write(file: string, content: Page): Promise<void> {
    await checkDiskRoom(folder);
    await writeFile(join(folder, UNFINISHED_FILE), content);
    await rename(join(folder, UNFINISHED_FILE), join(folder, file));
  }

  async function drawOrSay(name: string, draw: () => Promise<DrawnPage>, outline: Outline) {
    begin(name);
    try {
      if (hopeless.includes(name)) throw new Error('It stopped its reader');
      const page = await draw();
      isReadable = true;
      return page;
    } catch {
      const reason = hopeless.includes(name) ? COMPLEX_FILE : BROKEN_FILE;
      if (!kept.has(reason)) await write(reason, '');
      kept.add(reason);
      return { picture: drawBrokenPage(outline) };
    }
  }

  const outline = await readPages(document, async (name, draw, outline) => {
    left ??= await count(outline);
    if (kept.has(name)) return;
    const { picture, thumbnail }: DrawnPage = await drawOrSay(name, draw, outline);
    if (thumbnail) await write(`${name}${THUMBNAIL}.jpg`, thumbnail);
    await write(`${name}.${typeof picture === 'string' ? 'svg' : 'jpg'}`, picture);
    if ((left[parseInt(name) - 1]! -= 1) <= 0 && isReadable) tell({ ...outline, pagesDone: countDone() });
  });
  const isComplex = kept.has(COMPLEX_FILE);
  if (!isReadable && countDone() === outline.steps.length)
    throw new UnreadableDocument(isComplex ? 'tooComplex' : 'damaged');
  const missing = kept.has(BROKEN_FILE) ? 'brokenPages' : isComplex ? 'complexPages' : undefined;
  return { ...outline, problem: outline.problem ?? missing, pagesDone: countDone() };
}
