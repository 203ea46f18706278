// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { shallowRef } from 'vue';
import { enterView } from '@foundation/testing/page-stage';
import type { RoomAreas } from '../places/places';
import { useTileGestures } from './use-tile-gestures';

/**
 * One box serves as room, body and board, wide enough that a tile of 300 pixels meets no limit.
 */
const room = { left: 0, top: 0, width: 1000, height: 700 };
const areas: RoomAreas = { room, body: room, board: room };

test.each([
  ['reports its new size', false, 1],
  ['is let go when its handle vanishes', true, 0],
])('a tile that is resized %s', (_what, isTakenAway, reports) => {
  // The dragger looks for its container by the id `live-room`.
  document.body.innerHTML = '<div id="live-room"><div id="tile"><i></i></div></div>';
  const handle = document.querySelector('i')!;
  handle.setPointerCapture = () => {};
  const resized = vi.fn();
  const gestures = { mayDrag: () => true, areas: () => areas, drop() {}, resized };
  const tile = shallowRef(document.querySelector<HTMLElement>('#tile'));
  const { startResize, held } = enterView(() => useTileGestures(tile, gestures));

  // `startResize` takes the handle from `currentTarget`, which is set only while a listener runs.
  handle.addEventListener('pointerdown', (event) => startResize(event, { x: 1, y: 1 }));
  const fire = (type: string, on: EventTarget, clientX: number) =>
    on.dispatchEvent(new PointerEvent(type, { button: 0, clientX, clientY: 0, bubbles: true }));
  fire('pointerdown', handle, 0);
  fire('pointermove', handle, 300);
  // Nothing is laid out here, so the tile starts with width 0 and a pull of 300 makes it 300 wide.
  expect(held.value).toMatchObject({ width: 300 });
  if (isTakenAway) handle.remove();
  // A removed handle no longer bubbles to the window, so the release comes from the body. The size
  // is dropped unreported.
  fire('pointerup', isTakenAway ? document.body : handle, 300);
  expect([held.value, resized.mock.calls.length]).toEqual([undefined, reports]);
});
