import { createHash, randomBytes } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { mkdir, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { Transform, type Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';

export const LARGEST_OBJECT_BYTES = 2048 * 1024 * 1024;
const LONGEST_KEY = 1024;

export class ObjectTooLarge extends Error {}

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

  return {
    path,
    async store(key: string, content: Readable): Promise<void> {
      await mkdir(folder, { recursive: true });
      const unfinished = join(folder, `${randomBytes(8).toString('hex')}.part`);
      let size = 0;
      const guard = new Transform({
        transform(chunk: Buffer, _encoding, done) {
          size += chunk.length;
          done(size > LARGEST_OBJECT_BYTES ? new ObjectTooLarge() : null, chunk);
        },
      });
      try {
        await pipeline(content, guard, createWriteStream(unfinished));
        await rename(unfinished, path(key));
      } catch (error) {
        await rm(unfinished, { force: true });
        throw error;
      }
    },
  };
}

export type Objects = ReturnType<typeof openObjects>;
