import { GRID, type DrawingAction, type Extent, type Point, type Stamp } from '../wire';

export interface Box extends Point, Extent {}

export type StrokePart = Extract<DrawingAction, { action: 2 }>;

/** Changes to an element, which may arrive before the element itself. */
export interface Overrides {
  hidden?: boolean;
  hiddenChanged?: Stamp;
  /** Set once it has been moved or resized. */
  box?: Box;
  boxChanged?: Stamp;
  /** Parts of a stroke that arrived before its first one. */
  early?: { action: StrokePart; clock: number }[];
}

interface ElementBase extends Overrides {
  id: string;
  boardId: string;
  owner: string;
  created: Stamp;
  hidden: boolean;
  /** The original box, before any move or resize. */
  natural: Box;
  box: Box;
}

export interface StrokeElement extends ElementBase {
  kind: 'stroke';
  /** x, y, x, y … on the grid. */
  points: number[];
  /** Start index of each received part, so that late parts can be inserted in order. */
  parts: { clock: number; start: number }[];
  thickness: number;
  color: string;
  finished: boolean;
  /** Merged in the history: parts that still arrive are duplicates. */
  isWhole: boolean;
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

interface TextElement extends ElementBase {
  kind: 'text';
  text: string;
  /** Height of the letters on the grid. */
  size: number;
  color: string;
}

export interface PictureElement extends ElementBase {
  kind: 'picture';
  url: string;
}

export type BoardElement = StrokeElement | ShapeElement | TextElement | PictureElement;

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

export function union(a: Box, b: Box): Box {
  const x = Math.min(a.x, b.x);
  const y = Math.min(a.y, b.y);
  return { x, y, w: Math.max(a.x + a.w, b.x + b.w) - x, h: Math.max(a.y + a.h, b.y + b.h) - y };
}

export function intersects(a: Box, b: Box): boolean {
  return a.x <= b.x + b.w && b.x <= a.x + a.w && a.y <= b.y + b.h && b.y <= a.y + a.h;
}

/** Bounding box with a margin for the line's width, the arrow or another machine's font. */
export interface PaintedBox {
  box: Box;
  margin: number;
}

export function paintedBox(element: BoardElement): PaintedBox {
  const margin = element.kind === 'text' ? element.size : 'thickness' in element ? element.thickness * 4 : 0;
  return { box: { ...element.box }, margin };
}

/** Maps a point of the original element to its current box. */
export function placed({ natural, box }: BoardElement, x: number, y: number): Point {
  return {
    x: box.x + (x - natural.x) * (natural.w > 0 ? box.w / natural.w : 1),
    y: box.y + (y - natural.y) * (natural.h > 0 ? box.h / natural.h : 1),
  };
}

export function toGrid(value: number): number {
  return Math.round(Math.min(GRID, Math.max(0, value)));
}
