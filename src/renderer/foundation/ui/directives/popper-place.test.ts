/*
 * Checks on which side of a 26 px button a tip lands, including buttons too near an edge for the
 * wanted side.
 */
import { expect, test } from 'vitest';
import { popperPlace, type PopperPlacement } from './popper-place';

const TIP = { width: 157, height: 28 };
const PAGE = { width: 1093, height: 614 };

test.each<[PopperPlacement | undefined, left: number, top: number, side: string]>([
  [undefined, 600, 300, 'left'],
  [undefined, 113, 300, 'right'],
  [undefined, 20, 300, 'right'],
  ['top', 600, 300, 'above'],
  ['top', 600, 10, 'below'],
  ['bottom', 600, 300, 'below'],
  ['bottom', 600, 580, 'above'],
  ['bottomleft', 600, 580, 'above'],
])('a tip with the placement %s stands beside a button at %i, %i', (placement, left, top, side) => {
  // At top 10 the tip would start at 10 - 28 - 8 = -26, so it goes below. At left 113 it goes
  // right, because 113 is less than 157 + 8 + 4 = 169.
  const place = popperPlace(placement, { left, top, width: 26, height: 26 }, TIP, PAGE);
  const sides = {
    left: place.left + TIP.width < left,
    right: place.left > left + 26,
    above: place.top + TIP.height < top,
    below: place.top > top + 26,
  };
  // Exactly one side may match, so a tip that overlaps the button fails.
  expect(Object.entries(sides).filter(([, isThere]) => isThere)).toEqual([[side, true]]);
});
