/*
 * Represents one browser page as a window of the client. Operations that change it are queued and
 * sent through the frame or the session one after another, while the page's own reports and the
 * frame's changes come back and become events. Closing is a request followed by a wait: it
 * completes once the target is reported gone, which marks the window destroyed and emits 'closed'.
 * Hiding is done by minimising, so a separate flag decides whether a state change is told as hide
 * and show or as minimise and restore.
 */
import { EventEmitter } from 'node:events';
import type { Bounds, Size } from '@common/geometry';
import type { ShellWindow, ShellWindowEvents, TopLevel, WindowOptions } from './contract';
import type { DevToolsPipe, DevToolsSession } from './devtools';
import { Frame, type FrameChange } from './frame';
import type { PageLink } from './page-link';
import { pack } from './packing';
import { nodeBase64 } from './node-base64';
import type { PageView } from './wire';

/** A page may run its own last steps this long before it is ended anyway. */
const CLOSE_LIMIT_MS = 3000;

/** One client window (or hidden page) of the browser. */
export class BrowserWindow implements ShellWindow {
  private readonly emitter = new EventEmitter();
  private readonly frame: Frame;
  /**
   * Tail of the queue of operations; failures are stripped from it, so it never rejects.
   */
  private steps: Promise<void> = Promise.resolve();
  /**
   * Tells a hidden window from one the user minimised, as both have the frame state 'minimized'.
   */
  private hidden = false;
  private focused = false;
  private destroyed = false;
  /**
   * Only a result of exactly false forbids leaving; null means that nobody objects.
   */
  private guard: (() => boolean) | null = null;
  /** Closing or loading anew has been decided; the page's question is answered with yes. */
  private leaving = false;
  /**
   * Resolves through targetGone(), the place that emits 'closed' here; close() and destroy() both
   * wait for it.
   */
  private readonly ended: Promise<void>;

  constructor(
    readonly contentId: number,
    readonly options: Readonly<WindowOptions>,
    private readonly pipe: DevToolsPipe,
    readonly session: DevToolsSession,
    readonly link: PageLink,
  ) {
    this.frame = new Frame(pipe, session.targetId, (change) => this.tellChange(change));
    this.ended = new Promise((done) => this.emitter.once('closed', done));
  }

  isDestroyed = () => this.destroyed;
  isVisible = () => !this.destroyed && !this.hidden && this.frame.state !== 'minimized';
  isMinimized = () => !this.hidden && this.frame.state === 'minimized';
  isMaximized = () => this.frame.state === 'maximized';
  isFullScreen = () => this.frame.state === 'fullscreen';
  isAlwaysOnTop = () => false;
  isFocused = () => this.focused;
  /**
   * A copy, so that callers can't change the frame's own bounds.
   */
  getBounds = (): Bounds => ({ ...this.frame.bounds });
  getContentBounds = (): Bounds => this.frame.contentBounds;

  show(): Promise<void> {
    return this.step(async () => {
      await this.bringBack();
      await this.session.send('Page.bringToFront');
    });
  }

  showInactive(): Promise<void> {
    return this.step(() => this.bringBack());
  }

  /**
   * The flag is set before the step runs, so that tellChange() doesn't report the coming change as
   * 'minimize'. A repeated call adds no step and waits for those already queued.
   */
  hide(): Promise<void> {
    if (this.hidden) return this.steps;
    this.hidden = true;
    return this.step(async () => {
      await this.frame.setState('minimized');
      this.emit('hide');
    });
  }

  private async bringBack(): Promise<void> {
    const wasHidden = this.hidden;
    // hidden must still be true here: it keeps tellChange() from emitting 'restore', and 'show'
    // follows instead. The frame returns to 'normal', even if it was maximised before.
    if (this.frame.state === 'minimized') await this.frame.setState('normal');
    this.hidden = false;
    if (wasHidden) this.emit('show');
  }

  focus = () => this.show();
  minimize = () => this.step(() => this.frame.setState('minimized'));
  restore = () => this.step(() => this.bringBack());
  maximize = () => this.step(() => this.frame.setState('maximized'));
  unmaximize = () =>
    this.step(async () => {
      // Checked when the step runs, so earlier queued operations count. In any other state nothing
      // happens.
      if (this.frame.state === 'maximized') await this.frame.setState('normal');
    });
  setFullScreen = (flag: boolean) =>
    this.step(async () => {
      if (flag) await this.frame.setState('fullscreen');
      else if (this.frame.state === 'fullscreen') await this.frame.setState('normal');
    });
  center = () => this.step(async () => {});
  setAlwaysOnTop = (_flag: boolean, _level?: TopLevel) => this.step(async () => {});
  setBounds = (bounds: Partial<Bounds>) => this.step(() => this.frame.move(bounds));
  /**
   * The frame is sized from outside, so the border is added: with a border of 16 by 40, a content
   * of 800 by 600 needs 816 by 640. It is read within the step, after earlier changes.
   */
  setContentSize = ({ width, height }: Size) =>
    this.step(() => {
      const { border } = this.frame;
      return this.frame.move({ width: width + border.width, height: height + border.height });
    });
  setMinimumSize = (_size: Size) => this.step(async () => {});
  setResizable = (_flag: boolean) => this.step(async () => {});
  setMaximizable = (_flag: boolean) => this.step(async () => {});
  setAspectRatio = (_ratio: number | null) => this.step(async () => {});
  setParent = (_parent: ShellWindow | null) => this.step(async () => {});

