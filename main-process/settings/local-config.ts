import { readFileSync, renameSync, writeFileSync } from 'node:fs';
import type { LocalConfig } from '@common/channels';
import { ENVIRONMENTS } from '@common/environment';
import type { Print } from '../logs/logger';

/** `config.json` beside the program. It is read at each question, so that a change counts at once. */
export class LocalConfigFile {
  constructor(
    private readonly path: string,
    private readonly print: Print,
    /** Platform that this run was started against; the file never holds it. */
    private readonly platform?: string,
  ) {}

  read(keys: (keyof LocalConfig)[]): Partial<LocalConfig> {
    const content = { ...this.content(), platform: this.platform };
    const known = keys.filter((key) => (content[key] ?? '') !== '');
    return Object.fromEntries(known.map((key) => [key, content[key]]));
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
