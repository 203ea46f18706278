// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { nextTick } from 'vue';
import { DEFAULT_FILE } from '@foundation/board';
import { useMulTeachersModule } from '../../store';
import { openLive, OWN_ID, teacher } from '../../testing/open-live';
import { useDrawingRight } from './use-drawing-right';

const whiteboardOf = (activeUserId: string) => ({
  active: 1,
  activePage: 1,
  activeUserName: '',
  activeUserId,
});

// The columns are who presents, which file this teacher has open, whether the colleague is on
// stage, and whether drawing is allowed. A refusal needs all three: a colleague, on stage, with
// the same file.
test.each([
  ['a page of his own', OWN_ID, DEFAULT_FILE, 1, true],
  ['a page that a colleague shows', 'u_li', DEFAULT_FILE, 1, false],
  ['a page whose presenter has left the stage', 'u_li', DEFAULT_FILE, 0, true],
  ['another file than the one that a colleague shows', 'u_li', 'f_1', 1, true],
])('a teacher draws on %s: %s', async (_what, presenter, fileId, on_stage, expected) => {
  const setDrawEnable = vi.fn();
  const setToolType = vi.fn();
  const whiteboard = {
    setDrawEnable,
    setToolType,
    isDrawEnable: () => expected,
    getToolType: () => 3,
    setLineStyle() {},
    setCursor() {},
  };
  // on never calls back, so apply can run only through the watcher on the right to draw.
  const board = { board: whiteboard, shown: { fileId }, on: () => () => {} };
  const { enter } = openLive({ users: [teacher('u_li', { on_stage })], services: { board } });
  const { leave } = enter(() => ({ mayDraw: useDrawingRight() }));
  useMulTeachersModule().setUsingWhiteboard(whiteboardOf(presenter));
  // The watcher runs after the tick. Where the right stays true it doesn't fire, so neither mock
  // has a last call; where it is lost, drawing is disabled and the pen replaces the laser.
  await nextTick();
  // His laser pointer would go on without the right to draw.
  expect([setDrawEnable.mock.lastCall, setToolType.mock.lastCall]).toEqual(
    expected ? [undefined, undefined] : [[false], [1]],
  );
  leave();
});
