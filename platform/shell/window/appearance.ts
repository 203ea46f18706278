import { setTimeout as wait } from 'node:timers/promises';
import type { ToolWindow } from '../desktop-tool';
import type { Frame, FrameChange, FrameState } from './frame';
import type { WindowEmitter } from './window-emitter';

const SHOWN_SOON_MS = 500;
/** A page that takes longer is shown as it is. */
const PAINT_LIMIT_MS = 2000;

type Shape = Exclude<FrameState, 'minimized'>;

/**
 * Visibility and state of a window. Where the system offers no means to hide a window it is minimised instead
 * and counts as hidden.
 */
export class Appearance {
  /** As last asked for. */
  hidden = false;
  /** Actual state, after the operations that have run so far. */
  private isAway = false;
  onTop = false;
  /** State that a hidden or minimised window is restored to. */
  private shape: Shape = 'normal';
  /** State before full screen, restored after it. */
  private below: Shape = 'normal';
  private isReturning = false;
  /** Resolves at the first paint; a window is not shown before. */
  private readonly painted: Promise<void>;

  constructor(
    private readonly frame: Frame,
    private readonly tool: ToolWindow | undefined,
    private readonly events: WindowEmitter,
  ) {
    this.painted = new Promise((done) => events.on('ready', done));
  }

  get isMinimized(): boolean {
    return !this.hidden && !this.isAway && this.frame.state === 'minimized';
  }

  get isVisible(): boolean {
    return !this.hidden && (this.isAway || this.frame.state !== 'minimized');
  }

  is(shape: Shape): boolean {
    return (this.isAway ? this.shape : this.frame.state) === shape;
  }

  async show(quiet: boolean): Promise<void> {
    const wasAway = this.isAway;
    this.isReturning = wasAway;
    if (wasAway && this.tool) {
      await Promise.race([this.painted, wait(PAINT_LIMIT_MS, undefined, { ref: false })]);
      await this.tool.show(quiet);
    }
    await this.frame.unminimize();
    if (this.shape !== 'normal') await this.frame.setState(this.shape);
    this.isReturning = false;
    this.isAway = false;
    if (wasAway) this.events.emit('show');
  }

  /**
   * Initial hiding. Without a tool to hide windows, those that will be shown soon are minimised only after a
   * delay, to avoid a visible minimise and restore.
   */
  startHidden(isShownSoon: boolean): void {
    this.hidden = true;
    this.isAway = true;
    if (this.tool) return;
    const minimize = () => void (this.hidden && this.frame.setState('minimized').catch(() => {}));
    if (isShownSoon) this.events.on('ready', () => setTimeout(minimize, SHOWN_SOON_MS));
    else minimize();
  }

  async hide(): Promise<void> {
    this.isAway = true;
    if (this.tool) await this.tool.hide();
    else await this.frame.setState('minimized');
    this.events.emit('hide');
  }

  async minimize(): Promise<void> {
    if (!this.isAway) await this.frame.setState('minimized');
  }

  async take(shape: Shape): Promise<void> {
    if (shape === 'fullscreen' && !this.is(shape)) this.below = this.is('maximized') ? 'maximized' : 'normal';
    if (this.isAway) this.shapeChanged(this.shape, shape);
    else await this.frame.setState(shape);
  }

  async leave(shape: Shape): Promise<void> {
    if (this.is(shape)) await this.take(shape === 'fullscreen' ? this.below : 'normal');
  }

  async setOnTop(flag: boolean): Promise<void> {
    if (!this.tool?.isManaged) return;
    await this.tool.setOnTop(flag);
    this.onTop = flag;
  }

  /** Reports the window's new state, whether page, user or system changed it. */
  frameChanged({ before, after, moved, resized }: FrameChange): void {
    const { events } = this;
    if (before !== after && !this.isReturning) this.stateChanged(before, after);
    if (resized) events.emit('resize');
    if (moved) events.emit('move');
  }

  private stateChanged(before: FrameState, after: FrameState): void {
    // Systems forget the state of a hidden window; it gets it back when it is shown. But where hidden means
    // minimised, the user can fetch it from the taskbar.
    if (this.isAway && (this.tool || before !== 'minimized')) return;
    const { events } = this;
    if (this.isAway) {
      this.hidden = false;
      this.isAway = false;
      events.emit('show');
    } else if (before === 'minimized') {
      events.emit('restore');
    } else if (after === 'minimized') {
      events.emit('minimize');
    } else {
      this.shapeChanged(before, after);
    }
  }

  private shapeChanged(before: Shape, after: Shape): void {
    const { events } = this;
    this.shape = after;
    if (before === after) return;
    if (before === 'maximized' && after === 'normal') events.emit('unmaximize');
    if (after === 'maximized') events.emit('maximize');
    if (before === 'fullscreen') events.emit('leave-full-screen');
    if (after === 'fullscreen') events.emit('enter-full-screen');
  }
}
