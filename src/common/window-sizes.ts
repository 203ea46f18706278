import type { Size } from './geometry';

const size = (width: number, height: number): Size => ({ width, height });

/** Window sizes in pixels that the main process and the pages agree on. */
export const WINDOW_SIZES = {
  entrance: size(800, 500),
  entranceBig: size(1200, 640),
  bigClass: size(1440, 810),
  bigClassLeast: size(1120, 630),
  memberList: size(452, 562),
  interaction: size(288, 785),
  windowSelect: size(800, 616),
  statusBar: size(622, 98),
  statusBarFolded: size(300, 40),
  /** Added to the status bar while it shows a question. */
  statusBarDialog: size(0, 98),
  publicClass: size(1440, 810),
  publicClassLeast: size(1120, 630),
  imgViewer: size(800, 519),
  h5Preview: size(375, 772),
  h5PreviewLeast: size(375, 568),
} as const;

/** Between windows side by side. */
export const WINDOW_GAP = 8;
/** Discussion and members are of use down to this height. */
export const LEAST_SUB_WINDOW_HEIGHT = 360;

/** The big class while its user shares the screen, by rows "x" videos in a row. */
export const FOLDED_BIG_CLASS_SIZES: Readonly<Record<string, Size>> = {
  '0x0': size(360, 90),
  '1x1': size(368, 247),
  '1x2': size(672, 229),
  '1x3': size(912, 211),
  '1x4': size(1024, 184),
  '1x5': size(1200, 175),
  '1x6': size(1334, 166),
  '1x7': size(1334, 148),
  '1x8': size(1408, 139),
  '1x9': size(1440, 130),
  ...Object.fromEntries(Array.from({ length: 9 }, (_, index) => [`2x${index + 1}`, size(1440, 220)])),
};
