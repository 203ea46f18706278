import { appendFile, mkdir, rename, stat } from 'node:fs/promises';
import { dirname } from 'node:path';

const LARGEST_FILE = 20 * 1024 * 1024;
/** Anybody can send reports, and faster than the disk takes them. */
const MOST_WAITING_CHARACTERS = 20 * 1024 * 1024;
const SECRET_FIELDS = new Set(['token', 'password', 'confirem_password', 'phone_code', 'permission_token']);

/** Lines that the clients report; one file beside the data, and one older one. Of a flood most are dropped. */
export function openReportFile(path: string, log: (text: string) => void) {
  let writing = Promise.resolve();
  let waiting = 0;
  async function write(line: string): Promise<void> {
    await mkdir(dirname(path), { recursive: true });
    const { size } = await stat(path).catch(() => ({ size: 0 }));
    if (size > LARGEST_FILE) await rename(path, `${path}.old`);
    await appendFile(path, line, { mode: 0o600 });
  }
  return (record: object) => {
    if (waiting > MOST_WAITING_CHARACTERS) return;
    const line = `${JSON.stringify(record, (key, value) => (SECRET_FIELDS.has(key) ? '***' : value))}\n`;
    waiting += line.length;
    writing = writing
      .then(() => write(line))
      .catch((error) => log(`A report could not be kept: ${error}`))
      .then(() => void (waiting -= line.length));
  };
}
