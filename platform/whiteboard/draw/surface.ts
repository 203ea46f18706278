import { GRID, type Point } from '../wire';
import type { Box } from '../model/elements';
import { Canvases } from './canvases';
import { STYLE } from './style';

export interface CursorImage {
  cursor: string;
  url?: string;
  x?: number;
  y?: number;
}

function layer(name = 'layer'): HTMLDivElement {
  const element = document.createElement('div');
  element.className = name;
  return element;
}

/**
 * DOM of the board: a frame with the board's aspect ratio and in it the sheet, which is zoomed and moved as a
 * whole. Its layers from below: background, courseware, video, the two canvases, tools.
 */
export class Surface {
  readonly frame = document.createElement('div');
  readonly sheet = layer('sheet');
  readonly background = layer();
  readonly courseware = layer();
  readonly video = layer();
  readonly tools = layer();
  readonly canvases = new Canvases();
  private ratio = 16 / 9;
  private zoom = { scale: 1, x: 0.5, y: 0.5 };
  private readonly listeners = new AbortController();

  constructor(private readonly host: HTMLElement) {
    this.frame.dataset.board = 'frame';
    if (getComputedStyle(host).position === 'static') host.style.position = 'relative';
    const { settled, live } = this.canvases;
    settled.className = live.className = 'layer';
    this.sheet.append(this.background, this.courseware, this.video, settled, live, this.tools);
    const root = this.frame.attachShadow({ mode: 'open' });
    const style = new CSSStyleSheet();
    style.replaceSync(STYLE);
    root.adoptedStyleSheets = [style];
    root.append(this.sheet);
    // First child, below the page's own elements: rooms show member videos above the drawing.
    host.prepend(this.frame);
    this.resize();
    this.followScreen();
  }

  get aspect(): number {
    return this.ratio;
  }

  setRatio(ratio: number): void {
    this.ratio = ratio;
    this.resize();
  }

  /** Fits the board into its container, rounded to whole pixels for sharp lines. */
  resize(): void {
    const { clientWidth, clientHeight } = this.host;
    const width = Math.floor(Math.min(clientWidth, clientHeight * this.ratio));
    const height = Math.round(width / this.ratio);
    this.frame.style.width = `${width}px`;
    this.frame.style.height = `${height}px`;
    this.frame.style.left = `${Math.round((clientWidth - width) / 2)}px`;
    this.frame.style.top = `${Math.round((clientHeight - height) / 2)}px`;
    this.applyZoom();
  }

  /** `scale` is at least 1; x and y (0 to 1) are the board's point at the centre of the frame. */
  setZoom(scale: number, x: number, y: number): void {
    this.zoom = { scale, x, y };
    this.applyZoom();
  }

  /** Limits the centre so that the frame stays within the board. */
  clampCentre(scale: number, centre: number): number {
    const half = 0.5 / scale;
    return Math.min(1 - half, Math.max(half, centre));
  }

  /** The part of the board that the zoom leaves in sight. */
  shownPart(): Box {
    const { scale, x, y } = this.zoom;
    const side = GRID / scale;
    return {
      x: this.clampCentre(scale, x) * GRID - side / 2,
      y: this.clampCentre(scale, y) * GRID - side / 2,
      w: side,
      h: side,
    };
  }

  toBoard(event: { clientX: number; clientY: number }): Point {
    return this.toBoardAll([event])[0]!;
  }

  toBoardAll(events: { clientX: number; clientY: number }[]): Point[] {
    const { left, top, width, height } = this.sheet.getBoundingClientRect();
    return events.map(({ clientX, clientY }) => ({
      x: ((clientX - left) / width) * GRID,
      y: ((clientY - top) / height) * GRID,
    }));
  }

  /** From a point of the board to its place within the container. */
  placeOf({ x, y }: Point): Point {
    const sheet = this.sheet.getBoundingClientRect();
    const host = this.host.getBoundingClientRect();
    return {
      x: sheet.left - host.left + (x / GRID) * sheet.width,
      y: sheet.top - host.top + (y / GRID) * sheet.height,
    };
  }

  /** Converts screen pixels to grid units. */
  pixelsToGrid(pixels: number): number {
    return (pixels / Math.max(1, this.frame.clientHeight * this.zoom.scale)) * GRID;
  }

  /** False on media controls and text boxes, which handle pointer events themselves. */
  isDrawingPlace(event: Event): boolean {
    const [target] = event.composedPath();
    return target === this.frame || target === this.sheet;
  }

  setCursor(image: CursorImage | undefined, fallback: string): void {
    const { cursor = fallback, url, x = 0, y = 0 } = image ?? {};
    this.frame.style.cursor = url ? `url(${JSON.stringify(url)}) ${x} ${y}, ${fallback}` : cursor;
  }

  destroy(): void {
    this.listeners.abort();
    this.canvases.destroy();
    this.frame.remove();
  }

  /** Moved to a screen of another scale, the window keeps its size, and the drawing needs other pixels. */
  private followScreen(): void {
    const scale = matchMedia(`(resolution: ${devicePixelRatio}dppx)`);
    const changed = () => {
      this.resize();
      this.followScreen();
    };
    scale.addEventListener('change', changed, { once: true, signal: this.listeners.signal });
  }

  private applyZoom(): void {
    const width = this.frame.clientWidth;
    const height = this.frame.clientHeight;
    const { scale } = this.zoom;
    const x = this.clampCentre(scale, this.zoom.x);
    const y = this.clampCentre(scale, this.zoom.y);
    this.sheet.style.setProperty('--zoom', String(scale));
    this.sheet.style.transform =
      scale === 1
        ? ''
        : `translate(${(0.5 - x * scale) * width}px, ${(0.5 - y * scale) * height}px) scale(${scale})`;
    this.canvases.resize({ width, height }, scale);
  }
}
