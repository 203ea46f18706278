import type { Bounds, DisplayInfo, Size } from '@common/geometry';
import { Appearance } from './appearance';
import { Closing } from './closing';
import type { ShellWindow, TopLevel, WindowOptions } from '../contract';
import type { ToolWindow } from '../desktop-tool';
import type { DevToolsPipe, DevToolsSession } from '../browser/devtools';
import { Drag } from './drag';
import { Screencast } from './screencast';
import { Frame } from './frame';
import { inBackground } from '../in-background';
import { LostDisplay } from './lost-display';
import { nodeBase64 } from '../node-base64';
import type { OutsideFrame } from './outside-frame';
import { pack } from '../packing';
import { PageFit } from './page-fit';
import type { PageLink } from './page-link';
import { PageWatch } from './page-watch';
import { SizeRules } from './size-rules';
import { WindowEmitter } from './window-emitter';
import type { PageReport, PageView } from '../wire';

/** At 125, 150 and 175 %, too, a whole number of pixels: the browser enlarges windows between two pixels. */
const WHOLE_STEP = 4;

interface WindowParts {
  pipe: DevToolsPipe;
  session: DevToolsSession;
  link: PageLink;
  /** The system's own means, where it has any for this window. */
  tool: ToolWindow | undefined;
  outsideFrame: OutsideFrame;
  displays: { readonly list: readonly DisplayInfo[]; around(place: Bounds): DisplayInfo };
}

/** One client window (or hidden page) of the browser. */
export class BrowserWindow extends WindowEmitter implements ShellWindow {
  readonly session: DevToolsSession;
  readonly link: PageLink;
  readonly frame: Frame;
  readonly closing: Closing;
  readonly screencast: Screencast;
  parent: BrowserWindow | undefined;
  /** As the taskbar shows it. */
  title: string;
  /** The page's process has ended; only its window stands. */
  isGone = false;
  private readonly appearance: Appearance;
  private readonly rules: SizeRules;
  private steps: Promise<void> = Promise.resolve();
  private focused = false;
  private readonly drag: Drag;
  private readonly fit: PageFit;
  private readonly lostDisplay: LostDisplay;
  private isFixed: boolean;
  private readonly watch: PageWatch;
  /** The process of the unresponsive page was ended for a reload. */
  private isReplaced = false;

  constructor(
    readonly contentId: number,
    readonly options: Readonly<WindowOptions>,
    private readonly parts: WindowParts,
  ) {
    super();
    const { pipe, session, link, tool } = parts;
    this.title = options.title;
    this.session = session;
    this.link = link;
    this.closing = new Closing(pipe, session);
    this.frame = new Frame(pipe, session.targetId, (change) => {
      this.appearance.frameChanged(change);
      this.rules.frameChanged();
      if (change.before !== change.after) this.lostDisplay.stateChanged();
    });
    this.screencast = new Screencast(session, {
      isVisible: this.isVisible,
      look: () => void this.frame.look().catch(() => {}),
    });
    this.appearance = new Appearance(this.frame, tool, this);
    this.rules = new SizeRules(options, this.frame, tool, this.display);
    this.drag = new Drag(this.frame);
    this.fit = new PageFit(this.frame, session, tool, parts.displays.around);
    this.lostDisplay = new LostDisplay(
      this.frame,
      () => parts.displays.list,
      () => this.comeBack(),
    );
    this.isFixed = options.resizable === false;
    this.watch = new PageWatch(session, (event) => this.emit(event));
  }

  isDestroyed = () => this.closing.isOver;
  isVisible = () => !this.isDestroyed() && !this.options.hiddenPage && this.appearance.isVisible;
  isMinimized = () => this.appearance.isMinimized;
  isMaximized = () => this.appearance.is('maximized');
  isFullScreen = () => this.appearance.is('fullscreen');
  isAlwaysOnTop = () => this.appearance.onTop;
  isFocused = () => this.focused && this.isVisible();
  getBounds = (): Bounds => ({ ...this.frame.bounds });
  getContentBounds = (): Bounds => this.frame.contentBounds;

  show = () => this.appear(false);
  showInactive = () => this.appear(true);
  focus = () => this.appear(false);
  restore = () => this.appear(false);

  private appear(quiet: boolean): Promise<void> {
    this.appearance.hidden = false;
    return this.step(async () => {
      await this.appearance.show(quiet);
      if (!quiet) await this.session.send('Page.bringToFront');
    });
  }

  hide(): Promise<void> {
    if (this.appearance.hidden) return this.steps;
    this.appearance.hidden = true;
    return this.step(() => this.appearance.hide());
  }

  /** Initial state of a window whose page has not loaded yet. */
  startHidden(): void {
    const isShownSoon = !this.options.parent && !this.options.overlay;
    this.appearance.startHidden(isShownSoon);
  }

  minimize = () => this.step(() => this.appearance.minimize());
  maximize = () => this.step(() => this.appearance.take('maximized'));
  unmaximize = () => this.step(() => this.appearance.leave('maximized'));
  setFullScreen = (flag: boolean) =>
    this.step(() => (flag ? this.appearance.take('fullscreen') : this.appearance.leave('fullscreen')));
  setAlwaysOnTop = (flag: boolean, _level?: TopLevel) => this.step(() => this.appearance.setOnTop(flag));

  center(): Promise<void> {
    return this.place(() => {
      const { width, height } = this.rules.size;
      const area = this.display().workArea;
      // Windows larger than the screen start at its top left corner, so that the title bar stays reachable.
      const start = (room: number) => Math.max(0, Math.floor(room / 2 / WHOLE_STEP) * WHOLE_STEP);
      return { x: area.x + start(area.width - width), y: area.y + start(area.height - height) };
    });
  }

