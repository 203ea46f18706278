import { existsSync } from 'node:fs';
import { readdir, readFile, rename, rm } from 'node:fs/promises';
import { join, parse } from 'node:path';
import { STEPS_FILE, stepsOf } from './drawing';

/**
 * Where the pictures of documents lie. They come into a folder of their own, so that half a document never passes for
 * a whole one; as long as there is no whole one, they are read there.
 */
export function openPageFolders(dataFolder: string) {
  const whole = (id: string) => join(dataFolder, 'pages', id);
  const unfinished = (id: string) => `${whole(id)}.new`;
  const isWhole = (id: string) => existsSync(whole(id));

  return {
    unfinished,
    isWhole,
    async finish(id: string): Promise<void> {
      await rm(whole(id), { recursive: true, force: true });
      await rename(unfinished(id), whole(id));
    },
    /** `name`: "3", or "3_1" after the first click. */
    picture(id: string, name: string): string | undefined {
      const paths = [whole(id), unfinished(id)].flatMap((place) =>
        ['jpg', 'svg'].map((kind) => join(place, `${name}.${kind}`)),
      );
      return paths.find((path) => existsSync(path));
    },
    /** By page, how many pictures it has or will have. */
    async steps(id: string): Promise<number[]> {
      const place = isWhole(id) ? whole(id) : unfinished(id);
      const stored = await readFile(join(place, STEPS_FILE), 'utf8').catch(() => undefined);
      if (stored) return JSON.parse(stored) as number[];
      // Documents of earlier versions have pictures alone.
      return stepsOf((await readdir(place).catch(() => [])).map((file) => parse(file).name));
    },
  };
}
