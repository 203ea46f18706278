/*
 * Turns a pointer drag into removals. down and move lay a dense path of points, take the
 * changeable elements that it touches and remove them at once through act. Their ids gather in
 * wiped until up or leave stores them as a single undo step.
 */
import type { Point } from '../wire';
import { touches } from '../model/hit';
import { removal } from '../sync/undo';
import type { Tool, ToolHost } from './tool';

/** Erases every element that it touches, as a whole. One drag is one undo step. */
export class Eraser implements Tool {
  private last?: Point;
  private wiped: string[] = [];

  constructor(private readonly host: ToolHost) {}

  down(at: Point): void {
    this.last = at;
    this.move([at]);
  }

  move(points: Point[]): void {
    // Moves without a down, or after leave, do nothing.
    if (!this.last) return;
    const { aspect } = this.host.surface;
    const reach = this.host.brush.thickness / 2;
    const path: Point[] = [];
    for (const point of points) {
      path.push(...between(this.last, point, reach));
      this.last = point;
    }
    const els = this.host
      .changeable()
      .filter((element) => path.some(({ x, y }) => touches(element, x, y, reach, aspect)))
      .map(({ id }) => id);
    if (els.length === 0) return;
    this.wiped.push(...els);
    this.host.act({ action: 7, els });
  }

  up(): void {
    this.leave();
  }

  leave(): void {
    this.last = undefined;
    if (this.wiped.length === 0) return;
    this.host.remember(removal(this.wiped));
    this.wiped = [];
  }
}

/** Interpolates between pointer events, so that fast moves skip no element. */
function between(from: Point, to: Point, step: number): Point[] {
  // The start is left out and the end included: from x 0 to 100 with step 30 gives 4 points, 25,
  // 50, 75 and 100. Without any distance there is still one point, so a plain click erases too.
  const count = Math.max(1, Math.ceil(Math.hypot(to.x - from.x, to.y - from.y) / Math.max(step, 20)));
  return Array.from({ length: count }, (_, index) => {
    const part = (index + 1) / count;
    return { x: from.x + (to.x - from.x) * part, y: from.y + (to.y - from.y) * part };
  });
}
