import type { Point } from '../wire';
import { touches } from '../model/hit';
import type { Tool, ToolHost } from './tool';

const ERASER_THICKNESS = 150;

/** Wipes whole elements that it passes over. One stroke of the hand is one step to undo. */
export class Eraser implements Tool {
  private active = false;
  private wiped: string[] = [];

  constructor(private readonly host: ToolHost) {}

  down(at: Point): void {
    this.active = true;
    this.move([at]);
  }

  move(points: Point[]): void {
    if (!this.active) return;
    const { aspect } = this.host.surface;
    const hit = this.host
      .page()
      .elements.filter(
        (element) =>
          !element.hidden &&
          this.host.mayChange(element) &&
          points.some(({ x, y }) => touches(element, x, y, ERASER_THICKNESS / 2, aspect)),
      )
      .map(({ id }) => id);
    if (hit.length === 0) return;
    this.wiped.push(...hit);
    this.host.act({ action: 7, els: hit });
  }

  up(): void {
    this.leave();
  }

  leave(): void {
    this.active = false;
    if (this.wiped.length === 0) return;
    const els = this.wiped;
    this.wiped = [];
    this.host.remember({ back: [{ action: 8, els }], again: [{ action: 7, els }] });
  }
}
