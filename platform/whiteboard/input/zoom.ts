import { GRID, type Point } from '../wire';
import type { PointerStep, Tool, ToolHost } from './tool';

const CLICK_PIXELS = 4;

/** A click comes nearer at that place (with Alt it goes away), dragging shifts the board, the wheel zooms. */
export class ZoomTool implements Tool {
  private grip?: { clientX: number; clientY: number; centreX: number; centreY: number; moved: boolean };

  constructor(private readonly host: ToolHost) {}

  down({ event }: PointerStep): void {
    const { centreX, centreY } = this.host.page();
    this.grip = { clientX: event.clientX, clientY: event.clientY, centreX, centreY, moved: false };
  }

  move(_points: Point[], event: PointerEvent): void {
    const { grip } = this;
    if (!grip) return;
    const dx = event.clientX - grip.clientX;
    const dy = event.clientY - grip.clientY;
    grip.moved ||= Math.hypot(dx, dy) > CLICK_PIXELS;
    const { scale } = this.host.page();
    if (!grip.moved || scale <= 100) return;
    const { width, height } = this.host.surface.sheet.getBoundingClientRect();
    this.host.setZoom(scale, grip.centreX - dx / width, grip.centreY - dy / height);
  }

  up({ x, y, event }: PointerStep): void {
    const { grip } = this;
    this.grip = undefined;
    if (grip && !grip.moved) this.step(event.altKey ? -1 : 1, { x, y });
  }

  wheel(event: WheelEvent): void {
    event.preventDefault();
    this.step(event.deltaY > 0 ? -1 : 1, this.host.surface.toBoard(event));
  }

  leave(): void {
    this.grip = undefined;
  }

  private step(direction: 1 | -1, at: Point): void {
    const { scale, centreX, centreY } = this.host.page();
    const next = scale + direction * this.host.zoomStep;
    // The point under the pointer stays there.
    const keep = scale / next;
    const pointX = at.x / GRID;
    const pointY = at.y / GRID;
    this.host.setZoom(next, pointX + (centreX - pointX) * keep, pointY + (centreY - pointY) * keep);
  }
}
