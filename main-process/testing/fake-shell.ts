/*
 * Stands in for the desktop shell without a browser. The client under test opens windows and calls
 * them through the shell contract; each call changes plain fields and emits the matching event
 * right away. A test drives the other side: it sends messages and requests as a page, emits events
 * on windows or on the shell, and reads what was recorded in the public lists and maps.
 */
import { EventEmitter } from 'node:events';
import type { Bounds, DisplayInfo, Size } from '@common/geometry';
import type {
  DesktopShell,
  MessageBoxOptions,
  ShellStartOptions,
  ShellWindow,
  ShellWindowEvents,
  WindowOptions,
} from '@platform/shell/contract';

const SCREEN = { x: 0, y: 0, width: 1920, height: 1080 };
/**
 * The screen without a strip of 40 pixels at its bottom, so that code mixing up the two areas
 * shows different numbers.
 */
const WORK_AREA = { ...SCREEN, height: 1040 };

/** A window in memory: follows operations at once, remembers what its page was sent. */
export class FakeWindow extends EventEmitter<ShellWindowEvents> implements ShellWindow {
  /**
   * One entry for each send: the channel first, then its values.
   */
  readonly sent: unknown[][] = [];
  parent: ShellWindow | null;
  resizable: boolean;
  leastSize: Size | undefined;
  /**
   * One field holds the state, so a window can't be minimized and maximized at once. Visibility is
   * kept apart from it: a minimized window is still shown once it is restored.
   */
  private state: 'normal' | 'minimized' | 'maximized' | 'fullscreen' = 'normal';
  private visible = false;
  private destroyed = false;
  private onTop = false;
  private bounds: Bounds;
  private mayClose: (() => boolean) | null = null;

  constructor(
    readonly contentId: number,
    readonly options: WindowOptions,
  ) {
    super();
    const { x = 0, y = 0, width = 800, height = 600, parent = null, resizable = true } = options;
    this.bounds = { x, y, width, height };
    this.parent = parent;
    this.resizable = resizable;
  }

  isDestroyed = () => this.destroyed;
  isVisible = () => this.visible && this.state !== 'minimized';
  isMinimized = () => this.state === 'minimized';
  isMaximized = () => this.state === 'maximized';
  isFullScreen = () => this.state === 'fullscreen';
  isAlwaysOnTop = () => this.onTop;
  /**
   * Shown windows count as focused, so several can be at the same time, and focus() only emits its
   * event.
   */
  isFocused = () => this.visible;
  getBounds = () => this.bounds;
  /**
   * Maximizing leaves the stored bounds alone: getBounds still gives the former place, and only
   * the content bounds become the work area.
   */
  getContentBounds = () => (this.state === 'maximized' ? WORK_AREA : this.bounds);

  /**
   * Nothing is awaited, so the state is set and the listeners have run before the caller gets its
   * promise. The state comes first because listeners may ask for it.
   */
  private async setState(state: typeof this.state, event: keyof ShellWindowEvents): Promise<void> {
    this.state = state;
    // The cast only satisfies the typed emit, which wants a single name without arguments; the
    // event sent is still the one given.
    this.emit(event as 'restore');
  }

  async show(): Promise<void> {
    this.visible = true;
    this.emit('show');
  }
  showInactive = () => this.show();
  async hide(): Promise<void> {
    this.visible = false;
    this.emit('hide');
  }
  focus = async () => void this.emit('focus');
  center = async () => undefined;
  minimize = () => this.setState('minimized', 'minimize');
  restore = () => this.setState('normal', 'restore');
  maximize = () => this.setState('maximized', 'maximize');
  unmaximize = () => this.setState('normal', 'unmaximize');
  setFullScreen = (flag: boolean) =>
    this.setState(flag ? 'fullscreen' : 'normal', flag ? 'enter-full-screen' : 'leave-full-screen');
  setAlwaysOnTop = async (flag: boolean) => void (this.onTop = flag);
  async setBounds(bounds: Partial<Bounds>): Promise<void> {
    // Parts that are not given keep their value: setContentSize passes only width and height, so
    // the position stays.
    this.bounds = { ...this.bounds, ...bounds };
    this.emit('resize');
  }
  setContentSize = (size: Size) => this.setBounds(size);
  setMinimumSize = async (size: Size) => void (this.leastSize = size);
  setResizable = async (flag: boolean) => void (this.resizable = flag);
  setParent = async (parent: ShellWindow | null) => void (this.parent = parent);
  reload = async () => undefined;
  openDeveloperTools = async () => undefined;
  setCloseGuard = (mayClose: (() => boolean) | null) => void (this.mayClose = mayClose);

