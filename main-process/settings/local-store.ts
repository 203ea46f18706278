import { EventEmitter } from 'node:events';
import { networkInterfaces, release, type } from 'node:os';
import { join } from 'node:path';
import { checkSettings, type KnownSettings, type SettingsRecord } from '@common/settings';
import type { Print } from '../logs/logger';
import { openKeyStore, type KeyStore } from './key-store';
import { SettingsFile } from './settings-file';

/** A virus scanner, say, holds the file for a moment; a full disk refuses for longer. */
const TELL_AFTER_MS = 2000;
const NO_MAC = '00:00:00:00:00:00';

export function deviceNumber(interfaces = networkInterfaces()): string {
  const addresses = Object.values(interfaces).flatMap((list) => list ?? []);
  return addresses.find(({ family, mac }) => family === 'IPv4' && mac !== NO_MAC)?.mac ?? 'mac is null';
}

/**
 * The settings store of all windows. Kept in memory for synchronous reads and writes; the file is written
 * afterwards.
 */
export class LocalStore extends EventEmitter<{ changed: [] }> {
  /** Settles once the user should know that nothing gets to the disk. */
  readonly unwritable: Promise<void>;
  private readonly values: Map<string, unknown>;
  private readonly file: SettingsFile;
  private keyStore: KeyStore | undefined;
  private lastLogged = '';
  /** False while the login token stands in the file, for want of a key store. */
  private tokenIsKept = false;
  private keeping = Promise.resolve();
  /** The user has logged in or out since the key store was last told. */
  private isTokenNew = false;
  private readonly end = new AbortController();

  constructor(
    private readonly dataFolder: string,
    private readonly print: Print,
  ) {
    super();
    let tellUser!: () => void;
    this.unwritable = new Promise((resolve) => (tellUser = resolve));
    this.file = new SettingsFile(
      join(dataFolder, 'settings.json'),
      () => this.fileContent(),
      (error, failingForMs) => {
        if (failingForMs === 0) print('error', `The settings could not be written: ${error}`);
        if (failingForMs >= TELL_AFTER_MS) tellUser();
      },
    );
    const { content, setAside } = this.file.read();
    if (setAside) print('error', `The settings file was broken; it is kept as ${setAside}`);
    this.values = new Map(Object.entries(this.checked(content).sound));
    // A logout that the key store has not heard of yet.
    if (this.values.get('token') === '') this.isTokenNew = this.values.delete('token');
  }

  /** Validates types: one wrong value in the file could make every start fail. */
  private checked(given: Record<string, unknown>): ReturnType<typeof checkSettings> {
    const result = checkSettings(given);
    const { unsound } = result;
    if (unsound.length > 0)
      this.print('error', `Settings of a wrong type were dropped: ${unsound.join(' ')}`);
    return result;
  }

  /**
   * Takes the login token from the system's key store, where one answers. A locked one may do so minutes later:
   * then a login or logout of the meantime counts.
   */
  async openKeyStore(open = openKeyStore): Promise<void> {
    const opened = await open(this.dataFolder, this.end.signal);
    if (this.end.signal.aborted) return;
    if (!opened) {
      this.print('warn', 'No key store answers: the login token is kept in settings.json, not encrypted');
      return;
    }
    this.keyStore = opened.keyStore;
    if (this.isTokenNew || this.values.has('token')) this.keepToken();
    else if (opened.secret) {
      this.values.set('token', opened.secret);
      this.tokenIsKept = true;
      this.emit('changed');
    }
  }

  init(clientVersion: string): void {
    this.setData({ sv: `${type()}-${release()}`, sw: clientVersion, dn: deviceNumber() });
  }

  getData<Key extends keyof KnownSettings>(...keys: Key[]): Partial<Pick<KnownSettings, Key>>;
  getData(...keys: string[]): Partial<SettingsRecord>;
  getData(...keys: string[]): Record<string, unknown> {
    const stored = keys.filter((key) => this.values.has(key));
    return Object.fromEntries(stored.map((key) => [key, this.values.get(key)]));
  }

  getSingleData<Key extends keyof KnownSettings>(key: Key): KnownSettings[Key] | undefined;
  getSingleData(key?: string): unknown;
  getSingleData(key?: string): unknown {
    return key ? this.values.get(key) : '';
  }

  getAll(): Partial<SettingsRecord> {
    return Object.fromEntries(this.values);
  }

  has(key: string): boolean {
    return this.values.has(key);
  }

  /** False when a value was of a wrong type and its key keeps the old one. */
  setData(record: Partial<SettingsRecord>): boolean {
    // Through JSON, so that what is read now equals what is read after a restart.
    const { sound, unsound } = this.checked(JSON.parse(JSON.stringify(record)));
    const fields = Object.entries(sound);
    for (const [key, value] of fields) this.values.set(key, value);
    this.log(fields.map(([key]) => key).join(' '));
    if (fields.some(([key]) => key === 'token')) this.keepToken();
    this.file.touch();
    this.emit('changed');
    return unsound.length === 0;
  }

  /** A draft changes with each letter: the same names again say nothing new. */
  private log(names: string): void {
    if (names !== this.lastLogged) this.print('silly', `setData ${names}`);
    this.lastLogged = names;
  }

  clearData(...keys: string[]): void {
    for (const key of keys) this.values.delete(key);
    if (keys.includes('token')) this.keepToken();
    this.file.touch();
    this.emit('changed');
  }

  /** Settles when everything is on disk. */
  async flush(): Promise<void> {
    await this.keeping;
    await this.file.flush();
  }

  /** Flushes and stops writing: from now on the next run owns the file. */
  async close(): Promise<void> {
    this.end.abort();
    await this.flush();
    this.file.close();
  }

  private fileContent(): Record<string, unknown> {
    const content = Object.fromEntries(this.values);
    if (this.tokenIsKept) delete content.token;
    else if (this.isTokenNew) content.token ??= '';
    return content;
  }

  private keepToken(): void {
    const { keyStore } = this;
    this.isTokenNew = true;
    if (!keyStore) return;
    this.tokenIsKept = true;
    this.keeping = this.keeping.then(async () => {
      const token = this.values.get('token');
      try {
        await (typeof token === 'string' && token ? keyStore.write(token) : keyStore.remove());
      } catch (error) {
        this.print('warn', `The key store did not take the login: ${error}`);
        this.tokenIsKept = false;
        this.keyStore = undefined;
      }
      this.file.touch();
    });
  }
}
