import type { CursorImage } from '@platform/whiteboard';

/**
 * Pointers of the board's tools, drawn here so that they are there at once. Eraser and laser work where their upper left
 * corner is, so rubber and dot lie there.
 */

const drawing = (size: number, shapes: string) =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="0 0 ${size} ${size}">${shapes}</svg>`,
  )}`;

const image = (url: string, x = 0, y = 0): CursorImage => ({ cursor: 'url', url, x, y });

const cross = (stroke: string, width: number) =>
  `<path d="M8 1v5M8 10v5M1 8h5M10 8h5" stroke="${stroke}" stroke-width="${width}" stroke-linecap="round"/>`;
const PEN = image(drawing(16, cross('#fff', 3) + cross('#1b1e26', 1.4)), 8, 8);
const ERASER = image(
  drawing(
    24,
    '<path d="m1 1 9 1 11 11-8 8L2 10z" fill="#fff" stroke="#1b1e26" stroke-width="1.4" stroke-linejoin="round"/><path d="m15 7-8 8" stroke="#1b1e26" stroke-width="1.4"/>',
  ),
);
const LASER = image(
  drawing(
    24,
    '<path d="m5 5 13 13" stroke="#1b1e26" stroke-width="6" stroke-linecap="round"/><path d="m6 6 12 12" stroke="#fff" stroke-width="3.4" stroke-linecap="round"/><circle cx="2.5" cy="2.5" r="3" fill="#ff2700"/>',
  ),
);
const glass = (sign: string) =>
  image(
    drawing(
      24,
      `<g fill="none" stroke="#fff" stroke-width="4"><circle cx="10" cy="10" r="7"/><path d="m15 15 6 6"/></g><g fill="none" stroke="#1b1e26" stroke-width="2" stroke-linecap="round"><circle cx="10" cy="10" r="7" fill="#fff"/><path d="m15 15 6 6${sign}"/></g>`,
    ),
    10,
    10,
  );

export const ZOOM_IN = glass('M7 10h6M10 7v6');
export const ZOOM_OUT = glass('M7 10h6');
export const USUAL: CursorImage = { cursor: 'default' };
const TEXT: CursorImage = { cursor: 'text' };

/** By the tool's number; those without a row keep the usual pointer. */
export const TOOL_CURSORS: Record<number, CursorImage> = {
  1: PEN,
  2: ERASER,
  3: LASER,
  4: PEN,
  5: PEN,
  6: PEN,
  11: TEXT,
};
