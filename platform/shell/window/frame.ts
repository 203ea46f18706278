import { wait } from '@common/wait';
import type { Bounds, Size } from '@common/geometry';
import type { DevToolsPipe, DevToolsSession } from '../browser/devtools';
import type { PageView } from '../wire';

export type FrameState = 'normal' | 'minimized' | 'maximized' | 'fullscreen';

/** Timeout for the window manager to apply new bounds. */
const FOLLOW_LIMIT_MS = 1000;
const FOLLOW_CHECK_MS = 15;
/** Delay before the next check of the bounds, after the system's window animation. */
const REST_MS = 250;
/** On a scaled display the browser reports a window whose edges lie between two pixels as larger. */
const ROUNDING_PX = 2;
/**
 * Plausibility limit for the frame's size: inner and outer size of a page can be read at different moments.
 */
const LARGEST_BORDER: Size = { width: 64, height: 160 };

type PageSizes = Pick<PageView, 'outerWidth' | 'outerHeight' | 'innerWidth' | 'innerHeight'>;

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
  /** Difference between the window's outer and inner size. */
  border: Size = { width: 0, height: 0 };
  /** The page then reports sizes before scaling, which can't be compared with the window's. */
  isPageScaled = false;
  private windowId: number | undefined;
  private looking: Promise<void> | undefined;
  private lookAgain = false;
  private rest: NodeJS.Timeout | undefined;
  private changesSeen = 0;
  /** The size that the window keeps while it is moved. */
  private kept: Size | undefined;
  /** How many new sizes are on their way. */
  private resizing = 0;
  /** Bounds to apply when a minimised window is restored. */
  private later: Partial<Bounds> | undefined;

  constructor(
    private readonly pipe: DevToolsPipe,
    private readonly targetId: string,
    private readonly onChange: (change: FrameChange) => void,
  ) {}

  /** Initial measurement, before the page sends reports. */
  async measure(page: DevToolsSession): Promise<void> {
    const view = await page.evaluate('({ outerWidth, outerHeight, innerWidth, innerHeight })');
    await this.look();
    this.takeBorder(view);
  }

  private takeBorder({ outerWidth, outerHeight, innerWidth, innerHeight }: PageSizes): void {
    // Ignore stale reports: right after a resize the page may still have the old outer size.
    const { bounds } = this;
    if (this.isPageScaled) return;
    if (!isNear({ width: outerWidth, height: outerHeight }, bounds)) return;
    const border = { width: outerWidth - innerWidth, height: outerHeight - innerHeight };
    const { width, height } = border;
    const isSound =
      width >= 0 && width <= LARGEST_BORDER.width && height >= 0 && height <= LARGEST_BORDER.height;
    if (isSound && !isNear(border, this.border)) this.border = border;
  }

  /** Handles a report of the page: reads the actual bounds from the browser. */
  follow(view: PageView): void {
    this.look()
      .then(() => this.takeBorder(view))
      .catch(() => {});
  }

  get contentBounds(): Bounds {
    const { x, y, width, height } = this.bounds;
    const side = Math.floor(this.border.width / 2);
    return {
      x: x + side,
      y: y + this.border.height - side,
      width: width - this.border.width,
      height: height - this.border.height,
    };
  }

  /** Synchronises with the browser's bounds; concurrent calls share one further query. */
  async look(): Promise<void> {
    this.lookAgain = true;
    this.looking ??= this.lookUntilCalm().finally(() => (this.looking = undefined));
    await this.looking;
  }

  private async lookUntilCalm(): Promise<void> {
    while (this.lookAgain) {
      this.lookAgain = false;
      const { windowId, bounds } = await this.pipe.send('Browser.getWindowForTarget', {
        targetId: this.targetId,
      });
      this.windowId = windowId;
      this.take(bounds);
    }
  }

  private take(seen: {
    left: number;
    top: number;
    width: number;
    height: number;
    windowState: FrameState;
  }): void {
    const before = this.state;
    const last = this.bounds;
    this.state = seen.windowState;
    if (this.state !== 'minimized') {
      const { width, height } = this.kept && isNear(this.kept, seen) ? this.kept : seen;
      this.bounds = { x: seen.left, y: seen.top, width, height };
    }
    const moved = last.x !== this.bounds.x || last.y !== this.bounds.y;
    const resized = !isSameSize(last, this.bounds);
    const isChanged = before !== this.state || moved || resized;
    // A page that had the focus to the end doesn't notice that its user brings it back.
    if (isChanged || this.state === 'minimized') this.lookLater();
    if (!isChanged) return;
    this.changesSeen++;
    this.onChange({ before, after: this.state, moved, resized });
  }

  private lookLater(): void {
    clearTimeout(this.rest);
    this.rest = setTimeout(() => void this.look().catch(() => {}), REST_MS);
  }

  async setState(state: FrameState): Promise<void> {
    await this.look();
    if (this.state === state) return;
    // The browser changes between most special states only by way of the normal one.
    const isDirect = this.state === 'maximized' && state === 'minimized';
    if (this.state !== 'normal' && state !== 'normal' && !isDirect) {
      const before = this.state;
      await this.change({ windowState: 'normal' }, () => this.state !== before);
      if (this.state === state) return;
    }
    // Wait for the new size as well: it can arrive after the new state.
    const filled = state === 'normal' && this.state !== 'minimized' ? this.bounds : undefined;
    const ask = () =>
      this.change(
        { windowState: state },
        () => this.state === state && !(filled && isSameSize(filled, this.bounds)),
      );
    await ask();
    // On a busy machine the request for a window that has just been shown is lost.
    if (this.state !== state) await ask();
  }

  /** Restores a minimised window to its previous state. */
  async unminimize(): Promise<void> {
    await this.look();
    if (this.state !== 'minimized') return;
    await this.change({ windowState: 'normal' }, () => this.state !== 'minimized');
    const { later } = this;
    this.later = undefined;
    if (later) await this.move(later);
  }

  async move(wanted: Partial<Bounds>): Promise<void> {
    await this.look();
    const before = this.bounds;
    const { x, y, width, height } = { ...before, ...definedOnly(wanted) };
    const target = {
      x: Math.round(x),
      y: Math.round(y),
      width: Math.round(width),
      height: Math.round(height),
    };
    if (this.state === 'minimized') {
      this.later = target;
      this.bounds = target;
      return;
    }
    if (target.x === before.x && target.y === before.y && isSameSize(target, before)) return;
    await this.setState('normal');
    const isResized = wanted.width !== undefined || wanted.height !== undefined;
    if (isResized) this.kept = { width: target.width, height: target.height };
    else if (this.resizing === 0) this.kept = { width: this.bounds.width, height: this.bounds.height };
    const seen = this.changesSeen;
    // No place that was not asked for: another move can be under way, and it would be taken back. But always the
    // size: without it the browser takes the one that it reports, and enlarges the window at each step of a drag.
    const bounds = definedOnly({
      left: wanted.x === undefined ? undefined : target.x,
      top: wanted.y === undefined ? undefined : target.y,
      ...this.kept,
    });
    if (isResized) this.resizing++;
    try {
      // Any change counts as done: systems may clamp a window to the screen.
      await this.change(bounds, () => this.changesSeen !== seen);
    } finally {
      if (isResized) this.resizing--;
    }
  }

  private async change(bounds: object, isFollowed: () => boolean): Promise<void> {
    await this.pipe.send('Browser.setWindowBounds', { windowId: this.windowId, bounds });
    const limit = performance.now() + FOLLOW_LIMIT_MS;
    await this.look();
    while (!isFollowed() && performance.now() < limit) {
      await wait(FOLLOW_CHECK_MS);
      await this.look();
    }
  }

  close(): void {
    clearTimeout(this.rest);
  }
}

const isNear = (one: Size, other: Size) =>
  Math.abs(one.width - other.width) <= ROUNDING_PX && Math.abs(one.height - other.height) <= ROUNDING_PX;

const isSameSize = (one: Size, other: Size) => one.width === other.width && one.height === other.height;

export function definedOnly<Value extends object>(values: Value): Value {
  return Object.fromEntries(Object.entries(values).filter(([, value]) => value !== undefined)) as Value;
}
