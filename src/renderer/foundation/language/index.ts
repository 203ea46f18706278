import en from './en';
import { translate, type Language, type TextKey, type TextValues } from './translator';
import zh from './zh';

export { isSystemNotice } from './systemNotices';
export type { Language, TextKey, TextValues } from './translator';

const TABLES = { zh, en };

/** Chinese unless the user chose English; the same for as long as the window lives. */
function storedLanguage(): Language {
  const shell = typeof window === 'undefined' ? undefined : window.shell;
  return shell?.sendSync('storeGet', ['language']).language === 'en' ? 'en' : 'zh';
}

const locale = storedLanguage();

/** Text of a key in the window's language. */
export function t(key: TextKey, values?: TextValues): string {
  return translate(TABLES[locale], key, values);
}

export const translator = {
  locale,
  t,
  /** For words that arrive in data, such as a chat title: those that have a translation get it. */
  translateLabel: (label: string): string => translate(TABLES[locale], label),
};

/** Stores the language and starts the client anew; open windows never change theirs. */
export function applyLanguage(language: Language): void {
  window.shell.sendSync('storeSet', { language });
  window.shell.send('reboot');
}
