import type { Size } from '@common/geometry';
import { WINDOW_SIZES } from '@common/window-sizes';

/** Sizes and places of the shown picture, in pixels. Places are those of its centre in the box. */

export const MARGIN_PX = 24;
const AREA_SHARE = 0.9;
/** The part of the window that the picture may cover. */
export const AREA: Size = {
  width: WINDOW_SIZES.imgViewer.width,
  height: Math.floor(WINDOW_SIZES.imgViewer.height * AREA_SHARE),
};
/** The area without its margins: holds the whole picture at zoom 1. */
export const BOX: Size = { width: AREA.width - 2 * MARGIN_PX, height: AREA.height - 2 * MARGIN_PX };
export const MOST_ZOOM = 10;

export function fit({ width, height }: Size): Size {
  return BOX.height / height < BOX.width / width
    ? { width: (width * BOX.height) / height, height: BOX.height }
    : { width: BOX.width, height: (height * BOX.width) / width };
}

/** The next zoom in each direction; a step up and one down lead back to the same value. */
export function zoomed(zoom: number, direction: 'in' | 'out'): number {
  const [fine, medium] = direction === 'in' ? [zoom < 2, zoom < 5] : [zoom <= 2, zoom <= 5];
  const tenths = fine ? 1 : medium ? 5 : 10;
  return (Math.round(zoom * 10) + (direction === 'in' ? tenths : -tenths)) / 10;
}

/** Limits a dragged picture: a small one stays whole, a large one covers the area. */
export function limited(place: number, size: number, area: number): number {
  const [one, other] = [size / 2 - MARGIN_PX, area - size / 2 - MARGIN_PX];
  return Math.min(Math.max(place, Math.min(one, other)), Math.max(one, other));
}
