// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { effectScope, nextTick } from 'vue';
import { beforeEach, expect, test, vi } from 'vitest';
import { ImCustomMsgKinds as Kinds, ToolKindConstants as Tools } from '@classroom/constants';
import { useScreenShareModule } from '@classroom/store';
import type { WindowAbove } from '@common/channels';
import { installFakeShell } from '@foundation/testing/fake-shell';
import { windowsAbove } from '@foundation/ui';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { openClass, OWN_ID } from '../testing/open-class';
import { Dragger } from './dragger';
import { positionStorage } from './position-storage';
import { ToolDragger } from './tool-dragger';
import { ToolPositions } from './tool-positions';

/**
 * Works out `right` and `bottom` as well, since a real rectangle has them too: `box(400, 200, 200,
 * 100)` ends at 600 and 300.
 */
const box = (left: number, top: number, width: number, height: number) =>
  ({ x: left, y: top, left, top, width, height, right: left + width, bottom: top + height }) as DOMRect;

beforeEach(() => {
  document.body.innerHTML = '<div id="body"><div id="tool"><b></b><input type="text" /></div></div>';
  localStorage.clear();
  setActivePinia(createPinia());
});

/**
 * The test DOM does no layout, so sizes and rectangles are set by hand. The tool covers 400 to 600
 * across and 200 to 300 down in a container of 1000 by 600, and the uneven margins give each side
 * its own limit.
 */
function createDragger(direction?: 'x' | 'y') {
  const body = document.querySelector<HTMLElement>('#body')!;
  const tool = document.querySelector<HTMLElement>('#tool')!;
  Object.defineProperties(body, { clientWidth: { value: 1000 }, clientHeight: { value: 600 } });
  body.getBoundingClientRect = () => box(0, 0, 1000, 600);
  tool.getBoundingClientRect = () => box(400, 200, 200, 100);
  const margins = { top: 5, left: 45, right: 53, bottom: 5 };
  return new Dragger(tool, { containment: body, boundingRectMargin: margins, direction });
}

/**
 * Plays a whole pull with the main button. The press lands on an element inside the tool and
 * bubbles up, while move and release are fired at the window, as the pointer may have left the
 * tool by then. `x` and `y` are distances from the press, not places on the page.
 */
function drag(x: number, y: number, on = 'b'): void {
  const fire = (type: string, target: EventTarget, at: number[]) => {
    const event = new MouseEvent(type, { button: 0, bubbles: true, cancelable: true });
    Object.defineProperties(event, {
      pageX: { value: at[0] },
      pageY: { value: at[1] },
      pointerId: { value: 1 },
    });
    target.dispatchEvent(event);
  };
  fire('pointerdown', document.querySelector(on)!, [10, 10]);
  fire('pointermove', window, [10 + x, 10 + y]);
  fire('pointerup', window, [10 + x, 10 + y]);
}

// A pull of 3 on both axes is no drag yet, though its diagonal is longer than 4, while 4 on a
// single axis is one. The long pulls stop at the margins: 45 - 400 = -355 and 5 - 200 = -195
// towards the upper left, 1000 - 53 - 600 = 347 and 600 - 5 - 300 = 295 towards the lower right. A
// press on the input is left to the input.
test.each([
  { by: [3, 3], ends: undefined },
  { by: [4, 0], ends: [4, 0] },
  { by: [-900, -900], ends: [-355, -195] },
  { by: [900, 900], ends: [347, 295] },
  { by: [50, 50], direction: 'x' as const, ends: [50, 0] },
  { by: [50, 50], on: 'input', ends: undefined },
])('a pull by $by moves by $ends', ({ by: [x, y], direction, on, ends }) => {
  const moved = vi.fn();
  createDragger(direction).on('dragEnd', (_position, offset) => moved(offset));
  drag(x!, y!, on);
  expect(moved.mock.calls).toEqual(ends ? [[{ x: ends[0], y: ends[1] }]] : []);
});

test('a high window stands inside the room, also when it is measured while it opens', () => {
  createDragger();
  const [body, tool] = ['#body', '#tool'].map((selector) => document.querySelector<HTMLElement>(selector)!);
  // `settle` returns early as long as the container or the tool has no width, so both need one
  // here.
  Object.defineProperties(body!, { offsetWidth: { value: 1000 } });
  Object.defineProperties(tool!, { offsetWidth: { value: 200 }, offsetHeight: { value: 500 } });
  // The tool as it looks at nine tenths of its size around the same centre, as in an opening
  // animation. At full size it stands at 400, 100 and reaches down to 600, which is 5 too far. It
  // moves up to 95, and being nearer to the lower edge it is held there: bottom 600 - 95 - 500 =
  // 5, right 1000 - 400 - 200 = 400.
  tool!.getBoundingClientRect = () => box(410, 125, 180, 450);
  const margins = { top: 5, left: 45, right: 53, bottom: 5 };
  new ToolDragger(tool!, {
    containment: body,
    boundingRectMargin: margins,
    isRememberLocation: false,
  }).settle();
  expect([tool!.style.bottom, tool!.style.right]).toEqual(['5px', '400px']);
});

