// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { freePlace, type Box } from './free-place';
import { bringToFront, registerLayer } from './layers';

test('the last touched window stands in front, but none above what waits for an answer', () => {
  document.body.innerHTML = '<div id="list"></div><div id="question"></div><div id="timer"></div>';
  let isAnswered = false;
  const order = () =>
    [...document.querySelectorAll<HTMLElement>('div')]
      .toSorted((one, other) => Number(one.style.zIndex) - Number(other.style.zIndex))
      .map(({ id }) => id);
  registerLayer('#question', 305, () => !isAnswered);
  for (const id of ['#list', '#timer']) registerLayer(id, 301);
  for (const id of ['#question', '#timer', '#list']) bringToFront(id);
  expect(order()).toEqual(['timer', 'list', 'question']);
  isAnswered = true;
  bringToFront('#timer');
  expect(order()).toEqual(['question', 'list', 'timer']);
});

const box = (left: number, top: number, width = 300, height = 300): Box => ({ left, top, width, height });

test.each([
  { room: 'large', others: [], height: 800, place: [400, 100] },
  { room: 'large', others: [box(400, 100)], height: 800, place: [424, 148] },
  { room: 'large', others: [box(400, 100), box(424, 148)], height: 800, place: [448, 196] },
  { room: 'low', others: [box(400, 100)], height: 420, place: [708, 100] },
  { room: 'large, with one elsewhere', others: [box(0, 100)], height: 800, place: [400, 100] },
])('in a $room room, beside $others.length others, a window opens at $place', (row) => {
  const { left, top } = freePlace(box(400, 100), row.others, box(0, 0, 1100, row.height));
  expect([left, top]).toEqual(row.place);
});
