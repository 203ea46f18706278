/*
 * Assembles a stroke from parts that arrive in any order and reports what has to be painted.
 * `takePart` finds a part's place by its clock and has `extendStroke` insert the points and
 * enlarge the box; a whole part replaces all earlier ones, and later parts are ignored.
 */
import { unpackPoints } from '../wire';
import type { Change } from './changes';
import { boxAround, union, type StrokeElement, type StrokePart } from './elements';

/** Inserts points (x, y, x, y …), by default at the end. */
export function extendStroke(element: StrokeElement, points: number[], start = element.points.length): void {
  if (points.length === 0) return;
  // Not `push(...points)`: long strokes exceed the number of arguments.
  if (start === element.points.length) for (const value of points) element.points.push(value);
  else element.points = [...element.points.slice(0, start), ...points, ...element.points.slice(start)];
  const box = boxAround(points);
  element.natural = element.points.length === points.length ? box : union(element.natural, box);
  // After a move or resize only `natural` grows; the box that was set stays.
  if (!element.boxChanged) element.box = { ...element.natural };
}

/** Inserts a received part; parts may arrive in any order. */
export function takePart(element: StrokeElement, part: StrokePart, clock: number): Change[] {
  if (element.isWhole) return [];
  const wasFinished = element.finished;
  if (part.whole) {
    element.isWhole = true;
    if (wasFinished && element.points.length === part.p.length) return [];
    element.points = [];
    element.parts = [];
  }
  const points = unpackPoints(part.p);
  // `parts` is sorted by clock. With starts 0 (clock 3) and 6 (clock 9), a part of clock 5 with 4
  // values starts at 6 and moves the last one to 10.
  const later = element.parts.filter((known) => known.clock > clock);
  const start = later[0]?.start ?? element.points.length;
  for (const known of later) known.start += points.length;
  element.parts.splice(element.parts.length - later.length, 0, { clock, start });
  extendStroke(element, points, start);

  element.finished ||= part.end === 1;
  if (element.hidden) return [];
  if (wasFinished) return [{ kind: 'redraw', boardId: element.boardId }];
  return [element.finished ? { kind: 'added', element } : { kind: 'grown', element }];
}