test('a window that a small room has pushed aside goes back as the room grows', () => {
  const [body, tool] = ['#body', '#tool'].map((selector) => document.querySelector<HTMLElement>(selector)!);
  let height = 600;
  Object.defineProperties(body!, { offsetWidth: { value: 1000 } });
  Object.defineProperties(tool!, { offsetWidth: { value: 200 }, offsetHeight: { value: 100 } });
  body!.getBoundingClientRect = () => box(0, 0, 1000, height);
  // Reads the top from the style, so the rectangle follows what `settle` writes. That works even
  // after a push has set the top to auto, because `settle` puts the window's own edges back before
  // it measures.
  tool!.getBoundingClientRect = () => box(16, parseInt(tool!.style.top), 200, 100);
  const dragger = new ToolDragger(tool!, { containment: body, isRememberLocation: false });
  dragger.setLeftTop(16, 300);
  // At a height of 200 the tool can stand no lower than 100, at 150 no lower than 50, and both
  // times it hangs on the lower edge. At 600 its own top of 300 fits again. Had the second push
  // started from the result of the first, the way back to 300 would be lost.
  const places = [200, 150, 600].map((next) => {
    height = next;
    dragger.settle();
    const { left, top, bottom } = tool!.style;
    return [left, top, bottom];
  });
  expect(places).toEqual([
    ['auto', 'auto', '0px'],
    ['auto', 'auto', '0px'],
    ['16px', '300px', 'auto'],
  ]);
});

test('a window above a tool pushes it aside as long as it is there, but not from where somebody put it', () => {
  const [body, tool] = ['#body', '#tool'].map((selector) => document.querySelector<HTMLElement>(selector)!);
  Object.defineProperties(body!, { offsetWidth: { value: 1000 } });
  Object.defineProperties(tool!, { offsetWidth: { value: 200 }, offsetHeight: { value: 100 } });
  body!.getBoundingClientRect = () => box(0, 0, 1000, 600);
  // A push writes `right`, from which the left side follows as 1000 - 200 - right. Without it the
  // tool is at its own place, 400.
  const left = () => (tool!.style.right ? 800 - parseInt(tool!.style.right) : 400);
  tool!.getBoundingClientRect = () => box(left(), 200, 200, 100);
  const dragger = new ToolDragger(tool!, { containment: body, isRememberLocation: false });
  const list = { name: 'bigClassMemberList', x: 548, y: 0, width: 452, height: 600 } as const;
  const placesWith = (...windows: WindowAbove[][]) =>
    windows.map((above) => {
      windowsAbove.value = above;
      dragger.settle();
      return left();
    });
  const choice = { ...list, name: 'bigClassScreenShareWindowSelect' } as const;
  // With its gap of 8 the list begins at 540, so the tool ends there and starts at 340. It returns
  // to 400 when the list goes, and the choice of what to share does not move it at all.
  expect(placesWith([list], [], [choice])).toEqual([340, 400, 400]);
  dragger.setRightTop(100, 200);
  // Once placed by `setRightTop` the tool stays at 800 - 100 = 700, although the list covers that
  // part of the room.
  expect(placesWith([list], [])).toEqual([700, 700]);
});

test('the last five lessons remember where their tools stood; broken storage is empty', () => {
  const shell = installFakeShell();
  const place = { right: 1, top: 2, left: 3 };
  // Unreadable JSON from the start: the first save has to get past it and begin anew.
  localStorage.setItem('draggers_position_storage', '{');
  // Each lesson saves its own number as `top`, which shows whose place is found later. The sixth
  // save drops the first lesson.
  for (let lesson = 1; lesson <= 6; lesson += 1) {
    shell.settings.bigClass = JSON.stringify({ id: `l${lesson}` });
    positionStorage.save('#tool', { ...place, top: lesson });
  }
  expect(positionStorage.find('#tool')).toEqual({ ...place, top: 6 });
  shell.settings.bigClass = '{"id":"l1"}';
  expect(positionStorage.find('#tool')).toBeUndefined();
});

