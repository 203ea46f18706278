// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { nextTick, reactive } from 'vue';
import { openLive } from '../../testing/open-live';
import { BOARD_TOOLS, useBoardTools } from './use-board-tools';

test('a whole page is drawn on again with the tool from before, however it got its size', async () => {
  const shown = reactive({ scale: 100 });
  // There is no inner board, so apply returns early and the test sees the choice of tool alone.
  const board = {
    shown,
    setScale: (percent: number) => void (shown.scale = percent),
    on: () => () => {},
  };
  const tools = openLive({ services: { board } }).enter(useBoardTools);
  const chosen = () => BOARD_TOOLS[tools.activeItem.value]?.text;
  await tools.choose(3);
  const before = chosen();
  // 100 + 20 makes 120, so the page is no longer whole and the index becomes -1.
  tools.zoom(1);
  expect([before, chosen()]).toEqual(['l_line', undefined]);
  // The watcher has to notice 120 first; going straight back to 100 would look like no change to
  // it.
  await nextTick();
  // A colleague makes it smaller, or another page is turned to.
  shown.scale = 100;
  await nextTick();
  expect(chosen()).toBe('l_line');
});
