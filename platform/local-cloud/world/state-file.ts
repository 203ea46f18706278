import { mkdir, open, readFile, rename } from 'node:fs/promises';
import { join } from 'node:path';
import { MODEL_VERSION, type WorldData } from './model';

/** Placeholder in the file for the server's address, since the port may change. */
const ORIGIN_MARK = 'http://platform.invalid';

interface StateFile {
  /** Data of the last run, if readable. */
  stored: WorldData | undefined;
  /** Unchanged data is not written again. False: what has changed since the last time could not be stored. */
  save(read: () => WorldData): Promise<boolean>;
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
  /** The last data that could not be written. */
  let unwritten = '';
  let writing = Promise.resolve(true);
  let next: Promise<boolean> | undefined;

  // Write to a temporary file, then rename: a crash never leaves a partial file.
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

  async function writeChanges(data: WorldData): Promise<boolean> {
    const text = JSON.stringify(data);
    if (text === written) return true;
    try {
      await write(text.replaceAll(origin, ORIGIN_MARK));
      written = text;
      return true;
    } catch (error) {
      log(`The data could not be stored: ${error}`);
      // A request without a change of its own has lost nothing.
      const isOld = text === unwritten;
      unwritten = text;
      return isOld;
    }
  }

  return {
    stored: await readStored(path, origin, log),
    // Calls during a write are combined into one following write.
    save: (read) =>
      (next ??= writing.then(() => {
        next = undefined;
        return (writing = writeChanges(read()));
      })),
  };
}
