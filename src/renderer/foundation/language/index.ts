import { BridgeBase } from '../bridge/bridge-base';
import { LocalStore } from '../settings/local-store';
import texts from './page-texts';
import { fill, translate, type Language, type TextKey, type TextValues } from './translator';

export type { Language, TextKey } from './translator';

/** Constant for a window's lifetime: main opens the HTML of the stored language. */
const locale: Language =
  typeof document !== 'undefined' && document.documentElement.lang === 'en' ? 'en' : 'zh';

/** Translates a key. `t('c_playbackSpeed', { x: 2 })` fills `{x}`; placeholders without a value stay. */
export function t(key: TextKey, values?: TextValues): string {
  return translate(texts, key, values);
}

/**
 * Texts that one area has beside the shared tables:
 * `const boardText = ownTexts({ undo: { zh: '撤销', en: 'Undo' } }); boardText('undo')`.
 */
export const ownTexts =
  <Key extends string>(table: Record<Key, Record<Language, string>>) =>
  (key: Key, values?: TextValues): string =>
    fill(table[key][locale], values);

/** A name with which a sentence begins: `${named('Li')}${t('c_XxMuted')}`. */
export const named = (name: string): string => `“${name}”${locale === 'zh' ? '' : ' '}`;

/** Names in a row, as they are written in a sentence. */
export const listed = (names: Iterable<string>): string => [...names].join(locale === 'zh' ? '、' : ', ');

export const translator = {
  locale,
  t,
  /** For texts in server data, such as a chat title; unknown ones are returned unchanged. */
  translateLabel: (label: string): string => translate(texts, label),
};

declare global {
  var i18n: typeof translator;
}
/** For scripts that aren't modules. */
globalThis.i18n = translator;

/** Stores the language and restarts the client; open windows keep theirs. */
export function applyLanguage(language: Language): void {
  LocalStore.setData({ language });
  new BridgeBase().send('reboot');
}

// Server requests and the preview window read it from the settings. Tests of single modules have no shell.
if (typeof window !== 'undefined' && window.shell && !LocalStore.has('language')) {
  LocalStore.setData({ language: locale });
}
