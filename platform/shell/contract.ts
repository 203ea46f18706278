import type { Bounds, DisplayInfo, Size } from '@common/geometry';
import type { CaptureSource, ScreenPicture } from '@common/channels';

/**
 * The desktop shell as the main process uses it. Another shell can take the place of the one
 * in this folder by filling these interfaces.
 *
 * State questions answer at once from what the shell last saw; operations start at once, run in order
 * for each window and settle when the window has followed.
 */

export interface WindowOptions {
  title: string;
  /** Path below the pages' origin: "entrance.html". */
  page: string;
  width?: number;
  height?: number;
  x?: number;
  y?: number;
  minWidth?: number;
  minHeight?: number;
  maxWidth?: number;
  /** Sizes mean the page's area, not the frame. */
  useContentSize?: boolean;
  resizable?: boolean;
  minimizable?: boolean;
  maximizable?: boolean;
  fullscreenable?: boolean;
  focusable?: boolean;
  frame?: boolean;
  transparent?: boolean;
  hasShadow?: boolean;
  alwaysOnTop?: boolean;
  enableLargerThanScreen?: boolean;
  /** "#rrggbb" or "#aarrggbb": seen until the page has painted. */
  backgroundColor?: string;
  /** Static file shown as the window's icon. */
  icon?: string;
  /** false: stays hidden until `show`. */
  show?: boolean;
  parent?: ShellWindow;
  /** A page that never gets a window; it lives until destroyed and keeps nothing alive. */
  hiddenPage?: boolean;
  /** Covers a display: no taskbar entry, on all workspaces, above everything. */
  overlay?: boolean;
  /** User agent of the outside frame that the page holds. */
  frameUserAgent?: string;
  /** Runs before the scripts of each document in that frame. */
  frameScript?: string;
}

export type TopLevel = 'normal' | 'screen' | 'screen-saver';

export interface ShellWindowEvents {
  /** The page's own script has run and its first picture stands. */
  ready: [];
  focus: [];
  blur: [];
  show: [];
  hide: [];
  minimize: [];
  restore: [];
  maximize: [];
  unmaximize: [];
  'enter-full-screen': [];
  'leave-full-screen': [];
  resize: [];
  move: [];
  /** Its display has been unplugged: it stands on another one now. */
  'brought-back': [];
  /** The page's process has crashed or was killed; the window still exists. */
  gone: [reason: string];
  /** The page has not answered for some seconds; told again while that lasts. `reload` ends its process. */
  unresponsive: [];
  responsive: [];
  download: [{ state: string; fileName: string }];
  /** The outside frame that the page holds has loaded this address. */
  'frame-loaded': [address: string];
  /** The window was closed, by the user, the program or the system. */
  closed: [];
}

export interface ShellWindow {
  /** Whole number, never used twice in a run. */
  readonly contentId: number;
  readonly options: Readonly<WindowOptions>;

  isDestroyed(): boolean;
  isVisible(): boolean;
  isMinimized(): boolean;
  isMaximized(): boolean;
  isFullScreen(): boolean;
  isAlwaysOnTop(): boolean;
  isFocused(): boolean;
  getBounds(): Bounds;
  getContentBounds(): Bounds;

  /** A new window waits for its page's first picture. */
  show(): Promise<void>;
  showInactive(): Promise<void>;
  hide(): Promise<void>;
  focus(): Promise<void>;
  center(): Promise<void>;
  minimize(): Promise<void>;
  restore(): Promise<void>;
  maximize(): Promise<void>;
  unmaximize(): Promise<void>;
  setFullScreen(flag: boolean): Promise<void>;
  setAlwaysOnTop(flag: boolean, level?: TopLevel): Promise<void>;
  setBounds(bounds: Partial<Bounds>): Promise<void>;
  setContentSize(size: Size): Promise<void>;
  setMinimumSize(size: Size): Promise<void>;
  setResizable(flag: boolean): Promise<void>;
  setParent(parent: ShellWindow | null): Promise<void>;
  reload(): Promise<void>;
  openDeveloperTools(): Promise<void>;

  /** Close guard, called at every close by the user, the system or `close`; false cancels it. */
  setCloseGuard(mayClose: (() => boolean) | null): void;
  /** Can be refused by the guard. */
  close(): Promise<void>;
  /** Cannot be refused. */
  destroy(): Promise<void>;

