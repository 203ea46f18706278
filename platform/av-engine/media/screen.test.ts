import { afterEach, expect, test, vi } from 'vitest';
import { ScreenCapture } from './screen';

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test('a shared window is sent at its real size, also when that changes', async () => {
  vi.useFakeTimers();
  let size = { width: 1920, height: 1080 };
  const track = { getSettings: () => ({ ...size, displaySurface: 'window' }), stop() {} };
  const stream = { getVideoTracks: () => [track], getAudioTracks: () => [], getTracks: () => [track] };
  vi.stubGlobal('navigator', { mediaDevices: { getDisplayMedia: () => Promise.resolve(stream) } });
  const sizes: unknown[] = [];
  const screen: ScreenCapture = new ScreenCapture({
    events: { emit() {}, emitLater() {} } as never,
    onPicture() {},
    onChange: () => sizes.push(screen.picture?.width),
  });
  await screen.start();
  for (const width of [1920, 500, 500, 800]) {
    size = { width, height: 400 };
    await vi.advanceTimersByTimeAsync(500);
  }
  screen.stop();
  expect(sizes).toEqual([1920, 500, 800]);
  expect(vi.getTimerCount()).toBe(0);
});
