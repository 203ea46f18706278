import { existsSync } from 'node:fs';
import { readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { join, parse } from 'node:path';
import { drawBrokenPage, namesOf, STEPS_FILE, stepsOf } from './drawing';

const UNFINISHED = '.new';
const BROKEN_PAGE = drawBrokenPage({ width: 1280, height: 720 });

/**
 * Where the pictures of documents lie. They come into a folder of their own, so that half a document never passes for
 * a whole one; as long as there is no whole one, they are read there.
 */
export function openPageFolders(dataFolder: string) {
  const whole = (id: string) => join(dataFolder, 'pages', id);
  const unfinished = (id: string) => `${whole(id)}${UNFINISHED}`;
  const isWhole = (id: string) => existsSync(whole(id));

  async function finish(id: string): Promise<void> {
    await rm(whole(id), { recursive: true, force: true });
    await rename(unfinished(id), whole(id));
  }

  /** `name`: "3", or "3_1" after the first click. */
  function picture(id: string, name: string): string | undefined {
    const paths = [whole(id), unfinished(id)].flatMap((place) =>
      ['jpg', 'svg'].map((kind) => join(place, `${name}.${kind}`)),
    );
    return paths.find((path) => existsSync(path));
  }

  /** By page, how many pictures it has or will have. */
  async function steps(id: string): Promise<number[]> {
    const place = isWhole(id) ? whole(id) : unfinished(id);
    const stored = await readFile(join(place, STEPS_FILE), 'utf8').catch(() => undefined);
    if (stored) return JSON.parse(stored) as number[];
    // Documents of earlier versions have pictures alone.
    return stepsOf((await readdir(place).catch(() => [])).map((file) => parse(file).name));
  }

  return {
    unfinished,
    isWhole,
    finish,
    picture,
    steps,
    /** Boards still show documents that were deleted while they were drawn: their missing pages say that they are. */
    async closeDeleted(isKept: (id: string) => boolean): Promise<void> {
      const places = await readdir(join(dataFolder, 'pages')).catch(() => []);
      const ids = places.filter((place) => place.endsWith(UNFINISHED)).map((place) => parse(place).name);
      for (const id of ids.filter((id) => !isKept(id) && !isWhole(id))) {
        const missing = namesOf(await steps(id)).filter((name) => !picture(id, name));
        for (const name of missing) await writeFile(join(unfinished(id), `${name}.svg`), BROKEN_PAGE);
        await finish(id);
      }
    },
  };
}
