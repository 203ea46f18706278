// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { toast } from '@foundation/ui';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import type { RunEvents } from '../../services/contract';
import { useMulTeachersModule, useRoomModule, useStatusBarModule } from '../../store';
import { openLive, teacher } from '../../testing/open-live';
import { useLiveButton } from './use-live-button';

/**
 * One service for all tests, with a real emitter so that gotLive can be sent. Recorded calls are
 * cleared before each test, but isOut isn't.
 */
const run = Object.assign(new TinyEventEmitter<RunEvents>(), {
  start: vi.fn(async () => {}),
  takeOver: vi.fn(async () => {}),
  isOut: false,
});
const refuse = vi.spyOn(toast, 'error');
/**
 * Read anew at each call of getCurrentMicDevice, so a test can take the microphone away after the
 * button was set up.
 */
let microphone: string;
let leave = () => {};

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  microphone = 'built-in';
});
// The view goes before its timers do, and the body is emptied because later tests search its text
// for dialogs.
afterEach(() => {
  leave();
  document.body.innerHTML = '';
  vi.useRealTimers();
});

/** How often a press has the live started, and taken over. */
async function press(prepare: () => void = () => {}) {
  const devices = { getCurrentMicDevice: () => ({ deviceId: microphone, deviceName: '' }) };
  const view = openLive({ services: { run, quorvoTrtc: { devices } } }).enter(() => useLiveButton(() => {}));
  leave = view.leave;
  // Runs between set-up and press, so it changes stores that the button already uses.
  prepare();
  view.press();
  // Moves the fake clock on and lets waiting promises finish, so that the counts are final.
  await vi.advanceTimersByTimeAsync(400);
  return asked();
}
/**
 * Calls of start and of takeOver, in this order, added up since the test began: [0, 1] means taken
 * over and not started.
 */
const asked = () => [run.start, run.takeOver].map(({ mock }) => mock.calls.length);

const turnCameraOff = () => (useStatusBarModule().iscameraOn = false);

// The first row switches off both devices in one expression; either one alone wouldn't show this
// refusal.
test.each<[string, string, () => void]>([
  ['neither camera nor microphone', '请检查摄像头或麦克风', () => (turnCameraOff(), (microphone = ''))],
  ['a network that is down', '网络不稳定', () => (useStatusBarModule().isUnusualNetwork = true)],
  ['a live that has ended', '该直播已被结束', () => (useRoomModule().roomEnd = true)],
])('a start with %s is refused', async (_what, reason, prepare) => {
  expect(await press(prepare)).toEqual([0, 0]);
  expect(refuse).toHaveBeenCalledExactlyOnceWith(expect.stringContaining(reason));
});

test('sound alone is enough', async () => {
  // The camera is off while the microphone keeps its id from beforeEach.
  expect(await press(turnCameraOff)).toEqual([1, 0]);
});

test.each([
  ['reads why', false, ['Not now']],
  ['reads nothing beside the dialog that says who has taken it over', true, []],
])('whoever can’t start the live %s', async (_what, isOut, texts) => {
  // Fails a single time, so the mock starts normally again in later tests.
  run.start.mockRejectedValueOnce(new Error('Not now'));
  run.isOut = isOut;
  await press();
  // Put back by hand, or the next tests would find this teacher already out.
  run.isOut = false;
  expect(refuse.mock.calls.flat()).toEqual(texts);
});

/**
 * Returns a function to fit press. In these tests a push_state of 1 alone brings up the question,
 * while 0 needs somebody on stage too.
 */
const showLi = (push_state: number) => () =>
  Object.assign(useRoomModule().roomInfo, { main_user_id: 'u_li', main_teacher: 'Li', push_state });

test('whoever would take the live from somebody is asked first', async () => {
  const toLi = showLi(1);
  // The first press only opens the dialog; neither call may happen before the answer.
  expect(await press(toLi)).toEqual([0, 0]);
  expect(document.body.textContent).toContain('“Li”正在直播');
  [...document.querySelectorAll('button')].find(({ textContent }) => textContent.includes('确'))!.click();
  await vi.advanceTimersByTimeAsync(400);
  expect(asked()).toEqual([0, 1]);
});

test('a colleague’s preview is in the way while he is on stage', async () => {
  // Li is named as the main teacher but isn't on stage, so the start goes through.
  expect(await press(showLi(0))).toEqual([1, 0]);
  leave();
  const preview = (id: string) => () => {
    showLi(0)();
    useMulTeachersModule().setOnlineUsers([teacher(id)]);
  };
  // The count from the start above remains, so from here on the dialog's text is checked instead.
  await press(preview('u_li'));
  expect(document.body.textContent).toContain('“Li”正在直播');
  leave();
  // Without this the text of the first dialog would still be in the body for the next check.
  document.body.innerHTML = '';
  // Whoever is on stage here isn't the main teacher, so the dialog gives no name.
  await press(preview('u_wang'));
  expect(document.body.textContent).toContain('其他主讲人正在直播');
});

test('whoever has taken the live over reads so once, however often the others are told', async () => {
  const success = vi.spyOn(toast, 'success');
  await press();
  // Three events must lead to a single message.
  for (let times = 0; times < 3; times += 1) run.emit('gotLive');
  expect(success).toHaveBeenCalledExactlyOnceWith('您已经获得【 主播权 】');
});
