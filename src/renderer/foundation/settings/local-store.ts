import type { SettingsRecord } from '@common/settings';
import { maskSecrets } from '@common/masking';

/**
 * Keys whose values have a known type, or any other key. A plain `keyof SettingsRecord` would lose the
 * known ones among all texts.
 */
type KnownKey = keyof { [Key in keyof SettingsRecord as string extends Key ? never : Key]: true };
export type SettingKey = KnownKey | (string & {});

export type Settings<Key extends SettingKey> = { [Name in Key]?: SettingsRecord[Name] };

/** The settings that all windows share. Every call sees what any window wrote last. */
export const LocalStore = {
  /** Keys that were never stored are absent. */
  getData<Key extends SettingKey>(...keys: Key[]): Settings<Key> {
    return window.shell.sendSync('storeGet', keys) ?? {};
  },

  getSingleData<Key extends SettingKey>(key: Key): SettingsRecord[Key] | undefined {
    return LocalStore.getData(key)[key];
  },

  /** Of keys that hold a record as JSON text. Nothing when it was never stored or is broken. */
  getRecord<Stored extends object>(key: SettingKey): Stored | undefined {
    try {
      const record: unknown = JSON.parse(String(LocalStore.getSingleData(key) ?? 'null'));
      return typeof record === 'object' && record !== null ? (record as Stored) : undefined;
    } catch {
      return undefined;
    }
  },

  has(key: SettingKey): boolean {
    return Boolean(window.shell.sendSync('storeHas', key));
  },

  /** Undefined fields are left as they are. */
  setData(settings: Partial<SettingsRecord>): void {
    console.debug('setData', maskSecrets(settings));
    window.shell.sendSync('storeSet', settings);
  },

  clearData(...keys: SettingKey[]): void {
    window.shell.sendSync('storeClear', keys);
  },
};
