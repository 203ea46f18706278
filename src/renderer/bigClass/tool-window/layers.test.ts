// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import type { Bounds } from '@common/geometry';
import { freePlace } from './free-place';
import { bringToFront, registerLayer } from './layers';

// Both 301 and 305 fall into the hundred 300, so only the order of touching and the open question
// decide. At first timer, list and question get 350, 351 and 352; once answered, the question
// loses its lead and sinks to 350.
test('the last touched window stands in front, but none above what waits for an answer', () => {
  document.body.innerHTML = '<div id="list"></div><div id="question"></div><div id="timer"></div>';
  let isAnswered = false;
  const order = () =>
    [...document.querySelectorAll<HTMLElement>('div')]
      .toSorted((one, other) => Number(one.style.zIndex) - Number(other.style.zIndex))
      .map(({ id }) => id);
  registerLayer(
    '#question',
    () => 305,
    () => !isAnswered,
  );
  for (const id of ['#list', '#timer']) registerLayer(id, () => 301);
  for (const id of ['#question', '#timer', '#list']) bringToFront(id);
  expect(order()).toEqual(['timer', 'list', 'question']);
  isAnswered = true;
  bringToFront('#timer');
  expect(order()).toEqual(['question', 'list', 'timer']);
});

/**
 * The default size is that of the window which each case opens at 400, 100.
 */
const box = (x: number, y: number, width = 300, height = 300): Bounds => ({ x, y, width, height });

const LARGE = box(0, 0, 1100, 800);
/**
 * Ends at x 750 and y 600: beside (708 or 92), below (408) and above (-208) all leave the room, so
 * only a step aside remains.
 */
const NARROW = box(150, 0, 600, 600);
// In the last case the window is first moved up to y 30, where it would hide 250 pixels of the
// title. A step aside hides 226, the left edge 100 and the right edge, at x 600, only 50.
test.each([
  { what: 'alone', others: [], room: LARGE, place: [400, 100] },
  { what: 'far from the other', others: [box(0, 100)], room: LARGE, place: [400, 100] },
  { what: 'beside the other', others: [box(400, 100)], room: LARGE, place: [708, 100] },
  { what: 'beside two', others: [box(400, 100), box(708, 100)], room: LARGE, place: [92, 100] },
  { what: 'below the other', others: [box(400, 100)], room: box(150, 0, 600, 800), place: [400, 408] },
  { what: 'above the other', others: [box(400, 310)], room: box(150, 0, 600, 650), place: [400, 2] },
  { what: 'a little aside', others: [box(400, 100)], room: NARROW, place: [424, 148] },
  { what: 'aside of two', others: [box(400, 100), box(424, 148)], room: NARROW, place: [448, 196] },
  {
    what: 'below the other, as beside it the discussion lies',
    others: [box(400, 100)],
    room: LARGE,
    over: [box(720, 0, 380, 800), box(0, 0, 100, 800)],
    place: [400, 408],
  },
  {
    what: 'over the least of a title',
    others: [box(350, 20)],
    room: box(150, 0, 750, 330),
    place: [600, 30],
  },
])('a window opens $what', ({ others, room, over, place }) => {
  const { x, y } = freePlace(box(400, 100), others, room, over);
  expect([x, y]).toEqual(place);
});
