/*
 * Checks which sides a dialog of 400 by 200 pixels leaves free when other windows lie over the
 * middle of the page.
 */
import { expect, test } from 'vitest';
import { freeSides } from './windows-above';

const DIALOG = { width: 400, height: 200 };
const page = (width: number) => ({ width, height: 768 });
const LIST = { x: 550, y: 183, width: 452, height: 562 };
const TALK = { x: 1010, y: 183, width: 288, height: 585 };
/**
 * Ends at y 90, above the centred dialog's top at (768 - 200) / 2 = 284, so it covers nothing of
 * it.
 */
const FACES = { x: 500, y: 0, width: 400, height: 90 };

// With LIST at 550 on 1366 pixels, the right side is 1366 - 550 + 8 = 824.
test.each([
  { above: [], width: 1366, sides: undefined },
  { above: [TALK, FACES], width: 1366, sides: undefined },
  { above: [LIST, TALK], width: 1366, sides: { left: 8, right: 824 } },
  { above: [{ ...LIST, x: 100 }], width: 1366, sides: { left: 560, right: 8 } },
  { above: [LIST, { ...TALK, x: -900 }], width: 1366, sides: { left: 8, right: 824 } },
  { above: [{ ...LIST, x: 300 }], width: 1100, sides: { left: 760, right: 8 } },
  { above: [{ ...LIST, x: 250 }], width: 900, sides: { left: 8, right: 658 } },
])('under $above.length windows on $width pixels a dialog leaves $sides free', ({ above, width, sides }) => {
  expect(freeSides(DIALOG, page(width), above)).toEqual(sides);
});
