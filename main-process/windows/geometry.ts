import type { Bounds, Placement, Size } from '@common/geometry';
import { WINDOW_SIZES } from '@common/window-sizes';

/** Where windows go and how large they are. Pure: the shell's figures come in, new ones go out. */

const BIG_CLASS_RATIO = 16 / 9;
/** The live's picture with its bars. */
const PUBLIC_CLASS_RATIO = 1440 / 842;

/** Positive places count from the near edge, the others from the far one; `edge` is a black edge there. */
function along(start: number, length: number, own: number, edge: number, place: number): number {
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
  const x = placement.x ?? (area.width - width) / 2;
  const isTooHigh = usual.height >= area.height;
  const y = isTooHigh ? (area.height - height) / 2 : (placement.y ?? (area.height - height) / 2);
  return {
    x: along(area.x, area.width, width, sideEdge, x),
    y: along(area.y, area.height, height, topEdge, y),
    width: Math.trunc(width),
    height: Math.trunc(height),
  };
}

/** The largest 16:9 size within the given one. */
export function fitBigClass({ width, height }: Size): Size {
  const fitting = Math.trunc(width / BIG_CLASS_RATIO);
  return fitting > height
    ? { width: Math.trunc(height * BIG_CLASS_RATIO), height }
    : { width, height: fitting };
}

/** What a pull at the frame makes of the big class; systems that count in device pixels give their scale. */
export function pullBigClass(before: Size, pulled: Size, scaleFactor = 1): Size {
  const { width, height } =
    pulled.width !== before.width
      ? { width: pulled.width, height: pulled.width / BIG_CLASS_RATIO }
      : { width: pulled.height * BIG_CLASS_RATIO, height: pulled.height };
  return { width: Math.trunc(width / scaleFactor), height: Math.trunc(height / scaleFactor) };
}

/** The same for the public class, which stays usable and never outgrows the screen's free area. */
export function pullPublicClass(before: Size, pulled: Size, largest: Size): Size {
  const byWidth = (width: number): Size => ({ width, height: width / PUBLIC_CLASS_RATIO });
  const byHeight = (height: number): Size => ({ width: height * PUBLIC_CLASS_RATIO, height });
  const fit = ({ width, height }: Size): Size =>
    width / PUBLIC_CLASS_RATIO <= height ? byWidth(width) : byHeight(height);

  const limit = fit(largest);
  let size: Size;
  if (pulled.width > limit.width || pulled.height > limit.height) size = limit;
  else if (pulled.height === before.height) size = byWidth(pulled.width);
  else if (pulled.width === before.width) size = byHeight(pulled.height);
  else size = fit(pulled);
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
