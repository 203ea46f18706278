import type { Bounds, Size } from '@common/geometry';

/** Choosing a region of the display by the pointer. Pure: points and areas in, areas out. */

export interface Point {
  x: number;
  y: number;
}

type Handle = 'n' | 'e' | 's' | 'w' | 'ne' | 'se' | 'sw' | 'nw';
/** What the pointer does to the region when it is pressed. */
export type Grip = Handle | 'move' | 'draw';

const HANDLE_REACH = 10;

/** Where two lie close together the first one counts. */
export function handlesOf({ x, y, width, height }: Bounds): (Point & { name: Handle })[] {
  const [middleX, middleY, right, bottom] = [x + width / 2, y + height / 2, x + width, y + height];
  return [
    { name: 'n', x: middleX, y },
    { name: 'e', x: right, y: middleY },
    { name: 's', x: middleX, y: bottom },
    { name: 'w', x, y: middleY },
    { name: 'ne', x: right, y },
    { name: 'se', x: right, y: bottom },
    { name: 'sw', x, y: bottom },
    { name: 'nw', x, y },
  ];
}

export function gripAt(region: Bounds | undefined, { x, y }: Point): Grip {
  if (!region) return 'draw';
  const isNear = (handle: Point) =>
    Math.abs(handle.x - x) < HANDLE_REACH && Math.abs(handle.y - y) < HANDLE_REACH;
  const handle = handlesOf(region).find(isNear);
  if (handle) return handle.name;
  const isInside =
    x > region.x - HANDLE_REACH &&
    x < region.x + region.width + HANDLE_REACH &&
    y > region.y - HANDLE_REACH &&
    y < region.y + region.height + HANDLE_REACH;
  return isInside ? 'move' : 'draw';
}

/** The pointer never gets past the last pixel; there it means the edge behind it. */
export function pointWithin({ width, height }: Size, { x, y }: Point): Point {
  return {
    x: x >= width - 1 ? width : Math.max(0, x),
    y: y >= height - 1 ? height : Math.max(0, y),
  };
}

const limited = (value: number, most: number) => Math.min(Math.max(0, value), most);

function between(one: Point, other: Point): Bounds {
  return {
    x: Math.min(one.x, other.x),
    y: Math.min(one.y, other.y),
    width: Math.abs(one.x - other.x),
    height: Math.abs(one.y - other.y),
  };
}

/** The region for each place of a pointer that was pressed at `start`. */
export function beginDrag(
  grip: Grip,
  start: Point,
  screen: Size,
  region: Bounds = { ...start, width: 0, height: 0 },
): (pointer: Point) => Bounds {
  const { x, y, width, height } = region;
  if (grip === 'draw') return (pointer) => between(start, pointer);
  if (grip === 'move') {
    return (pointer) => ({
      ...region,
      x: limited(x + pointer.x - start.x, screen.width - width),
      y: limited(y + pointer.y - start.y, screen.height - height),
    });
  }
  // The side or corner on the other side stays where it is.
  const fixed = { x: grip.includes('w') ? x + width : x, y: grip.includes('n') ? y + height : y };
  const keepsWidth = grip === 'n' || grip === 's';
  const keepsHeight = grip === 'w' || grip === 'e';
  return (pointer) =>
    between(fixed, {
      x: keepsWidth ? x + width : pointer.x,
      y: keepsHeight ? y + height : pointer.y,
    });
}

const NEAR_EDGE = 40;
const LABEL_WIDTH = 96;
const TOOLBAR_WIDTH = 64;

/** Above the region, or in it when there is no room. */
export function labelPlace({ x, y }: Bounds, screen: Size): { left: number; top: number } {
  return { left: Math.min(x + 6, screen.width - LABEL_WIDTH), top: y < NEAR_EDGE ? y + 6 : y - 32 };
}

/** Below the region's right corner, or in it when there is no room. */
export function toolbarPlace(
  { x, y, width, height }: Bounds,
  screen: Size,
): { right: number; bottom: number } {
  const room = screen.height - y - height;
  return {
    right: Math.min(screen.width - width - x + 6, screen.width - TOOLBAR_WIDTH),
    bottom: room < NEAR_EDGE ? room + 6 : room - 32,
  };
}
