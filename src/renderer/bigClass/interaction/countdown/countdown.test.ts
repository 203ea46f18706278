// @vitest-environment happy-dom
import { mount } from '@vue/test-utils';
import { nextTick, type SetupContext } from 'vue';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import { useRootStore, useToolsModule } from '@classroom/store';
import { openClass } from '../../testing/open-class';

const sendCloseToolMessage = vi.fn();
vi.mock('../../tool-window/tool-closing', () => ({
  // The token comes at once but still behind an await, which leaves a gap between press and
  // sending for a colleague's message.
  useToolClose: () => ({ checkToolAuth: async () => 'token', sendCloseToolMessage }),
}));
// The default slot serves as the render function, so the tool's content is mounted without its
// window.
vi.mock('../../tool-window/ToolWindow.vue', () => ({
  default: { inheritAttrs: false, setup: (_props: object, { slots }: SetupContext) => slots.default },
}));

const { useCountdown } = await import('./use-countdown');
const { default: CountdownTool } = await import('./CountdownTool.vue');

const send = vi.fn(async (_message: { type: number; data: { second: number } }) => true);
/**
 * An empty list stands for no timer; the code tells it by the missing timer_id.
 */
const getTimer = vi.fn(async (): Promise<object> => []);
const operateTimer = vi.fn(async (..._values: unknown[]): Promise<object> => ({ timer_id: 7 }));

/**
 * By default staff in a running class; role 1 with lessonState 3 is a student before it begins.
 */
const enterClass = (role: 0 | 1 = 0, lessonState: 1 | 3 = 1) =>
  openClass({
    role,
    lessonState,
    services: { courseManage: { sendLessonParamsByIm: send as never, getTimer, operateTimer } },
  });

function open(...options: Parameters<typeof enterClass>) {
  const { enter, messages, services } = enterClass(...options);
  const hear = (actionType: string, second: number) =>
    messages.receive(Kinds.COUNTDOWN_MSG, { actionType, second });
  return { ...enter(useCountdown), hear, messages, services };
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
});
afterEach(() => vi.useRealTimers());

test('the class counts on while the server is out of reach, and can be paused', async () => {
  // The server never answers, so the clock has to go on without it.
  operateTimer.mockReturnValueOnce(new Promise(() => {}));
  const timer = open();
  // From 05:00 the minutes digit turns to 4: the class starts at 240 and has 237 left three
  // seconds later.
  timer.setCountdown(1, -1);
  await timer.handleTimerAction('start');
  await vi.advanceTimersByTimeAsync(3000);
  await timer.handleTimerAction('pause');
  expect(send.mock.lastCall![0].data).toMatchObject({ actionType: 'pause', second: 237 });
  expect([timer.state.value, timer.countdown.value]).toEqual(['PAUSED', 237]);
});

test.each([
  ['start', 'start', 60, 'PLAYING'],
  ['pause', 'reset', 300, 'INIT'],
] as const)('a slow "%s" changes nothing once a colleague was faster', async (own, other, second, state) => {
  const timer = open();
  if (own === 'pause') await timer.handleTimerAction('start');
  // The start that leads to PLAYING was sent too and must not count.
  send.mockClear();
  // Not awaited yet: the press waits for its token while the colleague's message changes the
  // state, and the comparison with MEANT_FOR then drops it.
  const pressed = timer.handleTimerAction(own);
  timer.hear(other, second);
  await pressed;
  expect([send.mock.calls, timer.state.value, timer.countdown.value]).toEqual([[], state, second]);
});

test("an own order that is under way does not undo a colleague's at the server", async () => {
  // Storing the start takes three seconds, so the stop is heard while it is still under way.
  operateTimer.mockReturnValueOnce(new Promise((done) => setTimeout(() => done({ timer_id: 7 }), 3000)));
  const timer = open();
  await timer.handleTimerAction('start');
  timer.hear('stop', 0);
  await vi.advanceTimersByTimeAsync(10_000);
  // The second argument is the server's action: 0 for the own start, then 4 for the colleague's
  // stop, which keepOthers stores after it.
  expect(operateTimer.mock.calls.map(([, action]) => action)).toEqual([0, 4]);
  // Nothing of our own is under way by now, so storing this start is left to the colleague's
  // client.
  timer.hear('start', 60);
  await vi.advanceTimersByTimeAsync(1000);
  expect(operateTimer).toHaveBeenCalledTimes(2);
});

test('a double click on "start" does not press the buttons that take its place', async () => {
  const { plugins } = enterClass();
  useToolsModule().commit('setCountdownShow', true);
  const tool = mount(CountdownTool, { props: { entries: 1 }, global: { plugins } });
  // A browser counts clicks in detail: the second click of a double click carries 2. The buttons
  // are looked up anew each round, so it falls on those shown by then.
  for (const detail of [1, 2]) {
    await vi.advanceTimersByTimeAsync(100);
    for (const button of tool.findAll('footer button')) void button.trigger('click', { detail });
  }
  await vi.advanceTimersByTimeAsync(100);
  expect(send.mock.calls.map(([{ data }]) => data)).toMatchObject([{ actionType: 'start' }]);
  tool.unmount();
});

