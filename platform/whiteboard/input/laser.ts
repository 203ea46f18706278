/*
 * Reports the pointer at a limited pace: the first position goes out at once, later ones wait for
 * the running timer, which takes only the newest.
 */
import type { Point } from '../wire';
import { toGrid } from '../model/elements';
import type { Tool, ToolHost } from './tool';

const PACE_MS = 100;

/** Sends the pointer's position to the others. Works without the right to draw. */
export class Laser implements Tool {
  private at?: Point;
  private timer?: ReturnType<typeof setTimeout>;

  constructor(private readonly host: ToolHost) {}

  hover(at: Point): void {
    this.at = at;
    if (!this.timer) this.point();
  }

  move(points: Point[]): void {
    this.hover(points.at(-1)!);
  }

  leave(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }

  private point(): void {
    const { at } = this;
    this.at = undefined;
    // Without a new position the timer ends here, and the next hover sends at once again. Moves at
    // 0, 30 and 60 ms send at 0 and 100 only.
    this.timer = at && setTimeout(() => this.point(), PACE_MS);
    if (at) this.host.tell({ action: 13, x: toGrid(at.x), y: toGrid(at.y) });
  }
}
