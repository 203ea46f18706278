import type { Texts } from './zh';

declare global {
  /** Set by files that the page's HTML names before its script: they hold the window's own language only. */
  var pageTexts: Texts | undefined;
}

export default globalThis.pageTexts ?? ({} as Texts);
