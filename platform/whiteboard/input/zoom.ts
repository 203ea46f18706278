/*
 * Turns a press of the pointer into either one zoom step or a pan of the current page. `down`
 * stores where the press began, and `move` and `up` measure against that start rather than the
 * last event, so skipped moves add up to no error. Both outcomes reach the board through the
 * host's `setZoom`.
 */
import { GRID, type Point } from '../wire';
import { clampScale, type PointerStep, type Tool, type ToolHost } from './tool';

const CLICK_PIXELS = 4;
/** Interval of sending a drag's position; its end is always sent. */
const PACE_MS = 100;

/** A click zooms in at that point, with Alt out; dragging moves the board. */
export class ZoomTool implements Tool {
  /**
   * `sharedAt` is 0 while the press can still be a click; afterwards it holds the time of the last
   * shared position.
   */
  private grip?: { clientX: number; clientY: number; centreX: number; centreY: number; sharedAt: number };

  constructor(private readonly host: ToolHost) {}

  down({ event }: PointerStep): void {
    const { centreX, centreY } = this.host.state.page();
    this.grip = { clientX: event.clientX, clientY: event.clientY, centreX, centreY, sharedAt: 0 };
  }

  move(_points: Point[], event: PointerEvent): void {
    const { grip } = this;
    // Once a drag has begun, the distance is no longer tested, so coming back to the start doesn't
    // turn it into a click.
    if (!grip || (!grip.sharedAt && !this.isDrag(event))) return;
    const now = performance.now();
    const isDue = now - grip.sharedAt >= PACE_MS;
    if (isDue) grip.sharedAt = now;
    this.shift(event, isDue);
  }

  up({ x, y, event }: PointerStep): void {
    if (this.grip?.sharedAt) this.shift(event, true);
    else if (this.grip) this.step(event.altKey ? -1 : 1, { x, y });
    this.grip = undefined;
  }

  hover(_at: Point, event: PointerEvent): void {
    this.host.showCursor(event.altKey ? 'zoom-out' : 'zoom-in');
  }

  leave(): void {
    this.grip = undefined;
  }

  private isDrag({ clientX, clientY }: PointerEvent): boolean {
    return Math.hypot(clientX - this.grip!.clientX, clientY - this.grip!.clientY) > CLICK_PIXELS;
  }

  private shift({ clientX, clientY }: PointerEvent, isShared: boolean): void {
    const { scale } = this.host.state.page();
    const grip = this.grip!;
    const { width, height } = this.host.surface.sheet.getBoundingClientRect();
    // The centre is a fraction of the sheet and moves against the pointer: 200 pixels to the right
    // on a sheet 1000 wide lower it by 0.2.
    const x = grip.centreX - (clientX - grip.clientX) / width;
    const y = grip.centreY - (clientY - grip.clientY) / height;
    this.host.setZoom(scale, x, y, isShared);
  }

  private step(direction: 1 | -1, at: Point): void {
    const { scale, centreX, centreY } = this.host.state.page();
    const next = clampScale(scale + direction * this.host.zoomStep());
    if (next === scale) return;
    // The point under the pointer keeps its place.
    const keep = scale / next;
    const pointX = at.x / GRID;
    const pointY = at.y / GRID;
    // From scale 100 to 200 `keep` is 0.5: with the pointer at 0.3 and the centre at 0.5, the new
    // centre is 0.4.
    this.host.setZoom(next, pointX + (centreX - pointX) * keep, pointY + (centreY - pointY) * keep);
  }
}
