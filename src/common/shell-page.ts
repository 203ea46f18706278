/** The desktop shell's functions for a page, as the global object `shell`. Bridges are built on it alone. */

/** Anything that survives the copy between windows: plain records, lists, texts, numbers, bytes. */
export type Transferable = unknown;

export interface ShellMessageEvent {
  /** Content id of the sending window, set by the shell; 0 for the main process. */
  readonly senderId: number;
}

export type ShellListener = (event: ShellMessageEvent, ...values: never[]) => void;

/** Abilities that depend on the machine; pages leave out controls that would do nothing. */
export interface ShellAbilities {
  frameless: boolean;
  hide: boolean;
  onTop: boolean;
  globalKeys: boolean;
  sourceList: boolean;
}

export interface ShellPageApi {
  readonly can: ShellAbilities;
  /** Page → main, no answer. */
  send(channel: string, ...values: Transferable[]): void;
  /** Page → main; the page waits. Everything sent before counts as done first. */
  sendSync(channel: string, ...values: Transferable[]): Transferable;
  /** The same, but the page goes on meanwhile. */
  ask(channel: string, ...values: Transferable[]): Promise<Transferable>;
  /** Page → page by content id. An unknown id reaches nobody. */
  sendTo(contentId: number, channel: string, ...values: Transferable[]): void;
  on(channel: string, listener: ShellListener): void;
  once(channel: string, listener: ShellListener): void;
  off(channel: string, listener: ShellListener): void;
  /** Address under which a page can show a local file (path, "file:///…" address or chosen File). */
  fileUrl(source: string | File): string;
}

declare global {
  interface Window {
    shell: ShellPageApi;
  }
}
