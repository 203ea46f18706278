import {
  intersects,
  paintedBox,
  union,
  type BoardElement,
  type Box,
  type PaintedBox,
  type PictureElement,
  type StrokeElement,
} from '../model/elements';
import { areaOf, paintElement, type Sheet } from './paint';
import { PictureStore } from './pictures';

const LARGEST_SIDE_PIXELS = 4096;
/** Debounce of redrawing at a new zoom; until then the old pixels are scaled. */
const SHARPEN_MS = 150;

function isSettled(element: BoardElement): boolean {
  return !element.hidden && (element.kind !== 'stroke' || element.finished);
}

/**
 * Two canvases, one for finished elements, one for those being drawn or dragged. Changes are painted once per
 * animation frame, and only in the changed areas.
 */
export class Canvases {
  readonly settled = document.createElement('canvas');
  readonly live = document.createElement('canvas');
  readonly pictures = new PictureStore((url) => this.redrawPicture(url));
  /** In painting order. */
  private elements: () => readonly BoardElement[] = () => [];
  private sheet: Sheet = { width: 0, height: 0 };
  private pixelRatio = 1;
  private everything = true;
  private stale: PaintedBox[] = [];
  private additions: BoardElement[] = [];
  private readonly growing = new Set<StrokeElement>();
  private held: ReadonlySet<BoardElement> = new Set();
  private liveArea?: Box;
  private frame = 0;
  private sharpening?: ReturnType<typeof setTimeout>;

  constructor() {
    // A canvas is empty when the browser's graphics process has ended, as it may after a sleep.
    for (const canvas of [this.settled, this.live]) {
      canvas.addEventListener('contextrestored', () => this.redraw());
    }
  }

  /** Sizes in CSS pixels; `zoom` sharpens the picture when the sheet is magnified. */
  resize(sheet: Sheet, zoom: number): void {
    const largest = LARGEST_SIDE_PIXELS / Math.max(1, sheet.width, sheet.height);
    const pixelRatio = Math.min(devicePixelRatio * zoom, largest);
    const { width, height } = this.sheet;
    clearTimeout(this.sharpening);
    const isOtherSize = sheet.width !== width || sheet.height !== height;
    const isSharp = pixelRatio === this.pixelRatio;
    // With a full redraw pending there is nothing to debounce.
    if (isOtherSize || (!isSharp && this.everything)) this.adopt(sheet, pixelRatio);
    else if (!isSharp) {
      this.sharpening = setTimeout(() => this.adopt(sheet, pixelRatio), SHARPEN_MS);
    }
  }

  show(elements: () => readonly BoardElement[]): void {
    this.elements = elements;
    this.growing.clear();
    for (const element of elements()) {
      if (element.kind === 'stroke' && !element.finished) this.growing.add(element);
    }
    this.redraw();
  }

  grow(element: StrokeElement): void {
    this.growing.add(element);
    this.schedule();
  }

  add(element: BoardElement): void {
    if (element.kind === 'stroke') this.growing.delete(element);
    this.additions.push(element);
    this.schedule();
  }

  /** Elements being dragged by this user, drawn above all others until the next call. */
  hold(elements: BoardElement[]): void {
    this.held = new Set(elements);
    this.schedule();
  }

  /** Redraws these areas, by default the whole board. */
  redraw(areas?: PaintedBox[]): void {
    if (areas) this.stale.push(...areas);
    else this.everything = true;
    this.schedule();
  }

  destroy(): void {
    cancelAnimationFrame(this.frame);
    clearTimeout(this.sharpening);
    this.elements = () => [];
    this.pictures.close();
  }

  private adopt(sheet: Sheet, pixelRatio: number): void {
    this.sheet = sheet;
    this.pixelRatio = pixelRatio;
    for (const canvas of [this.settled, this.live]) {
      canvas.width = Math.round(sheet.width * pixelRatio);
      canvas.height = Math.round(sheet.height * pixelRatio);
    }
    this.pictures.fit(this.settled);
    this.redraw();
  }

  shownPictures(): PictureElement[] {
    return this.elements().filter(
      (element) => element.kind === 'picture' && !element.hidden,
    ) as PictureElement[];
  }

  private redrawPicture(url: string): void {
    const places = this.shownPictures().filter((picture) => picture.url === url);
    if (places.length > 0) this.redraw(places.map(paintedBox));
  }

  private schedule(): void {
    this.frame ||= requestAnimationFrame(() => {
      this.frame = 0;
      if (this.sheet.width === 0) return;
      this.paintSettled();
      this.paintLive();
    });
  }

  private paintSettled(): void {
    const context = this.settled.getContext('2d')!;
    const { additions, stale, everything } = this;
    this.additions = [];
    this.stale = [];
    this.everything = false;
    // All that leaves the page is painted over.
    if (everything || stale.length > 0) this.pictures.keep(this.shownPictures());
    if (everything) {
      this.repaint(context, { x: 0, y: 0, w: this.sheet.width, h: this.sheet.height });
      return;
    }
    // A new element that was begun earlier lies below existing ones, so its area is redrawn in order.
    const top = this.elements().slice(-additions.length);
    const isOnTop = stale.length === 0 && top.every((element, index) => element === additions[index]);
    if (isOnTop) {
      this.scale(context);
      for (const element of additions) paintElement(context, element, this.sheet, this.pictures.get);
      return;
    }
    const areas = [...stale, ...additions.map(paintedBox)].map((box) => areaOf(box, this.sheet));
    if (areas.length > 0) this.repaint(context, areas.reduce(union));
  }

  /** Rounds the area to whole pixels: partly covered ones would be painted twice and show as edges. */
  private repaint(context: CanvasRenderingContext2D, area: Box): void {
    const left = Math.floor(area.x * this.pixelRatio);
    const top = Math.floor(area.y * this.pixelRatio);
    const width = Math.ceil((area.x + area.w) * this.pixelRatio) - left;
    const height = Math.ceil((area.y + area.h) * this.pixelRatio) - top;
    context.save();
    context.resetTransform();
    context.beginPath();
    context.rect(left, top, width, height);
    context.clip();
    context.clearRect(left, top, width, height);
    this.scale(context);
    for (const element of this.elements()) {
      if (!isSettled(element) || this.held.has(element)) continue;
      if (!intersects(areaOf(paintedBox(element), this.sheet), area)) continue;
      paintElement(context, element, this.sheet, this.pictures.get);
    }
    context.restore();
  }

  private paintLive(): void {
    const elements = [...this.growing, ...this.held].filter(({ hidden }) => !hidden);
    if (elements.length === 0 && !this.liveArea) return;
    const context = this.live.getContext('2d')!;
    this.scale(context);
    if (this.liveArea) context.clearRect(this.liveArea.x, this.liveArea.y, this.liveArea.w, this.liveArea.h);
    this.liveArea = undefined;
    for (const element of elements) {
      paintElement(context, element, this.sheet, this.pictures.get);
      const area = areaOf(paintedBox(element), this.sheet);
      this.liveArea = this.liveArea ? union(this.liveArea, area) : area;
    }
  }

  private scale(context: CanvasRenderingContext2D): void {
    context.setTransform(this.pixelRatio, 0, 0, this.pixelRatio, 0, 0);
  }
}
