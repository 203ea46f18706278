import type { Point } from '../wire';
import { toGrid } from '../model/elements';
import { extendStroke } from '../model/apply';
import type { Tool, ToolHost } from './tool';

/** Others see the line grow at this pace; the first point leaves at once. */
const PART_MS = 50;
const POINTS_PER_PART = 200;
/** Closer points add nothing to the line but length to the messages. */
const LEAST_DISTANCE = 8;

interface Line {
  id: string;
  /** Coordinates that have left already. */
  sent: number;
  timer: ReturnType<typeof setInterval>;
}

export class Pen implements Tool {
  private line?: Line;

  constructor(private readonly host: ToolHost) {}

  down({ x, y }: Point): void {
    this.leave();
    const id = this.host.newElementId();
    const at = { x: toGrid(x), y: toGrid(y) };
    const { thickness, color } = this.host.brush;
    this.host.act({ action: 2, el: id, ...at, p: [at.x, at.y], w: thickness, c: color });
    this.line = { id, sent: 2, timer: setInterval(() => this.send(false), PART_MS) };
  }

  move(points: Point[]): void {
    const entry = this.line && this.host.state.elements.get(this.line.id);
    if (!entry || entry.element.kind !== 'stroke') return;
    const known = entry.element.points;
    let lastX = known.at(-2)!;
    let lastY = known.at(-1)!;
    const fresh: number[] = [];
    for (const point of points) {
      const x = toGrid(point.x);
      const y = toGrid(point.y);
      if (Math.hypot(x - lastX, y - lastY) < LEAST_DISTANCE) continue;
      fresh.push(x, y);
      lastX = x;
      lastY = y;
    }
    if (fresh.length === 0) return;
    extendStroke(entry.page, entry.element, fresh, false);
    this.host.surface.canvases.grow(entry.element);
  }

  up(at: Point): void {
    this.move([at]);
    this.leave();
  }

  leave(): void {
    const { line } = this;
    if (!line) return;
    this.send(true);
    clearInterval(line.timer);
    this.line = undefined;
    const entry = this.host.state.elements.get(line.id);
    if (!entry) return;
    extendStroke(entry.page, entry.element, [], true);
    this.host.surface.canvases.add(entry.element);
    this.host.remember({
      back: [{ action: 7, els: [line.id] }],
      again: [{ action: 8, els: [line.id] }],
    });
  }

  private send(end: boolean): void {
    const { line } = this;
    const element = line && this.host.state.elements.get(line.id)?.element;
    if (!line || element?.kind !== 'stroke') return;
    const { points } = element;
    while (line.sent < points.length || end) {
      const part = points.slice(line.sent, line.sent + POINTS_PER_PART * 2);
      line.sent += part.length;
      const isLast = end && line.sent >= points.length;
      const differences = part.map((value, index) => (index < 2 ? value : value - part[index - 2]!));
      this.host.tell({
        action: 2,
        el: line.id,
        x: points[line.sent - 2]!,
        y: points[line.sent - 1]!,
        p: differences,
        ...(isLast ? { end: 1 as const } : {}),
      });
      if (isLast) return;
    }
  }
}
