/*
 * Checks the window geometry with plain figures and no windows. Each table row gives the input and
 * the expected bounds or size, most of them chosen so that one branch or limit decides the result.
 * The expected figures are whole, because the functions cut fractions off.
 */
import { expect, test } from 'vitest';
import type { Bounds, Placement, Size } from '@common/geometry';
import {
  endOnScreen,
  fitBigClass,
  placeOverBigClass,
  resizeBigClass,
  resizePublicClass,
  sizeBesideOthers,
  standBelow,
  standBeside,
} from './geometry';

const size = (width: number, height: number): Size => ({ width, height });
const bounds = (x: number, y: number, width: number, height: number): Bounds => ({ x, y, width, height });

const LIST = size(452, 562);
/**
 * Exactly 16:9, so without black edges; its offset shows whether the area's own position is added.
 */
const EXACT = bounds(100, 50, 1600, 900);
/**
 * The 16:9 picture is 1600 wide here, which leaves 160 at either side.
 */
const WIDE = bounds(0, 0, 1920, 900);
/**
 * The picture is 900 high here, which leaves 50 above and below.
 */
const HIGH = bounds(0, 0, 1600, 1000);

// From the right, -20 gives 100 + 1600 - 452 - 20 = 1228. Zero counts from the far edge too, hence
// 1248. In the wide area the black edge is taken off as well: 1920 - 452 - 160 - 20 = 1288.
test.each<[string, Placement, Size, Bounds, Partial<Bounds>]>([
  ['centred without a place', {}, LIST, EXACT, bounds(674, 219, 452, 562)],
  ['centred between black edges', {}, LIST, WIDE, bounds(734, 169, 452, 562)],
  ['from the left and top', { x: 10, y: 20 }, LIST, EXACT, bounds(110, 70, 452, 562)],
  ['from the right and bottom', { x: -20, y: -30 }, LIST, EXACT, bounds(1228, 358, 452, 562)],
  ['at the very edge', { x: 0, y: 0 }, LIST, EXACT, bounds(1248, 388, 452, 562)],
  ['inside black edges at the sides', { x: -20, y: 1 }, LIST, WIDE, bounds(1288, 1, 452, 562)],
  ['inside black edges above and below', { x: 1, y: 1 }, LIST, HIGH, bounds(1, 51, 452, 562)],
  ['of its own size', { x: 1, y: 1, width: 300, height: 40 }, LIST, EXACT, bounds(101, 51, 300, 40)],
  ['higher than the class', { x: 1, y: 1 }, size(288, 1000), EXACT, bounds(101, 51, 288, 900)],
  [
    'measured from the screen',
    { x: -5, y: 7, boundsFollowBigClass: false },
    LIST,
    EXACT,
    bounds(-5, 7, 452, 562),
  ],
])('a sub-window %s', (_name, placement, usual, area, expected) => {
  expect(placeOverBigClass(placement, usual, area)).toEqual(expected);
});

const LAPTOP = bounds(0, 0, 1366, 728);
// The screen ends at 728, so a window at 183 keeps 545. At 700 only 28 would be left: the least
// height of 360 wins, and the window moves up to 368.
test.each([
  ['reaches beyond the screen', bounds(1022, 183, 288, 785), bounds(1022, 183, 288, 545)],
  ['fits', bounds(1022, 183, 288, 500), bounds(1022, 183, 288, 500)],
  ['begins near the end of the screen', bounds(1022, 700, 288, 785), bounds(1022, 368, 288, 360)],
])('a sub-window that %s ends on the screen', (_name, placed, expected) => {
  expect(endOnScreen(placed, LAPTOP)).toEqual(expected);
});

// With a gap of 8, the left place is 1022 - 8 - 452 = 562. Next to a window at 80 that would be
// off the screen, so the right one is taken: 80 + 288 + 8 = 376.
test.each([
  ['at the left of the other', bounds(858, 183, 452, 545), bounds(1022, 183, 288, 545), 562],
  ['at its right without room there', bounds(100, 183, 452, 545), bounds(80, 183, 288, 545), 376],
  ['where it is free', bounds(100, 183, 452, 545), bounds(1022, 183, 288, 545), 100],
])('a sub-window stands %s', (_name, placed, other, x) => {
  expect(standBeside(placed, other, LAPTOP)).toEqual({ ...placed, x });
});

// The faces end at 337, so below them starts at 345. That leaves 423 of 768, but only 269 of 614,
// less than the least height; there the window goes to the left, at 421 - 8 - 288 = 125.
test.each([
  ['below it', bounds(0, 0, 1366, 768), bounds(1078, 345, 288, 423)],
  ['beside it on a low screen', bounds(0, 0, 1093, 614), bounds(125, 218, 288, 396)],
])('a window whose top the faces would cover stands %s', (_name, screen, expected) => {
  const faces = bounds(screen.width - 672, 108, 672, 229);
  const placed = bounds(screen.width - 288, 218, 288, screen.height - 218);
  expect(standBelow(placed, faces, screen)).toEqual(expected);
});

// The side that is too long gives way: 1000 becomes 900 in height, 1920 becomes 1600 in width.
test.each([
  [size(1920, 1080), size(1920, 1080)],
  [size(1600, 1000), size(1600, 900)],
  [size(1920, 900), size(1600, 900)],
])('the big class fits %j as %j', (given, expected) => {
  expect(fitBigClass(given)).toEqual(expected);
});

// 85 % of 1366 is 1161, below the usual 1440. Of 1280 it is 1088, so the least width of 1120
// holds, unless the screen itself is narrower.
test.each([
  ['its usual size', size(1920, 1080), size(1440, 810)],
  ['a part of the screen', size(1366, 768), size(1161, 652)],
  ['its least size', size(1280, 720), size(1120, 630)],
  ['the screen, if that is smaller', size(1093, 614), size(1093, 614)],
])('a restored room has %s', (_name, screen, expected) => {
  expect(sizeBesideOthers(size(1440, 810), size(1120, 630), screen)).toEqual(expected);
});

// A changed width decides, even at a corner, where the height of 850 is ignored. At scale 1.5,
// 1500 by 843.75 becomes 1000 by 562.
test.each([
  ['right edge at scale 1.5', size(1440, 810), size(1500, 810), 1.5, size(1000, 562)],
  ['lower edge', size(1440, 810), size(1440, 900), 1, size(1600, 900)],
  ['corner', size(1440, 810), size(1600, 850), 1, size(1600, 900)],
])('the big class resized at its %s', (_name, before, resized, scale, expected) => {
  expect(resizeBigClass(before, resized, scale)).toEqual(expected);
});

/**
 * At the public class's ratio the height limits this area: 1010 allows a width of 1727.
 */
const SCREEN = size(1920, 1010);
// An unchanged side tells which one was dragged. When both differ, as with the first size, the
// result is fitted into the new one: 1440 would need a height of 842, so 810 decides and gives
// 1385.
test.each([
  ['wider', size(1440, 842), size(1500, 842), size(1500, 877)],
  ['higher', size(1440, 842), size(1440, 900), size(1539, 900)],
  ['at a corner', size(1440, 842), size(1500, 1000), size(1500, 877)],
  ['beyond the screen', size(1440, 842), size(1900, 842), size(1727, 1010)],
  ['below its least width', size(1440, 842), size(1440, 630), size(1120, 654)],
  ['for the first time', size(0, 0), size(1440, 810), size(1385, 810)],
])('the public class resized %s', (_name, before, resized, expected) => {
  expect(resizePublicClass(before, resized, SCREEN)).toEqual(expected);
});
