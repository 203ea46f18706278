// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { shopCommands } from '../services/api';
import type { RunEvents } from '../services/contract';
import { useMulTeachersModule, usePublicClassStore, useRoomModule } from '../store';
import { openLive, OWN_ID, teacher } from '../testing/open-live';
import { useClosing } from './use-closing';

const LIVE = 1;
let live: ReturnType<typeof openLive>;
/**
 * Does nothing until `enter` has put the way out of the current view here, so `afterEach` can call
 * it in any case.
 */
let leaveView = () => {};
/**
 * A real emitter with two stubbed methods: `useClosing` subscribes as usual and the tests emit,
 * while ending and leaving are merely recorded.
 */
const run = Object.assign(new TinyEventEmitter<RunEvents>(), {
  endForGood: vi.fn(),
  leave: vi.fn(async () => {}),
});
vi.spyOn(shopCommands, 'getEndAliveMsg').mockImplementation(async () => ({
  title: 'Live',
  total_time: '00:10:00',
  pv: 15_000,
  comment_count: 3,
}));

// Clearing forgets the recorded calls but keeps the stubbed answers, so the figures above serve
// every test, and a test that ends a live sets its own result for `endForGood`.
beforeEach(() => {
  vi.clearAllMocks();
  vi.useFakeTimers();
  live = openLive({ room: { push_state: 1 }, services: { run } });
  usePublicClassStore().lessonState = LIVE;
});
afterEach(() => {
  // `run` is shared by all tests here: a view that wasn't left would go on hearing the events of
  // the next test.
  leaveView();
  document.body.innerHTML = '';
  vi.useRealTimers();
});

function enter() {
  const view = live.enter(useClosing);
  leaveView = view.leave;
  return view;
}

/**
 * The clock is fake, so dialogs and promises get on only when a test moves it.
 */
const settle = () => vi.advanceTimersByTimeAsync(400);
const sent = (channel: string) => live.shell.sent.filter((message) => message.channel === channel).length;
/**
 * Finds a button by a part of its text, so the words must fit no earlier button in the document.
 */
async function press(words: string) {
  const button = [...document.querySelectorAll('button')].find(({ textContent }) =>
    textContent.includes(words),
  );
  button!.click();
  await settle();
}

test('an enterprise sees what its live has brought before the window closes', async () => {
  usePublicClassStore().isDaviv = true;
  run.endForGood.mockResolvedValue(true);
  void enter().stop();
  await settle();
  await press('直播无法再次开启');
  expect(document.body.textContent).toContain('1.5万人次');
  // The figures stand in a dialog before `closeWindow` runs, so the window is neither hidden nor
  // closed yet. 15 000 views read as 1.5万.
  expect([sent('hidePublicClass'), sent('closePublicClass')]).toEqual([0, 0]);
  await press('返回直播列表');
  expect(sent('closePublicClass')).toBe(1);
});

test('a live that the server doesn’t end is paused, and the teacher hears of it first', async () => {
  run.endForGood.mockResolvedValue(false);
  void enter().stop();
  await settle();
  await press('直播无法再次开启');
  // `run.leave` has been called by now, but the window stays visible until the teacher confirms,
  // or he would never see the notice.
  expect([document.body.textContent.includes('结束直播失败'), sent('hidePublicClass')]).toEqual([true, 0]);
  await press('确');
  // The `false` is `hasEnded`: the server has not ended the live, so it is left as a paused one.
  expect([run.leave.mock.lastCall, sent('hidePublicClass')]).toEqual([[false], 1]);
});

test('whoever has to leave reads one reason, and is asked nothing', async () => {
  enter();
  // Opens the question whether to leave, as the live is on. The reason that follows has to replace
  // it.
  live.shell.receive('publicClassClose');
  await settle();
  // Three signals of the same end. The first to reach `beSentOut` sets `isSentOut`, and the others
  // return there without a second dialog.
  useRoomModule().roomEnd = true;
  run.emit('stopped');
  live.im.hear('liveStopped');
  await settle();
  const dialogs = [...document.querySelectorAll('.dialog-frame')].map(({ textContent }) => textContent);
  expect(dialogs).toEqual([expect.stringContaining('该直播已手动结束')]);
  // With `isSentOut` set there is no question, and nothing is awaited before `run.leave`; that is
  // why the next line needs no `settle`.
  live.shell.receive('publicClassClose');
  expect(run.leave).toHaveBeenCalledOnce();
});

test('whoever has lost the live while he chooses how to end it ends nothing', async () => {
  void enter().stop();
  await settle();
  // The choice between pause and end is still open. `stop` looks at `isSentOut` after the answer,
  // so the late press has no effect.
  run.emit('lostLive', { teacherId: 'u_li', teacherName: 'Li', teacherImg: '' });
  await settle();
  await press('直播无法再次开启');
  expect(run.endForGood).not.toHaveBeenCalled();
});

const HOST = { round_table_main_user_id: OWN_ID };
const GUEST = { round_table_main_user_id: 'u_host' };
// Columns: who, the room's data, whether he is on stage, and the words he is asked with.
test.each([
  ['a host who is alone', { ...HOST, push_state: 0 }, 0, ''],
  ['a host whom viewers see', { ...HOST, push_state: 1 }, 0, '直播将会中止'],
  ['a guest who looks on', GUEST, 0, ''],
  ['a guest on stage', GUEST, 1, '将结束当前连麦'],
])('a round table whose window the system closes, with %s', async (_who, info, on_stage, asked) => {
  usePublicClassStore().lessonState = 0;
  Object.assign(useRoomModule().roomInfo, { is_round_table_on: 1, ...info });
  useMulTeachersModule().setOnlineUsers([teacher(OWN_ID, { on_stage })]);
  enter();
  live.shell.receive('publicClassClose');
  await settle();
  expect(document.body.textContent).toContain(asked);
  // A question holds `run.leave` back until it is answered, so 0 calls; where nobody loses
  // anything the room is left at once, so 1.
  expect(run.leave.mock.calls.length).toBe(asked ? 0 : 1);
});
