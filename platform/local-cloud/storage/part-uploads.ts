import { createReadStream } from 'node:fs';
import { rm } from 'node:fs/promises';
import { HOUR } from '../world/clock';
import { newToken } from '../world/world';
import { openObjects, type Content, type Objects } from './objects';

/** Nobody goes on with an upload after such a pause: its parts are deleted. */
const LONGEST_PAUSE_MS = HOUR;
/** Of one person: with the next one that is begun, the one that has paused longest ends. */
const MOST_UPLOADS = 100;

interface Upload {
  owner: string;
  parts: Set<number>;
  clock?: ReturnType<typeof setTimeout>;
}

/** Files that arrive in parts, as the SDKs of other clouds send large ones. Begun ones end with the server. */
export function openPartUploads(folder: string, objects: Objects) {
  const parts = openObjects(folder);
  const uploads = new Map<string, Upload>();
  /** Owners, also of completed uploads: a client that misses the answer completes an upload again. */
  const completed = new Map<string, string>();
  const emptied = rm(folder, { recursive: true, force: true });
  // A failure is reported by the first part, which awaits `emptied`.
  emptied.catch(() => {});
  objects.dropUnfinished();

  const filesOf = (id: string, numbers: Iterable<number>) =>
    [...numbers].sort((one, other) => one - other).map((number) => parts.path(`${id}/${number}`));

  async function end(id: string): Promise<void> {
    const upload = uploads.get(id);
    uploads.delete(id);
    clearTimeout(upload?.clock);
    await Promise.all(filesOf(id, upload?.parts ?? []).map((file) => rm(file, { force: true })));
  }

  /** Undefined for an upload that nobody has begun. */
  function find(id: string): Upload | undefined {
    const upload = uploads.get(id);
    if (!upload) return undefined;
    clearTimeout(upload.clock);
    upload.clock = setTimeout(() => void end(id).catch(() => {}), LONGEST_PAUSE_MS).unref();
    // Those that have paused longest stand first.
    uploads.delete(id);
    uploads.set(id, upload);
    return upload;
  }

  return {
    begin(owner: string): string {
      const own = [...uploads].filter(([, upload]) => upload.owner === owner);
      if (own.length >= MOST_UPLOADS) void end(own[0]![0]).catch(() => {});
      const id = newToken();
      uploads.set(id, { owner, parts: new Set() });
      find(id);
      return id;
    },
    ownerOf: (id: string | null) => uploads.get(id ?? '')?.owner ?? completed.get(id ?? ''),
    /** False for an upload that nobody has begun. */
    async store(id: string, number: number, content: Content): Promise<boolean> {
      await emptied;
      const upload = find(id);
      if (upload) await parts.store(`${id}/${number}`, content);
      return Boolean(upload?.parts.add(number));
    },
    async complete(id: string, key: string): Promise<boolean> {
      const upload = find(id);
      if (!upload) return completed.has(id);
      const content = async function* () {
        for (const file of filesOf(id, upload.parts)) yield* createReadStream(file);
      };
      await objects.store(key, content());
      completed.set(id, upload.owner);
      await end(id);
      return true;
    },
  };
}
