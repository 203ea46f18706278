import type { Bounds } from '@common/geometry';
import { FOLDED_BIG_CLASS_SIZES, WINDOW_GAP, WINDOW_SIZES } from '@common/window-sizes';

const TOAST_LINE = 48;
/** Icon and margins of a toast. */
const TOAST_EDGES = 72;
const CHARACTER = 12;
/** Latin letters and figures are narrower. */
const NARROW_CHARACTER = 7;

/** Heights of what stays until it is answered, or over. */
export const LONG_TOASTS = {
  cutOffState: 50,
  delayTipState: 98,
  resumeToastState: 50,
  handUpToastState: 50,
} as const;
export type LongToast = keyof typeof LONG_TOASTS;

interface BarContent {
  isUnfolded: boolean;
  /** Text of a passing toast; "" without one. */
  toast: string;
  longToasts: readonly LongToast[];
}

function toastHeight(text: string, width: number): number {
  const length = [...text].reduce((sum, one) => sum + (one > '\u2E7F' ? CHARACTER : NARROW_CHARACTER), 0);
  return TOAST_LINE * Math.ceil(length / (width - TOAST_EDGES));
}

/** A face stands at the screen's right edge, as high as a question in the bar. */
const FACE_SPACE = FOLDED_BIG_CLASS_SIZES['1x1']!.width + WINDOW_GAP;

/**
 * At the middle of the screen's upper edge, or as near to it as a face allows, and as high as what it shows. The whole
 * bar stays on a small screen.
 */
export function barBounds({ isUnfolded, toast, longToasts }: BarContent, screenWidth: number): Bounds {
  const { width, height } = isUnfolded ? WINDOW_SIZES.statusBar : WINDOW_SIZES.statusBarFolded;
  const base = longToasts.length > 0 ? WINDOW_SIZES.statusBarDialog.height : height;
  const below = longToasts.reduce((sum, name) => sum + LONG_TOASTS[name], 0);
  return {
    x: Math.max(0, Math.min(Math.round((screenWidth - width) / 2), screenWidth - FACE_SPACE - width)),
    y: 0,
    width,
    height: base + toastHeight(toast, width) + below,
  };
}

/** The choice of another source: in the middle of the screen, as far as the bar leaves room for it. */
export function pickerPlace(): { x: number; y: number } {
  const { width, height } = WINDOW_SIZES.windowSelect;
  return {
    x: Math.round((screen.width - width) / 2),
    y: Math.max(Math.round((screen.height - height) / 2), WINDOW_SIZES.statusBar.height + WINDOW_GAP),
  };
}
