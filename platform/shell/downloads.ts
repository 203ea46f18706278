import { existsSync, readFileSync } from 'node:fs';
import { mkdir, open, rename, rm } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, extname, join } from 'node:path';
import type { DevToolsPipe } from './browser/devtools';

type Done = (download: { state: string; fileName: string }) => void;

/**
 * Where the user's programs save what they download; Linux desktops name the folder in their own language.
 */
export function userDownloads(home = homedir()): string {
  const settings = join(process.env.XDG_CONFIG_HOME || join(home, '.config'), 'user-dirs.dirs');
  const text = existsSync(settings) ? readFileSync(settings, 'utf8') : '';
  const named = /^XDG_DOWNLOAD_DIR="(.+)"/m.exec(text)?.[1];
  return named?.replace('$HOME', home) ?? join(home, 'Downloads');
}

/** Saves what pages download under a name of its own, so that no file of the user is written over. */
export class Downloads {
  private readonly running = new Map<string, { name: string; done: Done }>();

  constructor(
    private readonly pipe: DevToolsPipe,
    private readonly folder: string,
  ) {}

  async start(): Promise<void> {
    await this.pipe.send('Browser.setDownloadBehavior', {
      // The browser's own way would replace a file of the same name.
      behavior: 'allowAndName',
      downloadPath: this.folder,
      eventsEnabled: true,
    });
  }

  begin({ guid, suggestedFilename }: { guid: string; suggestedFilename: string }, done: Done): void {
    this.running.set(guid, { name: basename(suggestedFilename) || 'download', done });
  }

  async progress({ guid, state }: { guid: string; state: string }): Promise<void> {
    const download = this.running.get(guid);
    if (!download || state === 'inProgress') return;
    this.running.delete(guid);
    const { name, done } = download;
    if (state !== 'completed') {
      await this.drop(guid);
      return done({ state: 'cancelled', fileName: name });
    }
    try {
      await this.keep(guid, name);
      // Under the name that the page knows, whatever it is called in the folder.
      done({ state: 'completed', fileName: name });
    } catch (error) {
      console.error(`${name} was loaded but could not be saved:`, error);
      await this.drop(guid);
      done({ state: 'interrupted', fileName: name });
    }
  }

  private drop = (file: string) => rm(join(this.folder, file), { force: true }).catch(() => {});

  private async keep(guid: string, name: string): Promise<void> {
    await mkdir(this.folder, { recursive: true });
    const ending = extname(name);
    for (let count = 0; ; count++) {
      const free = count === 0 ? name : `${basename(name, ending)} (${count})${ending}`;
      // Create the file exclusively to reserve its name, then move the download over it.
      const file = await open(join(this.folder, free), 'wx').catch((error: NodeJS.ErrnoException) => {
        if (error.code !== 'EEXIST') throw error;
      });
      if (!file) continue;
      await file.close();
      try {
        return await rename(join(this.folder, guid), join(this.folder, free));
      } catch (error) {
        await this.drop(free);
        throw error;
      }
    }
  }
}
