// @vitest-environment happy-dom
import { shallowRef } from 'vue';
import { expect, test, vi } from 'vitest';
import { enterView } from '@foundation/testing/page-stage';
import { useRowRoom } from './use-row-room';

// The other parts take 60 + 26 pixels, so `free` is what remains. It must reach the smaller of 120
// and the row's width: 48 is too little and 130 enough for a long row, while 90 suffices for a row
// of 80.
test.each([
  { what: 'many pages', free: 48, row: 1200, hasRoom: false },
  { what: 'many pages', free: 130, row: 1200, hasRoom: true },
  { what: 'a single whiteboard', free: 90, row: 80, hasRoom: true },
])('the row of $what has room in $free pixels: $hasRoom', async ({ free, row, hasRoom }) => {
  const strip = document.createElement('nav');
  strip.innerHTML = '<b></b><ol class="page-row"></ol><i></i>';
  const [number, pages, arrow] = strip.children;
  // Nothing is laid out here, so each size that is measured must be set by hand.
  Object.defineProperty(strip, 'clientWidth', { value: 60 + free + 26 });
  Object.defineProperty(number, 'offsetWidth', { value: 60 });
  Object.defineProperty(pages, 'scrollWidth', { value: row });
  Object.defineProperty(arrow, 'offsetWidth', { value: 26 });
  const view = enterView(() => ({ hasRoom: useRowRoom(shallowRef(strip)) }));
  // Starts from the wrong answer, so only a new measurement, prompted by the changed text, can
  // pass.
  view.hasRoom.value = !hasRoom;
  number!.textContent = '1 / 12';
  await vi.waitFor(() => expect(view.hasRoom.value).toBe(hasRoom));
  view.leave();
});
