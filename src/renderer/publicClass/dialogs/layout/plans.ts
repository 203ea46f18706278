import type { Bounds } from '@common/geometry';
import { cameraStrip, LIVE_CANVAS } from '@common/live-picture';

const stripHeight = cameraStrip(1)[0]!.height;

/** The place of a board or screen below a row of faces. */
export const BELOW_STRIP: Bounds = {
  x: 0,
  y: stripHeight,
  width: LIVE_CANVAS.width,
  height: LIVE_CANVAS.height - stripHeight,
};
