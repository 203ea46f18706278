import type { Bounds, DisplayInfo, Size } from '@common/geometry';
import type { WindowOptions } from '../contract';
import type { ToolWindow } from '../desktop-tool';
import type { Frame } from './frame';

/**
 * The browser lets users resize every window, so limits are applied once a resize has ended (debounce time).
 */
const REST_MS = 150;

interface Rules {
  least: Size;
  resizable: boolean;
}

const NO_LIMIT = 32_767;

/** Minimum, maximum and fixed sizes of a window. */
export class SizeRules {
  private readonly rules: Rules;
  private readonly maximizable: boolean;
  private readonly mostWidth: number;
  /** The size that the program asked for last. */
  private given: Size | undefined;
  /** The program has placed the window, and it has not come to rest since. */
  private isPlaced = false;
  private timer: NodeJS.Timeout | undefined;
  /** The display that the user's limits were made for. */
  private limited = '';

  constructor(
    { minWidth = 0, minHeight = 0, maxWidth = NO_LIMIT, resizable = true, maximizable = true }: WindowOptions,
    private readonly frame: Frame,
    private readonly tool: ToolWindow | undefined,
    private readonly display: () => DisplayInfo,
  ) {
    this.rules = { least: { width: minWidth, height: minHeight }, resizable };
    this.maximizable = maximizable;
    this.mostWidth = maxWidth;
  }

  async change(rules: Partial<Rules>): Promise<void> {
    const { size } = this;
    Object.assign(this.rules, rules);
    this.given = atLeast(size, rules.least && this.fitting(rules.least));
    await this.limitUser();
    await this.apply();
  }

  /** Moves or resizes the window by program; the limits apply to the user only. */
  async place(wanted: Partial<Bounds>): Promise<void> {
    // What was asked for counts, not what is seen next: a busy system still reports earlier changes.
    const { width = this.size.width, height = this.size.height } = wanted;
    this.given = { width, height };
    this.isPlaced = true;
    await this.tool?.setSizeLimits(null);
    await this.frame.move(wanted);
    await this.limitUser();
    this.frameChanged();
  }

  /** The window's size; until it has come to rest, the one that it was given. */
  get size(): Size {
    const isGiven = this.isPlaced || !this.rules.resizable;
    return (isGiven && this.given) || this.frame.bounds;
  }

  get mayFillScreen(): boolean {
    return this.maximizable && this.rules.resizable;
  }

  private async limitUser(): Promise<void> {
    const { resizable } = this.rules;
    const { scaleFactor } = this.display();
    this.limited = this.displaySize();
    const scaled = (size: Size, round: (value: number) => number) => ({
      width: round(size.width * scaleFactor),
      height: round(size.height * scaleFactor),
    });
    const fixed = resizable ? undefined : this.given;
    await this.tool?.setSizeLimits({
      least: scaled(fixed ?? this.least, Math.floor),
      most: scaled(fixed ?? this.most, Math.ceil),
    });
  }

  /** The window has another size or state than before. */
  frameChanged(): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => {
      this.isPlaced = false;
      this.apply().catch(() => {});
    }, REST_MS);
  }

  close(): void {
    clearTimeout(this.timer);
  }

  private displaySize(): string {
    const { workArea, scaleFactor } = this.display();
    return [workArea.width, workArea.height, scaleFactor].join();
  }

  private async apply(): Promise<void> {
    // Else a window that fills a smaller display would reach beyond it.
    if (this.limited !== this.displaySize()) await this.limitUser();
    const { state, bounds } = this.frame;
    if (state === 'maximized' && !this.mayFillScreen) await this.frame.setState('normal');
    if (state !== 'normal') return;
    const { width, height } = this.allowed(bounds);
    if (width !== bounds.width || height !== bounds.height) await this.frame.move({ width, height });
  }

  private allowed(bounds: Bounds): Size {
    if (!this.rules.resizable && this.given) return this.given;
    const { width, height } = atLeast(bounds, this.least);
    return { width: Math.min(width, this.most.width), height };
  }

  /** Means the page; its frame comes on top. */
  private get most(): Size {
    return { width: this.mostWidth + this.frame.border.width, height: NO_LIMIT };
  }

  /** On a small screen the program itself makes a window smaller than its least size. */
  private get least(): Size {
    const least = this.fitting(this.rules.least);
    return this.given ? atMost(least, this.given) : least;
  }

  private fitting = (size: Size) => atMost(size, this.display().workArea);
}

function atLeast({ width, height }: Size, least: Size = { width: 0, height: 0 }): Size {
  return { width: Math.max(width, least.width), height: Math.max(height, least.height) };
}

const atMost = ({ width, height }: Size, most: Size): Size => ({
  width: Math.min(width, most.width),
  height: Math.min(height, most.height),
});