  async close(): Promise<void> {
    // Without a guard the window closes; a guard that returns false keeps it open. destroy() does
    // not ask the guard.
    if (this.mayClose?.() ?? true) await this.destroy();
  }
  async destroy(): Promise<void> {
    // A second call does nothing, so listeners hear of the closing once. The flag is set before
    // the event, and they already find the window destroyed.
    if (this.destroyed) return;
    this.destroyed = true;
    this.visible = false;
    this.emit('closed');
  }
  runInFrame = async () => undefined;
  nextPicture = () => undefined;
  send(channel: string, ...values: unknown[]): void {
    this.sent.push([channel, ...values]);
  }
}

export class FakeShell implements DesktopShell {
  /**
   * Closed windows stay in the list, so tests can still read what they were sent.
   */
  readonly opened: FakeWindow[] = [];
  readonly shortcuts = new Map<string, () => void>();
  readonly addresses: string[] = [];
  /** Buttons that the next message boxes are answered with; the first one after them. */
  readonly answers: number[] = [];
  /** Texts of the message boxes so far. */
  readonly messages: string[] = [];
  /** Events of the whole shell: `events.emit('ended', 'SIGSEGV')`. */
  readonly events = new EventEmitter();

  constructor(readonly options: ShellStartOptions) {}

  async openWindow(options: WindowOptions): Promise<FakeWindow> {
    // Ids count from 1 and are not reused, because the list never shrinks.
    const window = new FakeWindow(this.opened.length + 1, options);
    this.opened.push(window);
    return window;
  }

  /** The newest window of a page. */
  window(page: string): FakeWindow {
    // Searches from the end, since a page may have been opened before. The result can be a window
    // that is already destroyed.
    const window = this.opened.findLast(({ options }) => options.page === `${page}.html`);
    if (!window) throw new Error(`${page} was never opened`);
    return window;
  }

  /** A message of a page; settles when what it started has run. */
  async message(page: string, channel: string, ...values: unknown[]): Promise<void> {
    this.options.handlers.onMessage(this.window(page), channel, values);
    // Promise callbacks that are ready run before setImmediate does. Work that waits for a timer
    // or a file may still be going on afterwards.
    await new Promise(setImmediate);
  }

  request(page: string, channel: string, ...values: unknown[]): unknown {
    return this.options.handlers.onRequest(this.window(page), channel, values);
  }

  windowById = (contentId: number) => this.opened.find((window) => window.contentId === contentId);
  primaryDisplay = (): DisplayInfo => ({
    id: '1',
    bounds: SCREEN,
    workArea: WORK_AREA,
    scaleFactor: 1,
    isPrimary: true,
  });
  readonly canHide = true;
  displays = () => [this.primaryDisplay()];
  captureSources = () => [];
  takeScreenPictures = async () => this.displays().map(() => ({ width: 1920, height: 1080, parts: [] }));
  pageCpu = () => 0;
  async messageBox({ message }: MessageBoxOptions): Promise<number> {
    this.messages.push(message);
    // Answers are used up in order: with [1] the first box gets 1 and later ones get 0.
    return this.answers.shift() ?? 0;
  }
  setFrameCookie = async () => undefined;
  openExternal = async (address: string) => void this.addresses.push(address);
  startPowerSaveBlocker = () => 1;
  stopPowerSaveBlocker = (_id: number): void => undefined;
  /**
   * Registered actions are kept but no key triggers them; a test calls them from the map. The same
   * keys again replace the earlier action.
   */
  registerShortcut = (keys: string, action: () => void) => void this.shortcuts.set(keys, action);
  unregisterShortcuts = () => this.shortcuts.clear();
  on = (name: string, listener: (crash?: string) => void) => void this.events.on(name, listener);
  devToolsAddress = () => undefined;
  /**
   * Ends without a crash name, which runClient takes as a normal quit; a name given with the event
   * marks a crash.
   */
  quit = async () => void this.events.emit('ended');
}
