import { createHash, randomBytes } from 'node:crypto';
import { existsSync, readdirSync } from 'node:fs';
import { mkdir, open, rename, rm } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import { join } from 'node:path';
import { checkDiskRoom } from './disk-room';

export const LARGEST_OBJECT_BYTES = 2048 * 1024 * 1024;
const LONGEST_KEY = 1024;
/** Large files come slowly, and others beside them. */
const CHECKED_BYTES = 64 * 1024 * 1024;
/** Ending of a file that is still arriving. */
const UNFINISHED = '.part';

export class ObjectTooLarge extends Error {}

export type Content = AsyncIterable<Buffer>;

/** What arrives, piece by piece. A refused request stays open: its client still has to read the answer. */
export const contentOf = (request: IncomingMessage): Content => request.iterator({ destroyOnReturn: false });

/** The key inside an address below `prefix`, or undefined for one that no object can have. */
export function keyOf(pathname: string, prefix: string): string | undefined {
  let key: string;
  try {
    key = decodeURIComponent(pathname.slice(prefix.length));
  } catch {
    return undefined;
  }
  const parts = key.split('/');
  const isBroken = parts.some((part) => !part || part === '.' || part === '..');
  const hasControls = [...key].some((character) => character < ' ' || character === '\\');
  return parts.length < 2 || isBroken || hasControls || key.length > LONGEST_KEY ? undefined : key;
}

/** Files by key. The file name is the key's digest, which rules out path traversal. */
export function openObjects(folder: string) {
  const path = (key: string) => join(folder, createHash('sha256').update(key).digest('hex'));

  async function write(name: string, content: Content): Promise<void> {
    const file = await open(name, 'w');
    try {
      let size = 0;
      let checked = 0;
      for await (const chunk of content) {
        size += chunk.length;
        if (size > LARGEST_OBJECT_BYTES) throw new ObjectTooLarge();
        if (size - checked > CHECKED_BYTES) {
          await checkDiskRoom(folder);
          checked = size;
        }
        await file.writeFile(chunk);
      }
    } finally {
      await file.close();
    }
  }

  return {
    path,
    /** A crash of the server has cut them off. Call it before any other arrives. */
    dropUnfinished(): void {
      const names = existsSync(folder) ? readdirSync(folder) : [];
      for (const name of names.filter((one) => one.endsWith(UNFINISHED)))
        rm(join(folder, name), { force: true }).catch(() => {});
    },
    async store(key: string, content: Content): Promise<void> {
      await mkdir(folder, { recursive: true });
      await checkDiskRoom(folder);
      const unfinished = join(folder, `${randomBytes(8).toString('hex')}${UNFINISHED}`);
      try {
        await write(unfinished, content);
        await rename(unfinished, path(key));
      } catch (error) {
        await rm(unfinished, { force: true });
        throw error;
      }
    },
  };
}

export type Objects = ReturnType<typeof openObjects>;