test("a tool stands at the same part of every teacher's board", async () => {
  document.body.innerHTML = '<div id="content"></div>';
  document.querySelector('#content')!.getBoundingClientRect = () => box(0, 0, 800, 500);
  // The countdown has a stored place, while the responder's text is cut off and cannot be parsed.
  // That error must stay with the responder's window and not keep the countdown from its place.
  const stored: Record<number, string> = {
    [Tools.COUNTDOWN]: '{"topPercent":"0.10","leftPercent":"0.50"}',
    [Tools.RESPONDER]: '{',
  };
  const ToolService = {
    getToolInfo: async () => ({ ...stored }),
    setToolInfo: async (kind: number, place: string) => void (stored[kind] = place),
  };
  const { root, messages } = openClass({ services: { ToolService } });
  const firstWindow = effectScope();
  const positions = firstWindow.run(() => new ToolPositions(root))!;
  // Stopping the scope in which the positions were created is what closing the first tool window
  // does. The watcher for screen sharing has to live on, which the sharing part further down
  // relies on.
  firstWindow.stop();
  const createWindow = () =>
    Object.assign(new TinyEventEmitter<Record<string, [object]>>(), {
      setLeftTop: vi.fn(),
      settle: vi.fn(),
    });
  const [timer, responder] = [createWindow(), createWindow()];
  positions.add(Tools.RESPONDER, responder as never);
  positions.add(Tools.COUNTDOWN, timer as never);
  // Half of the board's 800 and a tenth of its 500.
  await vi.waitFor(() => expect(timer.setLeftTop).toHaveBeenLastCalledWith(400, 50));

  const move = (topPercent: string, leftPercent: string) =>
    messages.receive(Kinds.TOOL_MOVE_MSG, { toolType: Tools.COUNTDOWN, topPercent, leftPercent });
  // A zero that comes with a message is a real place at the upper edge. In the stored place,
  // `restore` takes zero for no place at all.
  move('0.00', '0.30');
  expect(timer.setLeftTop).toHaveBeenLastCalledWith(240, 0);
  move('x', '0.50');
  // The two calls are the stored place and the first message; a part that is no number moves
  // nothing.
  expect(timer.setLeftTop).toHaveBeenCalledTimes(2);
  expect(responder.setLeftTop).not.toHaveBeenCalled();

  // Told as parts of the board, with two decimals: 240 / 800 = 0.30 and 100 / 500 = 0.20.
  timer.emit('dragEnd', { left: 240, top: 100, right: 0 });
  expect(messages.sent.at(-1)!.data).toEqual({
    toolType: Tools.COUNTDOWN,
    topPercent: '0.20',
    leftPercent: '0.30',
  });

  positions.remove(Tools.RESPONDER, responder as never);
  await nextTick();
  const unfolded = createWindow();
  // Takes over the countdown from `timer`, which was never removed. It can only get 240, 100 from
  // `stored`, so the dragged place has been saved by then.
  positions.add(Tools.COUNTDOWN, unfolded as never);
  await vi.waitFor(() => expect(unfolded.setLeftTop).toHaveBeenLastCalledWith(240, 100));

  // A colleague moves it while the own screen is shared.
  useScreenShareModule().commit('updateCurrentSharingUserId', OWN_ID);
  // No message tells of this move; the new place is only in `stored`. The watcher acts when
  // sharing turns false, and it runs after the tick, so it finds the place that is written just
  // after the commit.
  for (const isSharing of [true, false]) {
    useScreenShareModule().commit('updateCurrentIsSharing', isSharing);
    stored[Tools.COUNTDOWN] = '{"topPercent":"0.10","leftPercent":"0.50"}';
    await nextTick();
  }
  await vi.waitFor(() => expect(unfolded.setLeftTop).toHaveBeenLastCalledWith(400, 50));

  // Its place goes when the tool is closed for the class.
  delete stored[Tools.COUNTDOWN];
  const reopened = createWindow();
  positions.add(Tools.COUNTDOWN, reopened as never);
  // Nothing will happen that could be waited for, so one turn of the event loop gives the loading
  // time to finish before the check.
  await new Promise((done) => setTimeout(done));
  expect(reopened.setLeftTop).not.toHaveBeenCalled();
});

test('the last place of a tool is stored until the server has it, as long as the tool is open', async () => {
  vi.useFakeTimers();
  installFakeShell();
  const quorvoMsg = new TinyEventEmitter<Record<string, [object]>>();
  // The server refuses each time, so a place is never done with and would be tried again and
  // again.
  const setToolInfo = vi.fn().mockRejectedValue(new Error('Not now'));
  const ToolService = { getToolInfo: async () => ({}), setToolInfo };
  const positions = new ToolPositions({ quorvoMsg, ToolService, user: { isStaff: () => true } } as never);
  const timer = new TinyEventEmitter<Record<string, [object]>>();
  positions.add(Tools.COUNTDOWN, timer as never);
  const move = (leftPercent: string) =>
    quorvoMsg.emit(`sendCustomSuccess-${Kinds.TOOL_MOVE_MSG}`, {
      data: { toolType: Tools.COUNTDOWN, topPercent: '0.10', leftPercent },
    });
  // Empties the list of calls as it reads it, so each check sees only the attempts since the one
  // before.
  const tried = () => setToolInfo.mock.calls.splice(0).map(([, place]) => JSON.parse(place).leftPercent);
  move('0.10');
  move('0.20');
  await vi.advanceTimersByTimeAsync(4000);
  // The second move replaces the first while that is being sent. The next attempt takes the newest
  // place, and 0.10 is not tried again.
  expect(tried()).toEqual(['0.10', '0.20']);
  // Removing the window also drops its unsaved place, so the attempts that would follow find
  // nothing to store.
  positions.remove(Tools.COUNTDOWN, timer as never);
  await vi.advanceTimersByTimeAsync(10_000);
  vi.useRealTimers();
  expect(tried()).toEqual([]);
});
