/*
 * Keeps a local copy of a browser window's place, size and state, and changes the window through
 * DevTools. Each reading goes through look, which asks the browser and lets take compare the
 * answer with the copy and report differences to onChange. The changing methods look first, send
 * their command and then poll with until, since the window may follow late. The page's own
 * measurements come in through follow and give the border between window and content.
 */
import type { Bounds } from '@common/geometry';
import type { DevToolsPipe } from './devtools';
import type { PageView } from './wire';

export type FrameState = 'normal' | 'minimized' | 'maximized' | 'fullscreen';

/** How long a window manager may take to follow. */
const FOLLOW_LIMIT_MS = 1000;
/**
 * Pause between two looks; the time the browser takes to answer comes on top.
 */
const FOLLOW_CHECK_MS = 15;

/**
 * Minimising leaves the bounds alone, so moved and resized are both false then.
 */
export interface FrameChange {
  before: FrameState;
  after: FrameState;
  moved: boolean;
  resized: boolean;
}

/** The browser's window around a page: its place, size and state as last seen. */
export class Frame {
  state: FrameState = 'normal';
  /** Last place and size while it was not minimised. */
  bounds: Bounds = { x: 0, y: 0, width: 0, height: 0 };
  private view: PageView | undefined;
  /**
   * Unknown until the first look has been answered.
   */
  private windowId: number | undefined;
  private looking: Promise<void> | undefined;
  private lookAgain = false;

  constructor(
    private readonly pipe: DevToolsPipe,
    private readonly targetId: string,
    private readonly onChange: (change: FrameChange) => void,
  ) {}

  /** What the page tells of itself; the browser is asked for the rest. */
  follow(view: PageView): void {
    this.view = view;
    // Nobody awaits this look, so without the catch a failure would be an unhandled rejection.
    this.look().catch(() => {});
  }

  /** Width and height that the frame takes from the page. */
  get border(): { width: number; height: number } {
    // Without a view, or with an outer width of 0, the content counts as the whole window.
    if (!this.view || this.view.outerWidth === 0) return { width: 0, height: 0 };
    return {
      width: Math.max(0, this.view.outerWidth - this.view.innerWidth),
      height: Math.max(0, this.view.outerHeight - this.view.innerHeight),
    };
  }

  /**
   * Takes the bottom border to be as thick as a side, and puts the rest of the height above the
   * page. With a border of 16 by 88, a window at 100, 50 has a side of 8 and its content at 108,
   * 130.
   */
  get contentBounds(): Bounds {
    const side = Math.floor(this.border.width / 2);
    return {
      x: this.bounds.x + side,
      y: this.bounds.y + Math.max(0, this.border.height - side),
      width: this.bounds.width - this.border.width,
      height: this.bounds.height - this.border.height,
    };
  }

  /** Compares with the browser; calls that come meanwhile share one more look. */
  async look(): Promise<void> {
    if (this.looking) {
      // The answer under way may be older than this call, so the loop is asked for another round.
      this.lookAgain = true;
      return this.looking;
    }
    this.looking = this.lookUntilCalm();
    try {
      await this.looking;
    } finally {
      // Cleared after a failure too, or later calls would get the same rejected promise.
      this.looking = undefined;
    }
  }

  private async lookUntilCalm(): Promise<void> {
    do {
      // Reset before the question goes out, so that a call during the wait can set it again.
      this.lookAgain = false;
      const { windowId, bounds } = await this.pipe.send('Browser.getWindowForTarget', {
        targetId: this.targetId,
      });
      this.windowId = windowId;
      this.take(bounds);
    } while (this.lookAgain);
  }

  private take(seen: {
    left: number;
    top: number;
    width: number;
    height: number;
    windowState?: FrameState;
  }): void {
    const before = this.state;
    const after = seen.windowState ?? 'normal';
    const last = this.bounds;
    this.state = after;
    if (after !== 'minimized') {
      this.bounds = { x: seen.left, y: seen.top, width: seen.width, height: seen.height };
    }
    const moved = last.x !== this.bounds.x || last.y !== this.bounds.y;
    const resized = last.width !== this.bounds.width || last.height !== this.bounds.height;
    // The fields are already updated here, so a listener that reads the frame sees the new values.
    if (before !== after || moved || resized) this.onChange({ before, after, moved, resized });
  }

  async setState(state: FrameState): Promise<void> {
    await this.look();
    if (this.state === state) return;
    // The browser changes between the three special states only by way of the normal one.
    if (this.state !== 'normal' && state !== 'normal' && state !== 'minimized') {
      await this.setBounds({ windowState: 'normal' });
      await this.until(() => this.state !== 'minimized');
    }
    await this.setBounds({ windowState: state });
    await this.until(() => this.state === state);
  }

  async move(bounds: Partial<Bounds>): Promise<void> {
    const { x, y, width, height } = bounds;
    const wanted = { left: x, top: y, width, height };
    // Absent fields are deleted, so that a request without values is recognised as empty below.
    // The others become whole pixels: 10.6 is sent as 11.
    for (const key of Object.keys(wanted) as (keyof typeof wanted)[]) {
      if (wanted[key] === undefined) delete wanted[key];
      else wanted[key] = Math.round(wanted[key]);
    }
    if (!Object.keys(wanted).length) return;
    await this.look();
    const before = { ...this.bounds };
    await this.setBounds(wanted);
    const same =
      (x ?? before.x) === before.x &&
      (y ?? before.y) === before.y &&
      (width ?? before.width) === before.width &&
      (height ?? before.height) === before.height;
    // Bounds that the window already has bring no change, and waiting for one would use up the
    // whole limit.
    if (same) return;
    // Any difference ends the wait, because a window manager may grant other bounds than those
    // asked for.
    await this.until(() => {
      const now = this.bounds;
      return (
        now.x !== before.x || now.y !== before.y || now.width !== before.width || now.height !== before.height
      );
    });
  }

  private async setBounds(bounds: object): Promise<void> {
    if (this.windowId === undefined) await this.look();
    await this.pipe.send('Browser.setWindowBounds', { windowId: this.windowId, bounds });
  }

  /**
   * Looks at least once. Running out of time is no error, so callers return normally even if the
   * window has not followed.
   */
  private async until(reached: () => boolean): Promise<void> {
    const limit = Date.now() + FOLLOW_LIMIT_MS;
    await this.look();
    while (!reached() && Date.now() < limit) {
      await new Promise((done) => setTimeout(done, FOLLOW_CHECK_MS));
      await this.look();
    }
  }
}
