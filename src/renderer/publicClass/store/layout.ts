import type { Bounds, Size } from '@common/geometry';
import { LIVE_CANVAS } from '@common/live-picture';

const WHOLE: Bounds = { x: 0, y: 0, ...LIVE_CANVAS };
const BESIDE: Size = { width: 519, height: 290 };
const BESIDE_TOP = 395;
const SHARED: Omit<Bounds, 'x'> = { y: 148, width: 1401, height: 784 };

/** Camera box and shared stream of one layout. */
interface Layout {
  camera: Bounds;
  shared: Bounds;
}

type LayoutRule = (camera: Size) => Layout;

const inCorner =
  (isRight: boolean, isBottom: boolean): LayoutRule =>
  ({ width, height }) => ({
    camera: {
      x: isRight ? LIVE_CANVAS.width - width : 0,
      y: isBottom ? LIVE_CANVAS.height - height : 0,
      width,
      height,
    },
    shared: WHOLE,
  });

/** By number: bottom right, bottom left, top left, top right, middle left, middle right. */
const LAYOUTS: LayoutRule[] = [
  inCorner(true, true),
  inCorner(false, true),
  inCorner(false, false),
  inCorner(true, false),
  () => ({ camera: { x: 0, y: BESIDE_TOP, ...BESIDE }, shared: { x: BESIDE.width, ...SHARED } }),
  () => ({ camera: { x: SHARED.width, y: BESIDE_TOP, ...BESIDE }, shared: { x: 0, ...SHARED } }),
];

/** Of a camera in a corner, as the layout dialog offers it. */
export const CAMERA_WIDTHS = { smallest: 192, largest: 960 } as const;
export const cameraOfWidth = (width: number): Size => ({ width, height: Math.round((width * 9) / 16) });

export const isLayoutOffered = (template: number, cameraWidth: number): boolean =>
  template in LAYOUTS && cameraWidth >= CAMERA_WIDTHS.smallest && cameraWidth <= CAMERA_WIDTHS.largest;

export function layoutOf(template: number, camera: Size): Layout {
  return (LAYOUTS[template] ?? LAYOUTS[0]!)(camera);
}
