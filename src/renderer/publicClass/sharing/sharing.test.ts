// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { ENGINE_ERRORS } from '@platform/av-engine/errors';
import type { ScreenSource } from '@platform/av-engine';
import { isConfirmed } from '@foundation/ui';
import { openToasts } from '@foundation/ui/toast/notice';
import { toast } from '@foundation/ui/toast/toast';
import { useRoomModule, useStatusBarModule } from '../store';
import { openLive, OWN_ID, teacher } from '../testing/open-live';
import { isMeeting, isSlide } from './slide-shows';
import { useScreenShare } from './use-screen-share';

// Every question is answered with yes unless a test queues another answer; the rest of the module
// stays real.
vi.mock(import('@foundation/ui'), async (original) => ({
  ...(await original()),
  isConfirmed: vi.fn(async () => true),
}));

const WINDOW = { type: 0, sourceId: 'w1', sourceName: 'Notes' } as ScreenSource;
/** What the services were told, oldest first. */
let told: string[];
let listed: ScreenSource[];
let live: ReturnType<typeof openLive>;
let sharing: ReturnType<typeof useScreenShare>;

beforeEach(() => {
  toast.closeAll();
  told = [];
  listed = [WINDOW];
  const tell = (name: string) => async () => void told.push(name);
  live = openLive({
    users: [teacher(OWN_ID)],
    services: {
      quorvoTrtc: { setSystemAudioLoopback: (isOn) => void told.push(`sound ${isOn}`) },
      presentation: { showScreen: tell('screen'), end: tell('camera') },
    },
  });
  // `choose` only records the call and starts nothing, so the tests play the browser's part
  // themselves with `begin` and `end`.
  Object.assign(live.av.screen, { getSources: () => listed, choose: () => void told.push('choose') });
  sharing = live.enter(useScreenShare);
});

/**
 * The state has to be set before the event, since the listener reads `screen.current` and gives up
 * when it is `none`. The `false` means that the picker was not called off.
 */
function begin(hasSound = true): void {
  Object.assign(live.av.screen.current, { state: 'started', type: 0, source: WINDOW, hasSound });
  live.av.screen.emit('started', false);
}

function end(reason: number): void {
  Object.assign(live.av.screen.current, { state: 'none', source: undefined });
  live.av.screen.emit('stopped', reason);
}

/**
 * A timer fires after the pending promise steps, so the listeners' awaits and Vue's watchers have
 * run by then.
 */
const settle = () => new Promise((done) => setTimeout(done));

test('neither screen nor sound goes out before the browser has asked, nor when it was called off there', async () => {
  await sharing.startScreenShare(WINDOW);
  live.av.screen.emit('stopped', 2);
  await settle();
  expect(told).toEqual(['choose']);
  begin();
  await settle();
  // The sound comes second because it is switched by a watcher, which runs only after the step
  // that has already called `showScreen`.
  expect(told.slice(1)).toEqual(['screen', 'sound true']);
});

test('a window that has gone is not shared, and the running share goes on', async () => {
  begin();
  await settle();
  listed = [];
  told.length = 0;
  await sharing.startScreenShare(WINDOW);
  expect([told, live.av.screen.current.state]).toEqual([[], 'started']);
});

// The first yes is given while nothing is pushed, so it covers a preview only. Once `push_state`
// is 1 it no longer suffices, and `begin` leads to a second question.
test('who has agreed to end a preview is asked again when it has become a live in the meantime', async () => {
  const isAsked = vi.mocked(isConfirmed).mockClear();
  live.services.presentation.isInterrupting = () => true;
  await sharing.startScreenShare(WINDOW);
  useRoomModule().roomInfo.push_state = 1;
  // Queued only after the first question, which would otherwise use up this no.
  isAsked.mockResolvedValueOnce(false);
  begin();
  await settle();
  expect([isAsked.mock.calls.length, told]).toEqual([2, ['choose']]);
});

// Both reasons clear the selection and switch the sound off, but 0 leaves out `presentation.end`.
// The camera comes before the sound, as `end` is called directly and the sound waits for its
// watcher.
test.each([
  ['viewers see the camera when the shared window closes', 1, ['camera', 'sound false']],
  ['what takes its place is up to whoever shows it', 0, ['sound false']],
])('%s', async (_what, reason, expected) => {
  begin();
  await settle();
  told.length = 0;
  end(reason);
  await settle();
  expect([told, useStatusBarModule().selectedScreenId]).toEqual([expected, null]);
});

test('a share without sound says so, also when the source before it had some', async () => {
  for (const [hasSound, notice] of [
    [false, '此次共享没有声音'],
    [true, '桌面音频捕获已开启'],
    [false, '此次共享没有声音'],
  ] as const) {
    begin(hasSound);
    await settle();
    expect(sharing.hasSound()).toBe(hasSound);
    // What was said of the source before it doesn't come back.
    expect(openToasts.map(({ message }) => message)).toEqual([notice]);
  }
  // The first share leaves `desktopAudioOn` at false, so no watcher runs and no sound entry
  // follows. The third turns it from true to false, which is passed on, but the watcher then
  // returns early and the warning stays.
  expect(told).toEqual(['screen', 'screen', 'sound true', 'screen', 'sound false']);
});

test('a share that the system refuses is told', () => {
  const fail = vi.spyOn(toast, 'error');
  live.av.emit('onError', { errcode: ENGINE_ERRORS.screenCannotStart, errmsg: '' });
  expect(fail).toHaveBeenCalledExactlyOnceWith('屏幕共享失败，请重试');
});

// The program's name has to end the title on Windows, so a page about PowerPoint doesn't count.
// The same title fails on macOS, where other patterns apply.
test.each([
  ['Lesson.pptx - PowerPoint', false, true],
  ['Lesson - WPS Office', false, true],
  ['PowerPoint tips - Browser', false, false],
  ['Lesson-Keynote', true, true],
  ['Lesson.pptx - PowerPoint', true, false],
])('window %s on macOS %s: slides %s', (name, isMac, expected) =>
  expect(isSlide(name, isMac)).toBe(expected),
);

// A meeting needs a title before the hyphen, and one that doesn't begin with `Window`. Elsewhere
// than on macOS no name counts.
test.each([
  ['Weekly-TencentMeeting', true, true],
  ['例会-腾讯会议', true, true],
  ['Window-TencentMeeting', true, false],
  ['-TencentMeeting', true, false],
  ['Weekly-TencentMeeting', false, false],
])('window %s on macOS %s: a meeting without its sound %s', (name, isMac, expected) =>
  expect(isMeeting(name, isMac)).toBe(expected),
);
