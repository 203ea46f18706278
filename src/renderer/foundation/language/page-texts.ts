import type { Texts } from './zh';

declare global {
  /** Set by the deferred scripts in the page's HTML, in the window's language only. */
  var pageTexts: Texts | undefined;
}

export default globalThis.pageTexts ?? ({} as Texts);