test('a pause that reached nobody lets the time run on', async () => {
  const timer = open();
  await timer.handleTimerAction('start');
  // The message fails after hold has stopped the shown time. The end time was never moved, so goOn
  // loses nothing: 300 less 5 seconds gives 295.
  send.mockResolvedValueOnce(false);
  await timer.handleTimerAction('pause');
  await vi.advanceTimersByTimeAsync(5000);
  expect([timer.state.value, timer.countdown.value]).toEqual(['PLAYING', 295]);
});

test.each([
  [{ state: 1, remainder: 42 }, 'PLAYING', 42],
  [{ state: 1, remainder: -5 }, 'STOPPED', 0],
  [{ state: 2, remainder: 30 }, 'PAUSED', 30],
  [{ state: 0, remainder: 60 }, 'INIT', 60],
])('who enters finds the timer %o', async (stored, state, seconds) => {
  // A remainder below zero outweighs the state: with -5 the timer has run out and is shown as
  // STOPPED at 0, though its state still says running.
  getTimer.mockResolvedValueOnce({ timer_id: 3, init_time: 60, ...stored });
  const timer = open();
  await vi.advanceTimersByTimeAsync(0);
  expect([timer.state.value, timer.countdown.value]).toEqual([state, seconds]);
  expect(timer.isPanelShown.value).toBe(true);

  getTimer.mockResolvedValueOnce({ timer_id: 3 });
  await timer.handleTimerAction('reset');
  await vi.advanceTimersByTimeAsync(0);
  // Timer 3, action 3 for a reset, and the 60 seconds of init_time.
  expect(operateTimer).toHaveBeenCalledWith(3, 3, 60, 'token');
  expect([timer.state.value, timer.countdown.value]).toEqual(['INIT', 60]);

  await timer.handleTimerAction('stop');
  await vi.advanceTimersByTimeAsync(0);
  // The answer to the reset named timer 7, so the stop goes to that one, with 0 seconds.
  expect(operateTimer).toHaveBeenLastCalledWith(7, 4, 0, 'token');
  expect(sendCloseToolMessage).toHaveBeenCalledOnce();
});

test('a start that a short break has held back counts from its own time', async () => {
  const timer = open();
  getTimer.mockResolvedValueOnce({ timer_id: 3, state: 1, remainder: 45 });
  timer.services.quorvoTim.emit('connection', true);
  // The correction is still waiting for the server when this start sets 60 seconds. Its answer of
  // 45 then shortens the time, and one second later 44 is left.
  timer.hear('start', 60);
  await vi.advanceTimersByTimeAsync(1000);
  expect(timer.countdown.value).toBe(44);
});

test('a timer that nobody has started is closed without a word to the class', async () => {
  const timer = open();
  useToolsModule().commit('setCountdownShow', true);
  // The class has not seen this timer, so the stop closes the panel before a token is asked for.
  await timer.handleTimerAction('stop');
  expect([timer.isPanelShown.value, send.mock.calls.length]).toEqual([false, 0]);
});

test('a closed timer is not opened again for who enters', async () => {
  // State 0 with nothing left is a closed timer. After a reset there would be seconds left, and
  // staff would still see it.
  getTimer.mockResolvedValueOnce({ timer_id: 3, init_time: 60, state: 0, remainder: 0 });
  const timer = open();
  await vi.advanceTimersByTimeAsync(0);
  expect(timer.isPanelShown.value).toBe(false);
});

test('students see a timer from before the class only while it runs', async () => {
  const { hear, ...timer } = open(1, 3);
  const begin = async () => {
    useRootStore().commit('setLessonState', 1);
    // Lets the watcher on inClass run before the label is read.
    await nextTick();
    return timer.isLabelShown.value;
  };
  hear('start', 2);
  expect(timer.isLabelShown.value).toBe(false);
  // The two seconds are over by then, so the timer is hidden from the student as the class begins.
  await vi.advanceTimersByTimeAsync(3000);
  expect(await begin()).toBe(false);

  useRootStore().commit('setLessonState', 3);
  hear('start', 60);
  expect(await begin()).toBe(true);
  hear('stop', 0);
  expect(useToolsModule().getShowCountdown).toBe(false);
});

test('an older stop that was missed in a break does not hide the timer that the class has', async () => {
  operateTimer.mockRejectedValueOnce({});
  const timer = open();
  await timer.handleTimerAction('start');
  // From here on the server reports a running timer, whatever the room says.
  getTimer.mockResolvedValue({ timer_id: 7, state: 1, remainder: 200, init_time: 300 });
  await vi.advanceTimersByTimeAsync(4000);
  timer.messages.emit('contested', Kinds.COUNTDOWN_MSG);
  timer.hear('stop', 0);
  // The stop is followed at first, which puts the clock back to INIT; the server's timer has to
  // bring it back afterwards.
  expect(timer.state.value).toBe('INIT');
  await vi.advanceTimersByTimeAsync(6000);
  expect(timer.state.value).toBe('PLAYING');
  // clearAllMocks drops the recorded calls but keeps this answer, so a test added below would find
  // timer 7 running.
  getTimer.mockResolvedValue([]);
});
