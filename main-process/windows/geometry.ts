import type { Bounds, Placement, Size } from '@common/geometry';
import {
  LEAST_SUB_WINDOW_HEIGHT as LEAST_HEIGHT,
  WINDOW_GAP as GAP,
  WINDOW_SIZES,
} from '@common/window-sizes';

/** Where windows go and how large they are. Pure: the shell's figures come in, new ones go out. */

const BIG_CLASS_RATIO = 16 / 9;
/** The live's picture with its bars. */
const PUBLIC_CLASS_RATIO = 1440 / 842;

/** Of the screen's width and height. */
const RESTORED_SHARE = 0.85;

/**
 * Positive places count from the near edge, the others from the far one; `edge` is a black edge there. Without a place:
 * in the middle.
 */
function along(start: number, length: number, own: number, edge: number, place?: number): number {
  if (place === undefined) return Math.trunc(start + (length - own) / 2);
  const whole = Math.trunc(place);
  return Math.trunc(whole > 0 ? start + whole + edge : start + length - own - edge + whole);
}

/** Bounds of a sub-window over the 16:9 picture in the big class's content area. */
export function placeOverBigClass(placement: Placement, usual: Size, area: Bounds): Partial<Bounds> {
  const width = placement.width || usual.width;
  if (placement.boundsFollowBigClass === false) {
    return { x: placement.x, y: placement.y, width, height: placement.height || usual.height };
  }
  const height = placement.height || Math.min(usual.height, area.height);
  const isWide = area.width / area.height > BIG_CLASS_RATIO;
  const sideEdge = isWide ? Math.trunc((area.width - area.height * BIG_CLASS_RATIO) / 2) : 0;
  const topEdge = isWide ? 0 : Math.trunc((area.height - area.width / BIG_CLASS_RATIO) / 2);
  return {
    x: along(area.x, area.width, width, sideEdge, placement.x),
    y: along(area.y, area.height, height, topEdge, placement.y),
    width: Math.trunc(width),
    height: Math.trunc(height),
  };
}

/**
 * Ends with the screen, as far as its least height allows: what is written at the window's lower end would lie out
 * of reach.
 */
export function endOnScreen(bounds: Bounds, screen: Bounds): Bounds {
  const end = screen.y + screen.height;
  const height = Math.min(bounds.height, Math.max(end - bounds.y, LEAST_HEIGHT));
  return { ...bounds, y: Math.max(screen.y, Math.min(bounds.y, end - height)), height };
}

const isClearOf = (bounds: Bounds, other: Bounds): boolean =>
  bounds.x >= other.x + other.width ||
  bounds.x + bounds.width <= other.x ||
  bounds.y >= other.y + other.height ||
  bounds.y + bounds.height <= other.y;

/** Beside another window that it would cover: at its left, else at its right, where the screen has room. */
export function standBeside(bounds: Bounds, other: Bounds, screen: Bounds): Bounds {
  if (isClearOf(bounds, other)) return bounds;
  const left = other.x - GAP - bounds.width;
  const right = other.x + other.width + GAP;
  if (left >= screen.x) return { ...bounds, x: left };
  return right + bounds.width <= screen.x + screen.width ? { ...bounds, x: right } : bounds;
}

/** Below another window that it would cover. On a screen too low for that: beside it, where there is room. */
export function standBelow(bounds: Bounds, other: Bounds, screen: Bounds): Bounds {
  if (isClearOf(bounds, other)) return bounds;
  const y = other.y + other.height + GAP;
  const below = { ...bounds, y, height: Math.min(bounds.height, screen.y + screen.height - y) };
  if (below.height >= LEAST_HEIGHT) return below;
  const beside = standBeside(bounds, other, screen);
  return isClearOf(beside, other) ? beside : below;
}

/**
 * A room's size while it is not maximised: clearly smaller than the screen, as far as its least size allows. Else
 * nothing would seem to happen when it is restored.
 */
export function sizeBesideOthers(usual: Size, least: Size, screen: Size): Size {
  const along = (side: keyof Size) =>
    Math.min(
      screen[side],
      Math.max(least[side], Math.min(usual[side], Math.trunc(screen[side] * RESTORED_SHARE))),
    );
  return { width: along('width'), height: along('height') };
}

/** The largest 16:9 size within the given one. */
export function fitBigClass({ width, height }: Size): Size {
  const fitting = Math.trunc(width / BIG_CLASS_RATIO);
  return fitting > height
    ? { width: Math.trunc(height * BIG_CLASS_RATIO), height }
    : { width, height: fitting };
}

/**
 * Size of the big class after its user has resized it, with the aspect ratio kept. Systems that count in
 * device pixels give their scale.
 */
export function resizeBigClass(before: Size, resized: Size, scaleFactor = 1): Size {
  const { width, height } =
    resized.width !== before.width
      ? { width: resized.width, height: resized.width / BIG_CLASS_RATIO }
      : { width: resized.height * BIG_CLASS_RATIO, height: resized.height };
  return { width: Math.trunc(width / scaleFactor), height: Math.trunc(height / scaleFactor) };
}

/** The same for the public class, between its minimum size and the work area. */
export function resizePublicClass(before: Size, resized: Size, largest: Size): Size {
  const byWidth = (width: number): Size => ({ width, height: width / PUBLIC_CLASS_RATIO });
  const byHeight = (height: number): Size => ({ width: height * PUBLIC_CLASS_RATIO, height });
  const fit = ({ width, height }: Size): Size =>
    width / PUBLIC_CLASS_RATIO <= height ? byWidth(width) : byHeight(height);

  const limit = fit(largest);
  let size: Size;
  if (resized.width > limit.width || resized.height > limit.height) size = limit;
  else if (resized.height === before.height) size = byWidth(resized.width);
  else if (resized.width === before.width) size = byHeight(resized.height);
  else size = fit(resized);
  const leastWidth = Math.min(WINDOW_SIZES.publicClassLeast.width, limit.width);
  if (size.width < leastWidth) size = byWidth(leastWidth);
  return { width: Math.trunc(size.width), height: Math.trunc(size.height) };
}

/** Centred over another window. */
export function centreOver(below: Bounds, size: Size): { x: number; y: number } {
  return {
    x: Math.trunc(below.x + (below.width - size.width) / 2),
    y: Math.trunc(below.y + (below.height - size.height) / 2),
  };
}
