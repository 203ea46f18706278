import type { Bounds, Size } from '@common/geometry';

/** Place and scale of a picture behind a frame, which it always fills. */
export interface Cut {
  x: number;
  y: number;
  scale: number;
}

export const LARGEST_ZOOM = 4;

export const smallestScale = (frame: Size, picture: Size): number =>
  Math.max(frame.width / picture.width, frame.height / picture.height);

/** The nearest place at which nothing of the frame stays empty. */
export function fitted({ x, y, scale }: Cut, frame: Size, picture: Size): Cut {
  const least = smallestScale(frame, picture);
  const size = Math.min(Math.max(scale, least), least * LARGEST_ZOOM);
  const inside = (place: number, length: number, whole: number) =>
    Math.min(0, Math.max(length - whole * size, place));
  return {
    x: inside(x, frame.width, picture.width),
    y: inside(y, frame.height, picture.height),
    scale: size,
  };
}

/** Another scale around the middle of the frame. */
export function zoomed(cut: Cut, scale: number, frame: Size, picture: Size): Cut {
  const around = (place: number, length: number) => length / 2 - ((length / 2 - place) / cut.scale) * scale;
  return fitted({ x: around(cut.x, frame.width), y: around(cut.y, frame.height), scale }, frame, picture);
}

/** The visible part, in pixels of the picture. */
export const partOf = ({ x, y, scale }: Cut, frame: Size): Bounds => ({
  x: (0 - x) / scale,
  y: (0 - y) / scale,
  width: frame.width / scale,
  height: frame.height / scale,
});
