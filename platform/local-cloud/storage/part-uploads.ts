import { createReadStream } from 'node:fs';
import { rm } from 'node:fs/promises';
import { Readable } from 'node:stream';
import { newToken } from '../world/world';
import { openObjects, type Objects } from './objects';

/** Files that arrive in parts, as the SDKs of other clouds send large ones. Begun ones end with the server. */
export function openPartUploads(folder: string, objects: Objects) {
  const parts = openObjects(folder);
  const uploads = new Map<string, Set<number>>();
  /** Whoever misses the answer completes an upload again. */
  const completed = new Set<string>();
  const emptied = rm(folder, { recursive: true, force: true });
  // A failure is reported by the first part, which awaits `emptied`.
  emptied.catch(() => {});
  const nameOf = (id: string, number: number) => `${id}/${number}`;

  return {
    begin(): string {
      const id = newToken();
      uploads.set(id, new Set());
      return id;
    },
    /** False for an upload that nobody has begun. */
    async store(id: string, number: number, content: Readable): Promise<boolean> {
      await emptied;
      const numbers = uploads.get(id);
      if (numbers) await parts.store(nameOf(id, number), content);
      return Boolean(numbers?.add(number));
    },
    async complete(id: string, key: string): Promise<boolean> {
      const numbers = uploads.get(id);
      if (!numbers) return completed.has(id);
      const files = [...numbers]
        .sort((one, other) => one - other)
        .map((number) => parts.path(nameOf(id, number)));
      const content = async function* () {
        for (const file of files) yield* createReadStream(file);
      };
      await objects.store(key, Readable.from(content()));
      uploads.delete(id);
      completed.add(id);
      await Promise.all(files.map((file) => rm(file, { force: true })));
      return true;
    },
  };
}
