import { GRID, type Extent, type Point } from '../wire';

export interface Box extends Point, Extent {}

/** Orders concurrent changes the same way for everybody: first the clock, then the instance. */
export interface Stamp {
  clock: number;
  instance: string;
}

export function isLater(stamp: Stamp, than: Stamp | undefined): boolean {
  if (!than) return true;
  if (stamp.clock !== than.clock) return stamp.clock > than.clock;
  return stamp.instance > than.instance;
}

interface ElementBase {
  id: string;
  owner: string;
  created: Stamp;
  hidden: boolean;
  visibilityChanged?: Stamp;
  placementChanged?: Stamp;
  /** The box as drawn first; `box` is where it stands now. */
  natural: Box;
  box: Box;
}

export interface StrokeElement extends ElementBase {
  kind: 'stroke';
  /** x, y, x, y … on the grid. */
  points: number[];
  thickness: number;
  color: string;
  finished: boolean;
}

export interface ShapeElement extends ElementBase {
  kind: 'shape';
  shape: 4 | 5 | 6;
  from: Point;
  to: Point;
  thickness: number;
  color: string;
  arrow: boolean;
}

export interface TextElement extends ElementBase {
  kind: 'text';
  text: string;
  /** Height of a line on the grid. */
  size: number;
  color: string;
}

export interface PictureElement extends ElementBase {
  kind: 'picture';
  url: string;
}

export type BoardElement = StrokeElement | ShapeElement | TextElement | PictureElement;

/** Lines are as typed, so a text's extent follows from its characters alone and is the same everywhere. */
export const TEXT_LINE_HEIGHT = 1.3;

export function boxAround(points: readonly number[]): Box {
  let left = Infinity;
  let top = Infinity;
  let right = -Infinity;
  let bottom = -Infinity;
  for (let index = 0; index < points.length; index += 2) {
    const x = points[index]!;
    const y = points[index + 1]!;
    if (x < left) left = x;
    if (x > right) right = x;
    if (y < top) top = y;
    if (y > bottom) bottom = y;
  }
  return { x: left, y: top, w: right - left, h: bottom - top };
}

export function grow(box: Box, x: number, y: number): Box {
  const left = Math.min(box.x, x);
  const top = Math.min(box.y, y);
  return {
    x: left,
    y: top,
    w: Math.max(box.x + box.w, x) - left,
    h: Math.max(box.y + box.h, y) - top,
  };
}

export function intersects(a: Box, b: Box): boolean {
  return a.x <= b.x + b.w && b.x <= a.x + a.w && a.y <= b.y + b.h && b.y <= a.y + a.h;
}

/** Maps a point of the element as drawn to where it stands now. */
export function placed(element: BoardElement, x: number, y: number): Point {
  const { natural, box } = element;
  return {
    x: box.x + (x - natural.x) * (natural.w > 0 ? box.w / natural.w : 1),
    y: box.y + (y - natural.y) * (natural.h > 0 ? box.h / natural.h : 1),
  };
}

export function toGrid(value: number): number {
  return Math.round(Math.min(GRID, Math.max(0, value)));
}
