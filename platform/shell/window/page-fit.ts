import { isOnDisplay, keepOnScreen, type Bounds, type DisplayInfo, type Size } from '@common/geometry';
import type { ToolWindow } from '../desktop-tool';
import type { DevToolsSession } from '../browser/devtools';
import { definedOnly, type Frame } from './frame';

/** The display's free area, without the title bar that a system puts around the window. */
function roomOn({ workArea, scaleFactor }: DisplayInfo, frame: FrameExtents): Bounds {
  const [left, right, top, bottom] = frame.map((pixels) => Math.ceil(pixels / scaleFactor)) as FrameExtents;
  return {
    x: workArea.x + left,
    y: workArea.y + top,
    width: workArea.width - left - right,
    height: workArea.height - top - bottom,
  };
}

/** Left, right, top, bottom, in the display's own pixels. */
type FrameExtents = [number, number, number, number];

const within = (value: number, start: number, length: number, own: number) =>
  Math.min(Math.max(value, start), start + length - own);

/**
 * Keeps windows in reach: where one would stand beside all displays it comes onto one. A window of a fixed size stays
 * within the work area. On a screen too small for it the window shrinks and its page is scaled down with it: the page
 * still lays itself out in the size that it was made for.
 */
export class PageFit {
  private scale = 1;
  /** The size before scaling. */
  private asked: Size | undefined;

  constructor(
    private readonly frame: Frame,
    private readonly session: DevToolsSession,
    private readonly tool: ToolWindow | undefined,
    private readonly displayAround: (place: Bounds) => DisplayInfo,
  ) {}

  /** The size that the window was given, before its page was scaled. */
  get size(): Size {
    const { width, height } = this.asked ?? this.frame.bounds;
    return { width, height };
  }

  /** The bounds that the window really gets. */
  async fit(wanted: Partial<Bounds>, isFixed: boolean): Promise<Partial<Bounds>> {
    if (!isFixed) await this.scalePage(1);
    const hasSize = wanted.width !== undefined || wanted.height !== undefined;
    const hasPlace = wanted.x !== undefined || wanted.y !== undefined;
    const fitting = isFixed && (hasSize || this.scale !== 1) ? await this.scaled(wanted) : wanted;
    return hasPlace ? await this.inReach(fitting) : fitting;
  }

  private async inReach(wanted: Partial<Bounds>): Promise<Partial<Bounds>> {
    const bounds = { ...this.frame.bounds, ...definedOnly(wanted) };
    const display = this.displayAround(bounds);
    return isOnDisplay(display, bounds) ? wanted : keepOnScreen(bounds, await this.roomOn(display));
  }

  private async roomOn(display: DisplayInfo): Promise<Bounds> {
    return roomOn(display, (await this.tool?.frameExtents()) ?? [0, 0, 0, 0]);
  }

  private async scaled(wanted: Partial<Bounds>): Promise<Partial<Bounds>> {
    const before = this.frame.bounds;
    const { width: askedWidth, height: askedHeight } = this.asked ?? before;
    const asked = { ...before, width: askedWidth, height: askedHeight, ...definedOnly(wanted) };
    const room = await this.roomOn(this.displayAround(asked));
    const scale = Math.min(1, room.width / asked.width, room.height / asked.height);
    await this.scalePage(scale, asked);
    this.asked = scale === 1 ? undefined : asked;
    if (scale === 1) return wanted;
    const width = Math.floor(asked.width * scale);
    const height = Math.floor(asked.height * scale);
    return {
      x: within(asked.x, room.x, room.width, width),
      y: within(asked.y, room.y, room.height, height),
      width,
      height,
    };
  }

  private async scalePage(scale: number, { width, height }: Size = { width: 0, height: 0 }): Promise<void> {
    if (scale === 1 && this.scale === 1) return;
    this.scale = scale;
    const { border } = this.frame;
    this.frame.isPageScaled = scale !== 1;
    if (scale === 1) await this.session.send('Emulation.clearDeviceMetricsOverride');
    else {
      await this.session.send('Emulation.setDeviceMetricsOverride', {
        width: width - border.width,
        height: height - border.height,
        deviceScaleFactor: 0,
        mobile: false,
        scale,
      });
    }
  }
}
