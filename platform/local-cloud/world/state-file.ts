import { mkdir, open, readFile, rename } from 'node:fs/promises';
import { join } from 'node:path';
import { MODEL_VERSION, type WorldData } from './model';

const SAVE_AFTER_MS = 500;
/** Stands in the file for the server's own address, whose port may be another one next time. */
const ORIGIN_MARK = 'http://platform.invalid';

export interface StateFile {
  /** What an earlier run left, if it can be used. */
  stored: WorldData | undefined;
  /** Writes soon, and only when the text differs from the last one. */
  save(read: () => WorldData): void;
  close(): Promise<void>;
}

async function readStored(
  path: string,
  origin: string,
  log: (text: string) => void,
): Promise<WorldData | undefined> {
  let text: string;
  try {
    text = await readFile(path, 'utf8');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined;
    throw error;
  }
  try {
    const stored = JSON.parse(text.replaceAll(ORIGIN_MARK, origin)) as WorldData;
    if (stored.version === MODEL_VERSION) return stored;
  } catch {
    // kept aside below
  }
  const aside = `${path}.${Date.now()}.old`;
  await rename(path, aside);
  log(`The stored data cannot be used and was kept as ${aside}; starting with demo data`);
  return undefined;
}

export async function openStateFile(
  folder: string,
  origin: string,
  log: (text: string) => void,
): Promise<StateFile> {
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const path = join(folder, 'state.json');
  let written = '';
  let timer: NodeJS.Timeout | undefined;
  let pending: (() => WorldData) | undefined;
  let writing = Promise.resolve();

  // A whole new file takes the old one's place, so a crash leaves one of the two.
  async function write(text: string): Promise<void> {
    const file = await open(`${path}.new`, 'w', 0o600);
    try {
      await file.writeFile(text);
      await file.sync();
    } finally {
      await file.close();
    }
    await rename(`${path}.new`, path);
  }

  function flush(): Promise<void> {
    clearTimeout(timer);
    timer = undefined;
    const text = pending ? JSON.stringify(pending()).replaceAll(origin, ORIGIN_MARK) : written;
    pending = undefined;
    if (text !== written) {
      written = text;
      writing = writing
        .then(() => write(text))
        .catch((error) => {
          written = '';
          log(`The data could not be stored: ${error}`);
        });
    }
    return writing;
  }

  return {
    stored: await readStored(path, origin, log),
    save(read) {
      pending = read;
      timer ??= setTimeout(() => void flush(), SAVE_AFTER_MS);
    },
    close: flush,
  };
}
