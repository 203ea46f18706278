import type { Point } from '../wire';
import { toGrid } from '../model/elements';
import type { Tool, ToolHost } from './tool';

const PACE_MS = 100;

/** Shows the others where the pointer is. Works without the right to draw. */
export class Laser implements Tool {
  private last = 0;
  private waiting?: ReturnType<typeof setTimeout>;

  constructor(private readonly host: ToolHost) {}

  hover(at: Point): void {
    clearTimeout(this.waiting);
    const rest = this.last + PACE_MS - performance.now();
    if (rest > 0) {
      this.waiting = setTimeout(() => this.hover(at), rest);
      return;
    }
    this.last = performance.now();
    this.host.tell({ action: 13, x: toGrid(at.x), y: toGrid(at.y) });
  }

  move(points: Point[]): void {
    const at = points.at(-1);
    if (at) this.hover(at);
  }

  leave(): void {
    clearTimeout(this.waiting);
  }
}
