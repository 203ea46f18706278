import { mkdirSync, readFileSync, renameSync } from 'node:fs';
import { open, rename } from 'node:fs/promises';
import { dirname } from 'node:path';
import { steadyNow } from '@common/steady-time';
import { wait } from '@common/wait';

/** Debounce time of writes; changes are on disk within 50 ms. */
const WRITE_DELAY_MS = 20;
/** Retry interval after a failed write, such as on a full disk; the values stay in memory. */
const RETRY_MS = 1000;

type Content = Record<string, unknown>;

/**
 * A record in one JSON file with mode 0600. Writes go to a temporary file that is then renamed: readers never
 * see a partial file.
 */
export class SettingsFile {
  private changed = false;
  private closed = false;
  private writing: Promise<void> | undefined;
  private retry: NodeJS.Timeout | undefined;
  /** When the first write has failed since the last one that worked. */
  private failingSince: number | undefined;

  constructor(
    private readonly path: string,
    private readonly content: () => Content,
    private readonly reportError: (error: unknown, failingForMs: number) => void,
  ) {}

  /** A broken file is set aside under another name and counts as empty. */
  read(): { content: Content; setAside?: string } {
    mkdirSync(dirname(this.path), { recursive: true, mode: 0o700 });
    let text: string;
    try {
      text = readFileSync(this.path, 'utf8');
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'ENOENT') return { content: {} };
      throw error;
    }
    try {
      const content: unknown = JSON.parse(text);
      if (typeof content === 'object' && content !== null && !Array.isArray(content)) {
        return { content: content as Content };
      }
    } catch {
      // Set aside like any other text that is no record.
    }
    const setAside = `${this.path}.broken-${Date.now()}`;
    renameSync(this.path, setAside);
    return { content: {}, setAside };
  }

  /** Later changes stay in memory. */
  close(): void {
    this.closed = true;
  }

  touch(): void {
    if (this.closed) return;
    this.changed = true;
    this.writing ??= this.writeWhileChanged();
  }

  /** Settles when everything is on disk, or cannot be written. */
  async flush(): Promise<void> {
    await this.writing;
    if (this.changed) await this.writeWhileChanged();
    clearTimeout(this.retry);
  }

  private async writeWhileChanged(): Promise<void> {
    try {
      while (this.changed) {
        await wait(WRITE_DELAY_MS);
        this.changed = false;
        await this.write();
      }
      clearTimeout(this.retry);
      this.failingSince = undefined;
    } catch (error) {
      this.changed = true;
      const now = steadyNow();
      this.failingSince ??= now;
      this.reportError(error, now - this.failingSince);
      clearTimeout(this.retry);
      this.retry = setTimeout(() => this.touch(), RETRY_MS);
    } finally {
      this.writing = undefined;
    }
  }

  private async write(): Promise<void> {
    const next = `${this.path}.next`;
    const file = await open(next, 'w', 0o600);
    try {
      await file.writeFile(JSON.stringify(this.content()));
      await file.sync();
    } finally {
      await file.close();
    }
    await rename(next, this.path);
  }
}
