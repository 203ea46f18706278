import type { ShellAbilities } from '@common/shell-page';

/** Messages between the shell in the main process and its script in each page. */

/** First line of a page's message; the packed values follow on the second. */
export interface MessageHead {
  channel: string;
  /** Content id of the page that it is for; main without one. */
  to?: number;
  /** Counts the page's messages; in a blocking request the last one sent before it. */
  n?: number;
}

/** Place and state of a window as its page sees them. */
export interface PageView {
  title: string;
  x: number;
  y: number;
  outerWidth: number;
  outerHeight: number;
  innerWidth: number;
  innerHeight: number;
  visible: boolean;
  focused: boolean;
}

/** Messages that the shell's page script sends unasked. */
export type PageReport =
  /** The document has begun; its blocking requests will carry this token. */
  | { kind: 'begun'; token: string }
  /** The page's own scripts have run. */
  | { kind: 'loaded' }
  | { kind: 'painted' }
  | { kind: 'view'; view: PageView }
  /** The user drags the page's own title bar: the window belongs there. */
  | { kind: 'drag'; x: number; y: number }
  | { kind: 'title-double-click' }
  /** The page would go to another address; "" stands for one with a form's data. */
  | { kind: 'leave'; address: string }
  | { kind: 'shortcut'; accelerator: string }
  /** The user is back at a locked screen; every page says so. */
  | { kind: 'unlocked' };

/** Handed to the page script at its start. */
export interface PageSettings {
  can: ShellAbilities;
  origin: string;
  /** Opens local files on the page server, in this run only. */
  fileKey: string;
  /** For pages that name none themselves. */
  title: string;
  icon: string;
}

/** Handed to each page that begins, and again when it changes. */
export interface ServiceSettings {
  shortcuts: string[];
  /** Keep the display from sleeping. */
  awake: boolean;
  /** Channel → packed answer to the page's first request. */
  answers?: Record<string, string>;
}

/** Names of the bindings in a page. */
export const PAGE_TO_MAIN = '__shellSend';
export const MAIN_TO_PAGE = '__shellReceive';
export const SERVICES_TO_PAGE = '__shellServices';