  reload(): Promise<void> {
    return this.step(async () => {
      // Lets mayLeave() say yes without asking the guard; pageBegun() takes it back once the page
      // has begun.
      this.leaving = true;
      await this.session.send('Page.reload');
    });
  }

  openDeveloperTools = () =>
    this.step(async () => {
      await this.pipe.send('Target.openDevTools', { targetId: this.session.targetId });
    });

  setCloseGuard(mayClose: (() => boolean) | null): void {
    this.guard = mayClose;
  }

  /**
   * Asks the guard, then lets the page run its last steps. If the target is still there after
   * CLOSE_LIMIT_MS, destroy() ends it. A call while the window is already leaving returns at once,
   * without waiting for the end.
   */
  async close(): Promise<void> {
    if (this.destroyed || this.leaving || this.guard?.() === false) return;
    this.leaving = true;
    this.session.tell('Page.close');
    const timer = setTimeout(() => void this.destroy(), CLOSE_LIMIT_MS);
    await this.ended;
    clearTimeout(timer);
  }

  /**
   * Doesn't ask the guard, and works even if close() is under way. A failed request is ignored;
   * the promise settles when the target is reported gone.
   */
  async destroy(): Promise<void> {
    if (this.destroyed) return;
    this.leaving = true;
    this.pipe.send('Target.closeTarget', { targetId: this.session.targetId }).catch(() => {});
    await this.ended;
  }

  send(channel: string, ...values: unknown[]): void {
    if (!this.destroyed) this.link.send(0, channel, pack(values, nodeBase64));
  }

  runInFrame = async (_script: string): Promise<unknown> => undefined;

  on<Name extends keyof ShellWindowEvents>(
    name: Name,
    listener: (...values: ShellWindowEvents[Name]) => void,
  ): void {
    this.emitter.on(name, listener as (...values: any[]) => void);
  }

  off<Name extends keyof ShellWindowEvents>(
    name: Name,
    listener: (...values: ShellWindowEvents[Name]) => void,
  ): void {
    this.emitter.off(name, listener as (...values: any[]) => void);
  }

  emit<Name extends keyof ShellWindowEvents>(name: Name, ...values: ShellWindowEvents[Name]): void {
    this.emitter.emit(name, ...values);
  }

  /** The page asks whether it may go: the user closes the window, or it loads anew. */
  mayLeave(): boolean {
    return this.leaving || this.guard?.() !== false;
  }

  /**
   * From here on the guard is asked again, as the decision to leave concerned the previous page.
   */
  pageBegun(): void {
    this.leaving = false;
  }

  /**
   * Pages report their view repeatedly, so focus and blur are emitted only when the value differs
   * from the last one.
   */
  pageSeen(view: PageView): void {
    if (this.options.hiddenPage) return;
    this.frame.follow(view);
    if (view.focused === this.focused) return;
    this.focused = view.focused;
    this.emit(view.focused ? 'focus' : 'blur');
  }

  /**
   * May be called more than once; 'closed' is emitted the first time only. The flags change before
   * the event, so listeners already find the window destroyed. A focused window gets no 'blur'.
   */
  targetGone(): void {
    if (this.destroyed) return;
    this.destroyed = true;
    this.focused = false;
    this.link.close();
    this.emit('closed');
  }

  /**
   * One change can emit several events: fullscreen to maximized gives 'maximize' and
   * 'leave-full-screen'. Coming from minimized, a maximized window gives 'restore' alone, since it
   * was not maximised anew.
   */
  private tellChange({ before, after, moved, resized }: FrameChange): void {
    if (before !== after) {
      if (after === 'minimized') {
        if (!this.hidden) this.emit('minimize');
      } else if (before === 'minimized') {
        if (!this.hidden) this.emit('restore');
      }
      if (after === 'maximized' && before !== 'minimized') this.emit('maximize');
      if (before === 'maximized' && after === 'normal') this.emit('unmaximize');
      if (after === 'fullscreen') this.emit('enter-full-screen');
      if (before === 'fullscreen') this.emit('leave-full-screen');
    }
    if (resized) this.emit('resize');
    if (moved) this.emit('move');
  }

  /** Operations of one window run one after another; a window that has gone needs none. */
  private step(action: () => Promise<void>): Promise<void> {
    const done = this.steps.then(async () => {
      // Checked when the turn comes, because the window may have gone while the step was waiting.
      if (this.destroyed) return;
      try {
        await action();
      } catch (error) {
        // A command that fails because its window closed meanwhile counts as done; other errors
        // reach the caller.
        if (!this.destroyed) throw error;
      }
    });
    this.steps = done.catch(() => {});
    return done;
  }
}
