/*
 * Runs `ScreenCapture` against a faked picker and judges it by the events it sends and the sizes
 * it reports. `share` has to come before `start`, which asks the picker. The fake tracks are
 * changed afterwards to play a window being minimised, opened or resized.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { ScreenCapture } from './screen';

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

function share(track: object) {
  const stream = { getVideoTracks: () => [track], getAudioTracks: () => [], getTracks: () => [track] };
  vi.stubGlobal('navigator', { mediaDevices: { getDisplayMedia: () => Promise.resolve(stream) } });
}

test('a minimised window is not resumed before its user opens it', async () => {
  const track = { getSettings: () => ({ displaySurface: 'window' }), stop() {}, muted: true };
  share(track);
  const emitLater = vi.fn();
  const events = { emit() {}, emitLater } as never;
  const screen = new ScreenCapture({ events, onPicture() {}, onChange() {} });
  await screen.start();
  screen.resume();
  // Only `resume` sends this event through `emitLater`; a window found open again is told through
  // `emit`.
  const resumes = () => emitLater.mock.calls.filter(([name]) => name === 'onScreenCaptureResumed').length;
  expect(resumes()).toBe(0);
  track.muted = false;
  screen.resume();
  expect(resumes()).toBe(1);
  screen.stop();
});

test('a minimised window is told of until it is open or another is shared, also where the system gives a dot', async () => {
  vi.useFakeTimers();
  let width = 800;
  share({ getSettings: () => ({ width, height: width, displaySurface: 'window' }), stop() {}, muted: false });
  const emit = vi.fn();
  const screen = new ScreenCapture({
    events: { emit, emitLater() {} } as never,
    onPicture() {},
    onChange() {},
  });
  await screen.start();
  emit.mockClear();
  // The loop writes to the outer `width`, which the track reads, and each step is one size check.
  // The second 2 is no change and 700 is still open, so neither tells anything.
  for (width of [2, 2, 900, 700, 2]) await vi.advanceTimersByTimeAsync(500);
  const [paused, resumed] = ['onScreenCapturePaused', 'onScreenCaptureResumed'];
  expect(emit.mock.calls.map(([name]) => name)).toEqual([paused, resumed, paused]);

  // The last step left the window minimised, so the new share has to take that pause back.
  width = 1920;
  await screen.start();
  expect(emit).toHaveBeenLastCalledWith(resumed, expect.anything());
  screen.stop();
});

test('a shared window is sent at its real size, also when that changes', async () => {
  vi.useFakeTimers();
  let size = { width: 1920, height: 1080 };
  share({ getSettings: () => ({ ...size, displaySurface: 'window' }), stop() {} });
  const sizes: unknown[] = [];
  const screen: ScreenCapture = new ScreenCapture({
    events: { emit() {}, emitLater() {} } as never,
    onPicture() {},
    onChange: () => sizes.push(screen.picture?.width),
  });
  await screen.start();
  // The first step changes only the height, from 1080 to 400, which counts too; the second 500
  // changes nothing, so four steps give three sizes.
  for (const width of [1920, 500, 500, 800]) {
    size = { width, height: 400 };
    await vi.advanceTimersByTimeAsync(500);
  }
  screen.stop();
  expect(sizes).toEqual([1920, 500, 800]);
  // A timer left over would go on checking a stopped track.
  expect(vi.getTimerCount()).toBe(0);
});