  send(channel: string, ...values: unknown[]): void;
  /**
   * A capture of the page as JPEG, for recordings; undefined when it has not changed since the last call, unless
   * `evenUnchanged`.
   */
  nextPicture(largest: Size, evenUnchanged?: boolean): Uint8Array<ArrayBuffer> | undefined;
  /** Value of a script in the outside frame that the page holds; undefined without such a frame. */
  runInFrame(script: string): Promise<unknown>;
  on<Name extends keyof ShellWindowEvents>(
    name: Name,
    listener: (...values: ShellWindowEvents[Name]) => void,
  ): void;
  off<Name extends keyof ShellWindowEvents>(
    name: Name,
    listener: (...values: ShellWindowEvents[Name]) => void,
  ): void;
}

export interface MessageBoxOptions {
  title: string;
  message: string;
  buttons: string[];
  owner?: ShellWindow;
  /** Closes the box without a pressed button. */
  signal?: AbortSignal;
}

/** Permissions of pages; the shell asks, the main process decides. */
export interface ShellPolicy {
  mayMessage(from: ShellWindow, to: ShellWindow): boolean;
  /** Folders whose files pages may show. */
  readableFolders(): string[];
  /** Content-Security-Policy of the client's pages. */
  contentPolicy(): string;
  /** Hosts whose requests carry that host's own origin as `Referer`. */
  refererHosts?(): string[];
}

export interface ShellHandlers {
  onMessage(sender: ShellWindow, channel: string, values: unknown[]): void;
  /** Never ask a page anything before this has settled: the asking page waits. */
  onRequest(sender: ShellWindow, channel: string, values: unknown[]): unknown;
}

export interface ShellStartOptions {
  /** Browser profile and sockets live here. */
  dataFolder: string;
  /** Built pages. */
  pagesFolder: string;
  chromium: string;
  /** The built page script (bundle of page/script.ts), run in each page before its own scripts. */
  pageScript: string;
  headless: boolean;
  /** Of the browser's own dialogs: "zh-CN". */
  language?: string;
  disableGpu: boolean;
  /** Opens the browser's DevTools port on loopback; for tests only. */
  debugPort?: number;
  /** Where pages' downloads go; the user's own folder when absent. */
  downloadsFolder?: string;
  /** More browser switches, for tests. */
  switches?: string[];
  handlers: ShellHandlers;
  policy: ShellPolicy;
  /** Requests without values that every page begins with: it gets their answers unasked, and needn't wait. */
  firstRequests?: readonly string[];
}

export interface DesktopShell {
  openWindow(options: WindowOptions): Promise<ShellWindow>;
  windowById(contentId: number): ShellWindow | undefined;
  /** Known once a window is open. */
  displays(): DisplayInfo[];
  /** Whether the system can hide windows; where it can't, they are minimised. */
  readonly canHide: boolean;
  primaryDisplay(): DisplayInfo;
  /**
   * `otherWindows` names the entry for the windows of other programs. The client's own ones only when they are
   * a choice: each list takes their pictures.
   */
  captureSources(otherWindows: string, withOwnWindows: boolean): CaptureSource[];
  /**
   * Captures of all displays, in the order of `displays()`; those of the previous call are deleted. Rejects
   * without the system's permission.
   */
  takeScreenPictures(): Promise<ScreenPicture[]>;
  /** Percent of one processor that the window's page uses. */
  pageCpu(window: ShellWindow): number;
  /** Index of the pressed button; -1 when the box was closed without one. */
  messageBox(options: MessageBoxOptions): Promise<number>;
  /** For outside frames only, whatever page holds them. */
  setFrameCookie(address: string, name: string, value: string): Promise<void>;
  openExternal(address: string): Promise<void>;
  startPowerSaveBlocker(kind: string): number;
  stopPowerSaveBlocker(id: number): void;
  /** Keys that work while a client window has the focus ("CommandOrControl+Shift+A"). */
  registerShortcut(accelerator: string, action: () => void): void;
  unregisterShortcuts(): void;
  /** `resume`: the machine woke, or its screen was unlocked. */
  on(name: 'displays-changed' | 'resume', listener: () => void): void;
  /** The browser has ended, by itself or by `quit`; with a reason when it has crashed. Its windows are still known. */
  on(name: 'ended', listener: (crash?: string) => void): void;
  devToolsAddress(): string | undefined;
  quit(): Promise<void>;
}
