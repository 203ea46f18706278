// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { nextTick, ref } from 'vue';
import { useAuthModule } from '@classroom/store';
import { toast } from '@foundation/ui';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import type { Whiteboard } from '@platform/whiteboard';
import { BoardService } from '../../../services/board/board-service';
import type { RoomOptions } from '../../../services/room-options';
import { openClass, OWN_ID } from '../../../testing/open-class';
import { DRAWING_TOOLS, useDrawingTools } from './use-drawing-tools';

/** Remembers what it was told last; everything else does nothing. */
function createBoard() {
  const told: Record<string, unknown> = {};
  const events = new TinyEventEmitter();
  const known: Record<string, unknown> = {
    on: events.on.bind(events),
    off: () => {},
    // The board answers with the tool it was given last, so the code under test reads back its own
    // choice.
    getToolType: () => told.setToolType,
    isDrawEnable: () => true,
  };
  // A method that is not in `known` becomes a recorder: it keeps its first argument under its own
  // name, or true when called without one. That is how `undo()` ends up as `told.undo === true`.
  const board = new Proxy(known, {
    get: (_target, name: string) => known[name] ?? ((value: unknown) => void (told[name] = value ?? true)),
  }) as unknown as Whiteboard;
  return { board, told, init: () => events.emit('TEB_INIT') };
}

function enter(role: 0 | 1) {
  const { board, told, init } = createBoard();
  const quorvoBoard = new BoardService(board, { role } as RoomOptions);
  const room = openClass({ role, services: { quorvoBoard } });
  useAuthModule().commit('setOwnBoardAuth', true);
  init();
  const isDisabled = ref(false);
  const tools = room.enter(() => useDrawingTools(() => isDisabled.value));
  // Tests name a tool by its icon, so they still hold when the order of the bar changes.
  const position = (icon: string) => DRAWING_TOOLS.findIndex((tool) => tool.icon === icon);
  return { told, quorvoBoard, isDisabled, position, ...tools };
}

test('a style chosen for another tool takes that tool; what acts at once leaves the tool in hand', () => {
  const { told, position, setType, hoverItem, changeStyle, activeItem } = enter(0);
  const line = position('line');
  hoverItem.value = line;
  changeStyle(line, { type: [4, 2], weight: 25, color: '#0000ff' });
  // The two numbers of `type` part ways: 4 arrives as the tool, 2 as the line's end arrow.
  expect(told).toMatchObject({ setToolType: 4, setLineStyle: { endArrow: 2 }, setBrushColor: '#0000ff' });
  setType(position('undo'));
  // The value of `undo` is a string, so `setType` returns before it touches `activeItem`.
  expect([told.undo, activeItem.value]).toEqual([true, line]);
});

test('after a video or a zoomed board the tool in hand draws again as before', async () => {
  const { told, quorvoBoard, isDisabled, position, setType, changeStyle, activeItem } = enter(0);
  const pen = position('pen');
  changeStyle(pen, { weight: 100, color: '#00ff00' });
  setType(position('eraser'));
  // The eraser has a thickness of its own, which must not stick to the pen afterwards.
  expect(told.setBrushThin).toBe(150);
  setType(pen);
  expect(told.setBrushThin).toBe(100);

  isDisabled.value = true;
  // Watchers run at the next tick. Without this wait, true and false would cancel out and the
  // watcher would never run.
  await nextTick();
  // Something else has changed the tool and the thickness meanwhile; both have to be put back.
  Object.assign(told, { setToolType: 9, setBrushThin: 1 });
  isDisabled.value = false;
  await nextTick();
  expect(told).toMatchObject({ setToolType: 1, setBrushThin: 100 });

  quorvoBoard.setBoardScale(125);
  // Zooming puts tool 12 in hand. The bar has no such tool, so none is marked.
  expect([told.setToolType, activeItem.value]).toEqual([12, -1]);
});

test('a student erases what is his own, and is told so once', () => {
  const said = vi.spyOn(toast, 'info');
  const { told, position, setType } = enter(1);
  setType(position('eraser'));
  setType(position('eraser'));
  // At the second press the eraser is already the active item, so the toast is not repeated.
  expect([told.setAccessibleUsers, said.mock.calls.length]).toEqual([[OWN_ID], 1]);
});
