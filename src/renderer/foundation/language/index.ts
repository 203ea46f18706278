import { BridgeBase } from '../bridge/bridge-base';
import { LocalStore } from '../settings/local-store';
import texts from './page-texts';
import { fill, translate, type Language, type TextKey, type TextValues } from './translator';

export { isSystemNotice } from './system-notices';
export type { Language, TextKey, TextValues } from './translator';

/** The window's language for as long as it lives: main opens the page's HTML of the stored one. */
const locale: Language =
  typeof document !== 'undefined' && document.documentElement.lang === 'en' ? 'en' : 'zh';

/** Text of a key. `t('c_playbackSpeed', { x: 2 })` fills `{x}`; without a value it stays as it is. */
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

export const translator = {
  locale,
  t,
  /** For words that arrive in data, such as a chat title: those that have a translation get it. */
  translateLabel: (label: string): string => translate(texts, label),
};

declare global {
  var i18n: typeof translator;
}
/** For scripts that aren't modules. */
globalThis.i18n = translator;

/** Stores the language and starts the client anew; open windows never change theirs. */
export function applyLanguage(language: Language): void {
  LocalStore.setData({ language });
  new BridgeBase().send('reboot');
}

// Requests to the server and the preview window read it from the settings. Tests of single modules have no shell.
if (typeof window !== 'undefined' && window.shell && !LocalStore.has('language')) {
  LocalStore.setData({ language: locale });
}
