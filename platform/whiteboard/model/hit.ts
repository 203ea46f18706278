/*
 * Decides whether a pointer position touches a board element. `touches` first rules out elements
 * whose current box is too far away, accepts text and pictures on that test alone, and otherwise
 * measures the distance to each segment of the outline. The outline follows moves and resizes,
 * because its points come from the current box or go through `placed`.
 */
import { placed, type BoardElement, type Box } from './elements';

/**
 * Projects the point onto the segment and clamps the position to its two ends; a segment without
 * length counts as its start, which avoids dividing by zero. For (5, 3) and a segment from (0, 0)
 * to (10, 0), `along` is 50 / 100 = 0.5 and the distance 3.
 */
function distanceToSegment(px: number, py: number, ax: number, ay: number, bx: number, by: number): number {
  const dx = bx - ax;
  const dy = by - ay;
  const length = dx * dx + dy * dy;
  const along = length === 0 ? 0 : Math.min(1, Math.max(0, ((px - ax) * dx + (py - ay) * dy) / length));
  return Math.hypot(px - ax - along * dx, py - ay - along * dy);
}

function nearBox({ x, y, w, h }: Box, px: number, py: number, reach: number): boolean {
  return px >= x - reach && px <= x + w + reach && py >= y - reach && py <= y + h + reach;
}

/** The element's outline as line segments, in grid units. */
function outline(element: BoardElement): number[] {
  if (element.kind === 'stroke') {
    const points: number[] = [];
    for (let index = 0; index < element.points.length; index += 2) {
      const point = placed(element, element.points[index]!, element.points[index + 1]!);
      points.push(point.x, point.y);
    }
    // A stroke of one point is doubled into a segment without length, since the loop in `touches`
    // needs four numbers to test anything.
    return points.length > 2 ? points : [...points, ...points];
  }
  const { x, y, w, h } = element.box;
  if (element.kind === 'shape' && element.shape === 4) {
    const from = placed(element, element.from.x, element.from.y);
    const to = placed(element, element.to.x, element.to.y);
    return [from.x, from.y, to.x, to.y];
  }
  if (element.kind === 'shape' && element.shape === 5) {
    const points: number[] = [];
    for (let step = 0; step <= 24; step += 1) {
      const angle = (step / 24) * 2 * Math.PI;
      points.push(x + (w / 2) * (1 + Math.cos(angle)), y + (h / 2) * (1 + Math.sin(angle)));
    }
    return points;
  }
  return [x, y, x + w, y, x + w, y + h, x, y + h, x, y];
}

/**
 * Whether a pointer of the given reach touches the element. `aspect` is the board's width by its
 * height: the grid's units are longer across than down.
 */
export function touches(element: BoardElement, x: number, y: number, reach: number, aspect: number): boolean {
  const half = 'thickness' in element ? element.thickness / 2 : 0;
  if (!nearBox(element.box, x, y, reach + half)) return false;
  if (element.kind === 'text' || element.kind === 'picture') return true;
  const line = outline(element);
  for (let index = 0; index + 3 < line.length; index += 2) {
    const distance = distanceToSegment(
      x * aspect,
      y,
      line[index]! * aspect,
      line[index + 1]!,
      line[index + 2]! * aspect,
      line[index + 3]!,
    );
    if (distance <= reach + half) return true;
  }
  return false;
}
