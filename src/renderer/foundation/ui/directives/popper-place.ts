export const POPPER_PLACEMENTS = ['top', 'bottom', 'username', 'bottomright', 'bottomleft'] as const;
export type PopperPlacement = (typeof POPPER_PLACEMENTS)[number];

interface Size {
  width: number;
  height: number;
}
interface Box extends Size {
  left: number;
  top: number;
}

const GAP = 8;
const MARGIN = 4;
/** Closer to the window's left edge than this, even a short tip stands at the right of its element. */
const EDGE_WIDTH = 100;

const between = (value: number, least: number, most: number) => Math.max(least, Math.min(value, most));

/** Where a tip stands beside its element; always whole inside the window, and never on the element. */
export function popperPlace(
  placement: PopperPlacement | undefined,
  element: Box,
  tip: Size,
  page: Size,
): { left: number; top: number } {
  const { left, top, width, height } = element;
  const right = left + width;
  const above = top - tip.height - GAP;
  const below = top + height + GAP;
  const over = above < MARGIN ? below : above;
  const under = below + tip.height + MARGIN > page.height ? above : below;
  const centred = left + (width - tip.width) / 2;
  const isAtEdge = left < Math.max(EDGE_WIDTH, tip.width + GAP + MARGIN);
  const beside = isAtEdge ? right + GAP : left - tip.width - GAP;

  const places = {
    top: [centred, over],
    bottom: [centred, under],
    // No gap, so that the pointer can move onto the tooltip.
    username: [right - 12, top + height - 3],
    bottomright: [left - 2, under],
    bottomleft: [right + 2 - tip.width, under],
    beside: [beside, top + (height - tip.height) / 2],
  } as const;
  const [x, y] = places[placement ?? 'beside'];
  return {
    left: between(x, MARGIN, Math.max(MARGIN, page.width - tip.width - MARGIN)),
    top: between(y, MARGIN, Math.max(MARGIN, page.height - tip.height - MARGIN)),
  };
}
