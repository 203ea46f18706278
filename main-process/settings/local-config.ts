import { readFileSync, renameSync, watch, writeFileSync } from 'node:fs';
import { basename, dirname } from 'node:path';
import type { LocalConfig } from '@common/channels';
import { ENVIRONMENTS } from '@common/environment';
import type { Print } from '../logs/logger';

/** `config.json` beside the program. It is read on every access, so that a change counts at once. */
export class LocalConfigFile {
  constructor(
    private readonly path: string,
    private readonly print: Print,
    /** Platform that this run was started against; the file never holds it. */
    public platform?: string,
  ) {}

  read(keys?: (keyof LocalConfig)[]): Partial<LocalConfig> {
    const content = { ...this.content(), platform: this.platform };
    const asked = keys ?? (Object.keys(content) as (keyof LocalConfig)[]);
    const known = asked.filter((key) => (content[key] ?? '') !== '');
    return Object.fromEntries(known.map((key) => [key, content[key]]));
  }

  /** Calls back when the file has changed, until the returned function is called. */
  watch(changed: () => void): () => void {
    const complain = (error: unknown) => this.print('warn', `config.json is not watched: ${error}`);
    try {
      // Watch the folder: editors replace the file, which ends a watch on the file itself.
      const watcher = watch(dirname(this.path), { persistent: false }, (_event, file) => {
        if (file === basename(this.path)) changed();
      });
      watcher.on('error', complain);
      return () => watcher.close();
    } catch (error) {
      complain(error);
      return () => {};
    }
  }

  /** Throws when the file is broken: writing it anew would lose what it held. */
  setEnvironment(environment: string): void {
    if (!Object.hasOwn(ENVIRONMENTS, environment))
      throw new Error(`There is no environment "${environment}"`);
    const content: unknown = JSON.parse(readFileSync(this.path, 'utf8'));
    const next = `${this.path}.next`;
    writeFileSync(next, JSON.stringify({ ...(content as object), environment }));
    renameSync(next, this.path);
  }

  private content(): Partial<LocalConfig> {
    try {
      return JSON.parse(readFileSync(this.path, 'utf8')) as Partial<LocalConfig>;
    } catch (error) {
      this.print('error', `config.json could not be read: ${error}`);
      return {};
    }
  }
}
