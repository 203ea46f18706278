/*
 * Checks where a name is placed on a board of 1000 by 500 pixels, and which actions have a place
 * at all.
 */
import { expect, test } from 'vitest';
import { pointOf } from '../board-actions';
import { placeLabel } from './use-pointer-labels';

test.each([
  [{ x: 10, y: 10 }, 0, { left: 13, top: 3 }],
  [{ x: 1000, y: 200 }, 60, { left: 903, top: 163 }],
  [{ x: 500, y: 490 }, 60, { left: 503, top: 453 }],
])('a name stands within the board: pen at %j, %i px wide', (point, width, place) => {
  expect(placeLabel(point, width, { width: 1000, height: 500 })).toEqual(place);
});

// An x of 0 is still a place, and an end point serves when there is no x.
test.each([
  [
    { action: 13, x: 0, y: 5 },
    { x: 0, y: 5 },
  ],
  [
    { action: 3, endPoint: { x: 7, y: 8 } },
    { x: 7, y: 8 },
  ],
  [{ action: 401, toBoardId: 'a' }, undefined],
  [{ action: 6, x: 1, y: 1 }, undefined],
])('%j is at work at %j', (action, point) => {
  expect(pointOf(action)).toEqual(point);
});
