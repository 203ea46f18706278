/*
 * Draws a freehand stroke and sends it in parts while it grows. down creates the element through
 * act and keeps the one found in the state; move extends it locally and sends at once or by timer;
 * leave finishes it, sends the rest and stores one undo step.
 */
import { packPoints, type Point } from '../wire';
import { toGrid, type StrokeElement } from '../model/elements';
import { extendStroke } from '../model/strokes';
import { addition } from '../sync/undo';
import type { Tool, ToolHost } from './tool';

const POINTS_PER_PART = 200;
/** Closer points are dropped to shorten the messages. */
const LEAST_DISTANCE = 8;

interface Line {
  element: StrokeElement;
  /** Number of coordinates already sent. */
  sent: number;
  sentAt: number;
  timer?: ReturnType<typeof setTimeout>;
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
    const element = this.host.state.drawings.find(id);
    // The first point went out with act, so its two coordinates count as sent.
    if (element?.kind === 'stroke') this.line = { element, sent: 2, sentAt: performance.now() };
  }

  move(points: Point[]): void {
    const { line } = this;
    if (!line) return;
    const known = line.element.points;
    let lastX = known.at(-2)!;
    let lastY = known.at(-1)!;
    const fresh: number[] = [];
    for (const point of points) {
      const x = toGrid(point.x);
      const y = toGrid(point.y);
      // Measured from the last point kept, so slow movement adds up until it counts.
      if (Math.hypot(x - lastX, y - lastY) < LEAST_DISTANCE) continue;
      fresh.push(x, y);
      lastX = x;
      lastY = y;
    }
    if (fresh.length === 0) return;
    extendStroke(line.element, fresh);
    this.host.surface.canvases.grow(line.element);
    // With an interval of 100 ms and the last message 30 ms ago, new points wait 70 ms; those that
    // follow meanwhile join the same timer.
    const rest = line.sentAt + this.host.strokeInterval - performance.now();
    if (rest <= 0) this.send(line);
    else line.timer ??= setTimeout(() => this.send(line), rest);
  }

  up(at: Point): void {
    this.move([at]);
    this.leave();
  }

  leave(): void {
    const { line } = this;
    if (!line) return;
    this.line = undefined;
    // Must be set before send, which adds the end mark only to a finished stroke.
    line.element.finished = true;
    this.send(line);
    this.host.surface.canvases.add(line.element);
    this.host.remember(addition([line.element.id]));
  }

  private send(line: Line): void {
    clearTimeout(line.timer);
    line.timer = undefined;
    line.sentAt = performance.now();
    const { id, points, finished } = line.element;
    // Runs at least once, so a finished stroke sends its end mark even with no points left. 500
    // unsent coordinates go as parts of 400 and 100.
    do {
      const part = points.slice(line.sent, line.sent + POINTS_PER_PART * 2);
      line.sent += part.length;
      this.host.tell({
        action: 2,
        el: id,
        x: points[line.sent - 2]!,
        y: points[line.sent - 1]!,
        p: packPoints(part),
        ...(finished && line.sent === points.length ? { end: 1 as const } : {}),
      });
    } while (line.sent < points.length);
  }
}
