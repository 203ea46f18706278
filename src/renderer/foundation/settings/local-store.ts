import { parsedJson } from '@common/parsed-json';
import type { SettingsRecord } from '@common/settings';
import { mainCopy } from './main-copies';

/**
 * Keys whose values have a known type, or any other key. A plain `keyof SettingsRecord` would lose the
 * known ones among all texts.
 */
type KnownKey = keyof { [Key in keyof SettingsRecord as string extends Key ? never : Key]: true };
type SettingKey = KnownKey | (string & {});

export type Settings<Key extends SettingKey> = { [Name in Key]?: SettingsRecord[Name] };

/** Settings shared by all windows: a write is visible to another window before the writer's next message. */
export const LocalStore = {
  /** Keys that were never stored are absent. */
  getData<Key extends SettingKey>(...keys: Key[]): Settings<Key> {
    const settings = mainCopy('storeGet');
    const stored = keys.filter((key) => Object.hasOwn(settings, key));
    // A copy, since callers may change it; the copy of a plain value would only take time.
    const copyOf = (value: unknown) => (typeof value === 'object' ? structuredClone(value) : value);
    return Object.fromEntries(stored.map((key) => [key, copyOf(settings[key])])) as Settings<Key>;
  },

  getSingleData<Key extends SettingKey>(key: Key): SettingsRecord[Key] | undefined {
    return LocalStore.getData(key)[key];
  },

  /** Parses a value that is stored as JSON text; undefined when it is missing or invalid. */
  getRecord<Stored extends object>(key: SettingKey): Stored | undefined {
    const record = parsedJson(String(LocalStore.getSingleData(key) ?? ''));
    return typeof record === 'object' && record !== null ? (record as Stored) : undefined;
  },

  has(key: SettingKey): boolean {
    return Object.hasOwn(mainCopy('storeGet'), key);
  },

  /** Undefined fields are left as they are. */
  setData(settings: Partial<SettingsRecord>): void {
    console.debug('setData', ...Object.keys(settings));
    // Round trip through JSON: the same values as after a restart.
    const values: Partial<SettingsRecord> = JSON.parse(JSON.stringify(settings));
    window.shell.send('storeSet', values);
    Object.assign(mainCopy('storeGet'), values);
  },

  clearData(...keys: SettingKey[]): void {
    window.shell.send('storeClear', keys);
    const settings = mainCopy('storeGet');
    for (const key of keys) delete settings[key];
  },
};
