/*
 * Draws one shape per drag. down fixes the first corner, move works out the other and shows a
 * draft through canvases.hold, and up creates the real element with an undo step. Nothing is sent
 * before up, so leave can cancel by clearing both points and the draft.
 */
import type { Point } from '../wire';
import { boxAround, toGrid, type ShapeElement } from '../model/elements';
import { addition } from '../sync/undo';
import type { PointerStep, Tool, ToolHost } from './tool';

/** Draws lines, ovals and rectangles by dragging; Shift gives equal sides. */
export class ShapeTool implements Tool {
  private from?: Point;
  private to?: Point;

  constructor(
    private readonly host: ToolHost,
    private readonly shape: 4 | 5 | 6,
  ) {}

  down({ x, y }: Point): void {
    this.from = { x: toGrid(x), y: toGrid(y) };
    this.to = undefined;
  }

  move(points: Point[], event: PointerEvent): void {
    const point = points.at(-1);
    if (!this.from || !point) return;
    this.to = this.corner(this.from, point, event.shiftKey);
    this.host.surface.canvases.hold([this.draft(this.from, this.to)]);
  }

  up({ x, y, event }: PointerStep): void {
    this.move([{ x, y }], event);
    const { from, to } = this;
    // from and to are read before this, because leave clears them.
    this.leave();
    // A click or tiny drag makes no shape. Both sides must be under 20, so a level line of 300 by
    // 0 counts.
    if (!from || !to || (Math.abs(from.x - to.x) < 20 && Math.abs(from.y - to.y) < 20)) return;
    const id = this.host.newElementId();
    const { thickness, color, hasArrow } = this.host.brush;
    this.host.act({
      action: 3,
      el: id,
      shape: this.shape,
      from,
      endPoint: to,
      w: thickness,
      c: color,
      ...(this.shape === 4 && hasArrow ? { arrow: 1 as const } : {}),
    });
    this.host.remember(addition([id]));
  }

  leave(): void {
    this.from = undefined;
    this.to = undefined;
    this.host.surface.canvases.hold([]);
  }

  private corner(from: Point, point: Point, regular: boolean): Point {
    if (!regular) return { x: toGrid(point.x), y: toGrid(point.y) };
    const { aspect } = this.host.surface;
    // x is scaled by the aspect so that sides and angles share one measure; the results are
    // divided by it again.
    const width = (point.x - from.x) * aspect;
    const height = point.y - from.y;
    if (this.shape === 4) {
      const quarter = Math.PI / 4;
      // Snaps to steps of 45 degrees and keeps the length: with aspect 2, a drag of 200 by 100
      // measures 400 by 100, about 14 degrees, and becomes a level line about 206 grid units long.
      const angle = Math.round(Math.atan2(height, width) / quarter) * quarter;
      const length = Math.hypot(width, height);
      return {
        x: toGrid(from.x + (Math.cos(angle) * length) / aspect),
        y: toGrid(from.y + Math.sin(angle) * length),
      };
    }
    // The longer side sets both: with aspect 2, the same drag of 200 by 100 becomes 200 by 400
    // grid units, which measures 400 by 400.
    const side = Math.max(Math.abs(width), Math.abs(height));
    return {
      x: toGrid(from.x + (Math.sign(width) * side) / aspect),
      y: toGrid(from.y + Math.sign(height) * side),
    };
  }

  /**
   * Serves only the preview during the drag; up builds the real element from the same points and
   * brush.
   */
  private draft(from: Point, to: Point): ShapeElement {
    const { thickness, color, hasArrow } = this.host.brush;
    const box = boxAround([from.x, from.y, to.x, to.y]);
    return {
      id: '',
      boardId: '',
      owner: '',
      created: { clock: 0, instance: '' },
      hidden: false,
      natural: box,
      box,
      kind: 'shape',
      shape: this.shape,
      from,
      to,
      thickness,
      color,
      arrow: this.shape === 4 && hasArrow,
    };
  }
}