  private display = () => this.parts.displays.around(this.frame.bounds);

  displaysChanged(before: readonly DisplayInfo[]): Promise<void> {
    this.rules.frameChanged();
    return this.lostDisplay.displaysChanged(before);
  }

  private async comeBack(): Promise<void> {
    await this.place(() => ({ ...this.frame.bounds, ...this.fit.size }));
    this.emit('brought-back');
  }

  setBounds = (bounds: Partial<Bounds>) => this.place(() => bounds);
  setContentSize = ({ width, height }: Size) =>
    this.place(() => {
      const { border } = this.frame;
      return { width: width + border.width, height: height + border.height };
    });

  private place(wanted: () => Partial<Bounds>): Promise<void> {
    return this.step(async () => {
      const mayExceedScreen = !this.isFixed || this.options.enableLargerThanScreen === true;
      await this.rules.place(await this.fit.fit(wanted(), !mayExceedScreen));
    });
  }

  setMinimumSize = (size: Size) => this.step(() => this.rules.change({ least: size }));
  setResizable = (flag: boolean) =>
    this.step(() => {
      this.isFixed = !flag;
      return this.rules.change({ resizable: flag });
    });

  setParent(parent: ShellWindow | null): Promise<void> {
    this.parent = parent instanceof BrowserWindow ? parent : undefined;
    return this.step(async () => this.parts.tool?.setParent(this.parent?.parts.tool));
  }

  reload(): Promise<void> {
    if (!this.watch.isHanging) return this.step(() => this.closing.reload());
    // End the process of an unresponsive page: the new document would wait for it.
    this.isReplaced = true;
    this.session.tell('Page.crash');
    return this.steps;
  }

  get isHanging(): boolean {
    return this.watch.isHanging;
  }

  /**
   * Periodic check for an unresponsive page. Skipped for hidden pages, and while the page waits for main in a
   * blocking request.
   */
  lookAtPage(): void {
    if (this.options.hiddenPage || this.isGone || this.link.isWaiting) this.watch.reset();
    else this.watch.look();
  }

  openDeveloperTools = () =>
    this.step(() => this.parts.pipe.send('Target.openDevTools', { targetId: this.session.targetId }));

  setCloseGuard = (mayClose: (() => boolean) | null) => void (this.closing.guard = mayClose);
  close = () => this.closing.close();
  destroy = () => this.closing.destroy();

  send(channel: string, ...values: unknown[]): void {
    if (!this.isDestroyed()) this.link.send(0, channel, pack(values, nodeBase64));
  }

  async answerDialog(question: string): Promise<void> {
    const wasMinimized = this.isMinimized();
    const accept = this.closing.accepts(question);
    // The browser shades a page while it asks. The shade of a window that was minimised would stay for good, so
    // the guard's owner brings it up first.
    if (wasMinimized && !accept) await this.steps;
    this.session.tell('Page.handleJavaScriptDialog', { accept });
  }

  nextPicture = (largest: Size, evenUnchanged = false) => this.screencast.next(largest, evenUnchanged);

  runInFrame = async (script: string): Promise<unknown> => this.parts.outsideFrame.run(script);

  /** The system keeps the window with its parent. */
  get isHeldBySystem(): boolean {
    return this.parts.tool?.isManaged === true;
  }

  pageReported(report: PageReport): void {
    if (report.kind === 'begun') this.pageBegun();
    if (report.kind === 'loaded') this.pageLoaded();
    if (report.kind === 'painted') this.emit('ready');
    if (report.kind === 'view') this.pageSeen(report.view);
    if (report.kind === 'drag') this.drag.follow({ x: report.x, y: report.y });
    if (report.kind === 'title-double-click' && this.rules.mayFillScreen) {
      inBackground(this.isMaximized() ? this.unmaximize() : this.maximize());
    }
  }

  private pageBegun(): void {
    // A page that has gone can be loaded anew.
    this.isGone = false;
    this.watch.reset();
    this.closing.pageBegun();
  }

  private pageLoaded(): void {
    // Simulate a user gesture: without one the browser skips `beforeunload`.
    this.session.tell('Runtime.evaluate', { expression: '0', userGesture: true });
    // Clear the history, because mice have a back button.
    this.session.tell('Page.resetNavigationHistory');
  }

  pageGone(reason: string): void {
    this.isGone = true;
    this.link.close();
    this.watch.reset();
    if (this.isReplaced) {
      this.isReplaced = false;
      inBackground(this.reload());
      return;
    }
    this.emit('gone', reason);
  }

  private pageSeen(view: PageView): void {
    if (this.options.hiddenPage) return;
    this.title = view.title;
    this.frame.follow(view);
    if (view.focused === this.focused) return;
    this.focused = view.focused;
    this.emit(view.focused ? 'focus' : 'blur');
  }

  targetGone(): void {
    if (this.isDestroyed()) return;
    this.closing.end();
    this.focused = false;
    this.link.close();
    this.frame.close();
    this.rules.close();
    this.emit('closed');
  }

  /** Queues an operation behind the window's earlier ones; skipped once the window is destroyed. */
  private step(action: () => Promise<unknown> | undefined): Promise<void> {
    const done = this.steps.then(async () => {
      try {
        if (!this.isDestroyed()) await action();
      } catch (error) {
        if (!this.isDestroyed()) throw error;
      }
    });
    this.steps = done.catch(() => {});
    return done;
  }
}
