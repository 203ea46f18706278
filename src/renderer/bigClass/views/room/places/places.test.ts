/*
 * Checks the pure arithmetic of places: a tile's rectangle turned into percentages and back, the
 * border between strip and board, resizing, and the grid's cells. Except for the grid, the cases
 * lean on `small`, whose body starts at 150 and whose space between the bars runs from 68 to 1052.
 */
import { expect, test } from 'vitest';
import { fromDragData, gridCell, isInStrip, resize, toDragData, type Rect, type RoomAreas } from './places';

const rect = (left: number, top: number, width: number, height: number): Rect => ({
  left,
  top,
  width,
  height,
});
/** A window of 1120 × 630 and one of another shape. */
const small: RoomAreas = {
  room: rect(0, 0, 1120, 630),
  body: rect(0, 150, 1120, 480),
  board: rect(68, 166, 984, 447),
};
const tall: RoomAreas = {
  room: rect(0, 0, 1440, 900),
  body: rect(0, 180, 1440, 720),
  board: rect(68, 244, 1304, 593),
};

const partOfBoard = (tile: Rect, { board }: RoomAreas) =>
  [
    (tile.left - board.left) / board.width,
    (tile.top - board.top) / board.height,
    tile.width / board.width,
    tile.height / board.height,
  ].map((part) => part.toFixed(2));

test('a video covers the same part of the board in windows of different shapes', () => {
  const tile = rect(400, 300, 400, 225);
  const text = JSON.stringify(toDragData(tile, small));
  // In `small` the tile starts 332 px into a board 984 px wide, 0.34 of it; in `tall` that is near
  // 508 px.
  expect(partOfBoard(fromDragData(text, tall)!, tall)).toEqual(partOfBoard(tile, small));
});

test('places of clients that tell only the part of the room are understood, and others refused', () => {
  // Without `board` the reader falls back to the part of the room, less a bar of 40 px: (400 - 40)
  // / 1080 is 33.33%.
  const { board: _board, ...known } = toDragData(rect(400, 300, 400, 225), small);
  expect(known).toMatchObject({ x: '33.33%', y: '31.25%', w: '37.04%', left: '33.33%', top: '47.62%' });
  const placed = fromDragData(JSON.stringify(known), small)!;
  expect(Object.values(placed).map(Math.round)).toEqual([400, 300, 400, 225]);
  for (const text of ['{}', 'null', 'no JSON', '{"left":"1%","top":"1%","width":"x","height":"-5%"}']) {
    expect(fromDragData(text, small)).toBeUndefined();
  }
});

test('a forged place still leaves the video in sight, in a size that can be seen', () => {
  const far = JSON.stringify({ left: '900%', top: '-900%', width: '0.1%', height: '0.1%' });
  // The size is settled before the position, so the furthest left edge is 1052 - 224 = 828.
  expect(fromDragData(far, small)).toEqual(rect(1120 - 68 - 224, 150, 224, 126));
});

// A top of 125 is exactly 150 - 25 and still counts as the board; the third tile ends at 126 + 24
// = 150, so none of it is below the strip.
test.each([
  ['far up in the strip', rect(300, 124, 180, 101), true],
  ['25 px into the strip', rect(300, 125, 180, 101), false],
  ['wholly above the board', rect(300, 126, 180, 24), true],
])('a tile %s: in the strip is %s', (_where, tile, isInside) => {
  expect(isInStrip(tile, small)).toBe(isInside);
});

// The tile spans 400 to 800 and 300 to 525. Limits are measured from the edge that stays: upwards,
// 525 - 150 leaves 375 px.
test.each([
  ['grows to the right', { x: 1, y: 0 }, { x: 50, y: 50 }, rect(400, 300, 450, 225)],
  ['keeps its right edge', { x: -1, y: 0 }, { x: 50, y: 0 }, rect(450, 300, 350, 225)],
  ['never gets too small', { x: -1, y: -1 }, { x: 999, y: 999 }, rect(576, 399, 224, 126)],
  ['never reaches the strip', { x: 0, y: -1 }, { x: 0, y: -999 }, rect(400, 150, 400, 375)],
  ['stops at the right bar', { x: 1, y: 1 }, { x: 999, y: 999 }, rect(400, 300, 652, 330)],
  ['stops at the left bar', { x: -1, y: 0 }, { x: -999, y: 0 }, rect(68, 300, 732, 225)],
] as const)('a tile that is resized %s', (_what, edges, travel, expected) => {
  expect(resize(rect(400, 300, 400, 225), edges, travel, small)).toEqual(expected);
});

// The fifth of five is second in a row of two under three columns, so it moves by half a column:
// 1.5 × (300 + 8) = 462.
test.each([
  [1, 0, rect(0, 100, 916, 408)],
  [3, 2, rect(616, 100, 300, 408)],
  [4, 2, rect(0, 308, 454, 200)],
  [5, 4, rect(462, 308, 300, 200)],
  [8, 7, rect(693, 308, 223, 200)],
])('%d videos share the board: number %d', (count, index, cell) => {
  expect(gridCell(index, count, rect(0, 100, 916, 408))).toEqual(cell);
});
