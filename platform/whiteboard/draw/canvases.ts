import { intersects, type BoardElement, type Box, type StrokeElement } from '../model/elements';
import type { Page } from '../model/state';
import { areaOf, paintedArea, paintElement, type Sheet } from './paint';
import { PictureStore } from './pictures';

const LARGEST_SIDE_PIXELS = 4096;

/**
 * Two canvases: finished elements stand on one, strokes still in the hand on the other. All changes of
 * a frame are painted together, and only where something changed.
 */
export class Canvases {
  readonly settled = document.createElement('canvas');
  readonly live = document.createElement('canvas');
  private readonly pictures = new PictureStore(() => this.redraw());
  private page?: Page;
  private sheet: Sheet = { width: 0, height: 0 };
  private pixelRatio = 1;
  private everything = true;
  private areas: Box[] = [];
  private additions: BoardElement[] = [];
  private readonly growing = new Set<StrokeElement>();
  private liveArea?: Box;
  private draft?: BoardElement;
  private frame = 0;

  /** Sizes in CSS pixels; `zoom` sharpens the picture when the sheet is magnified. */
  resize(sheet: Sheet, zoom: number): void {
    const largest = LARGEST_SIDE_PIXELS / Math.max(1, sheet.width, sheet.height);
    const pixelRatio = Math.min(devicePixelRatio * zoom, largest);
    if (
      sheet.width === this.sheet.width &&
      sheet.height === this.sheet.height &&
      pixelRatio === this.pixelRatio
    ) {
      return;
    }
    this.sheet = sheet;
    this.pixelRatio = pixelRatio;
    for (const canvas of [this.settled, this.live]) {
      canvas.width = Math.round(sheet.width * pixelRatio);
      canvas.height = Math.round(sheet.height * pixelRatio);
    }
    this.redraw();
  }

  show(page: Page): void {
    this.page = page;
    this.growing.clear();
    for (const element of page.elements) {
      if (element.kind === 'stroke' && !element.finished && !element.hidden) this.growing.add(element);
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

  /** A shape that is still being drawn out; it belongs to nobody's board yet. */
  preview(draft: BoardElement | undefined): void {
    this.draft = draft;
    this.schedule();
  }

  /** Without an area (on the board's grid) the whole page. */
  redraw(area?: Box): void {
    if (area) this.areas.push(area);
    else this.everything = true;
    this.schedule();
  }

  reloadPictures(): void {
    this.pictures.retry();
    this.redraw();
  }

  /** Paints now what waits for the next frame. */
  flush(): void {
    cancelAnimationFrame(this.frame);
    this.frame = 0;
    if (!this.page || this.sheet.width === 0) return;
    this.paintSettled(this.page);
    this.paintLive();
  }

  destroy(): void {
    cancelAnimationFrame(this.frame);
    this.page = undefined;
    this.settled.remove();
    this.live.remove();
  }

  private schedule(): void {
    this.frame ||= requestAnimationFrame(() => this.flush());
  }

  private contextOf(canvas: HTMLCanvasElement): CanvasRenderingContext2D {
    const context = canvas.getContext('2d')!;
    context.setTransform(this.pixelRatio, 0, 0, this.pixelRatio, 0, 0);
    return context;
  }

  private paintSettled(page: Page): void {
    const context = this.contextOf(this.settled);
    const { additions, areas } = this;
    this.additions = [];
    this.areas = [];
    if (this.everything) {
      this.everything = false;
      this.repaint(context, page, { x: 0, y: 0, w: this.sheet.width, h: this.sheet.height });
      return;
    }
    // What others began earlier lies below what stands already; such places are painted anew in order.
    const top = page.elements.slice(-additions.length);
    const onTop = additions.length > 0 && top.every((element, index) => element === additions[index]);
    const stale = areas.map((area) => areaOf(area, 250, this.sheet));
    if (!onTop) stale.push(...additions.map((element) => paintedArea(element, this.sheet)));
    if (stale.length > 0) this.repaint(context, page, stale.reduce(union));
    if (onTop && stale.length === 0) {
      for (const element of additions) paintElement(context, element, this.sheet, this.pictures.get);
    } else if (onTop) {
      this.repaint(context, page, additions.map((element) => paintedArea(element, this.sheet)).reduce(union));
    }
  }

  private repaint(context: CanvasRenderingContext2D, page: Page, area: Box): void {
    context.save();
    context.beginPath();
    context.rect(area.x, area.y, area.w, area.h);
    context.clip();
    context.clearRect(area.x, area.y, area.w, area.h);
    for (const element of page.elements) {
      if (element.hidden || (element.kind === 'stroke' && !element.finished)) continue;
      if (!intersects(paintedArea(element, this.sheet), area)) continue;
      paintElement(context, element, this.sheet, this.pictures.get);
    }
    context.restore();
  }

  private paintLive(): void {
    if (this.growing.size === 0 && !this.liveArea && !this.draft) return;
    const context = this.contextOf(this.live);
    if (this.liveArea) {
      const { x, y, w, h } = this.liveArea;
      context.clearRect(x, y, w, h);
    }
    this.liveArea = undefined;
    for (const element of this.growing) if (element.hidden) this.growing.delete(element);
    for (const element of this.draft ? [...this.growing, this.draft] : this.growing) {
      paintElement(context, element, this.sheet, this.pictures.get);
      const area = paintedArea(element, this.sheet);
      this.liveArea = this.liveArea ? union(this.liveArea, area) : area;
    }
  }
}

function union(a: Box, b: Box): Box {
  const x = Math.min(a.x, b.x);
  const y = Math.min(a.y, b.y);
  return { x, y, w: Math.max(a.x + a.w, b.x + b.w) - x, h: Math.max(a.y + a.h, b.y + b.h) - y };
}
