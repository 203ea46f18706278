import type { Bounds, Size } from '@common/geometry';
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
  /** Last size that was set by the program. */
  private given: Size | undefined;
  private timer: NodeJS.Timeout | undefined;

  constructor(
    { minWidth = 0, minHeight = 0, maxWidth = NO_LIMIT, resizable = true, maximizable = true }: WindowOptions,
    private readonly frame: Frame,
    private readonly tool: ToolWindow | undefined,
    /** The display's own pixels for each of ours. */
    private readonly scale: () => number,
  ) {
    this.rules = { least: { width: minWidth, height: minHeight }, resizable };
    this.maximizable = maximizable;
    this.mostWidth = maxWidth;
  }

  async change(rules: Partial<Rules>): Promise<void> {
    Object.assign(this.rules, rules);
    await this.takeSize(atLeast(this.frame.bounds, rules.least));
    await this.apply();
  }

  /** Moves or resizes the window by program; the limits apply to the user only. */
  async place(wanted: Partial<Bounds>): Promise<void> {
    await this.tool?.setSizeLimits(null);
    await this.frame.move(wanted);
    await this.takeSize(this.frame.bounds);
  }

  private async takeSize({ width, height }: Size): Promise<void> {
    this.given = { width, height };
    const { resizable } = this.rules;
    const scale = this.scale();
    const scaled = (size: Size, round: (value: number) => number) => ({
      width: round(size.width * scale),
      height: round(size.height * scale),
    });
    await this.tool?.setSizeLimits({
      least: scaled(resizable ? this.least : this.given, Math.floor),
      most: scaled(resizable ? this.most : this.given, Math.ceil),
    });
  }

  /** The window has another size or state than before. */
  frameChanged(): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => void this.apply().catch(() => {}), REST_MS);
  }

  close(): void {
    clearTimeout(this.timer);
  }

  private async apply(): Promise<void> {
    const { state, bounds } = this.frame;
    const mayFillScreen = this.maximizable && this.rules.resizable;
    if (state === 'maximized' && !mayFillScreen) await this.frame.setState('normal');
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
    const { least } = this.rules;
    const { width, height } = this.given ?? least;
    return { width: Math.min(width, least.width), height: Math.min(height, least.height) };
  }
}

function atLeast({ width, height }: Size, least: Size = { width: 0, height: 0 }): Size {
  return { width: Math.max(width, least.width), height: Math.max(height, least.height) };
}
