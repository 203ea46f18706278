// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { effectScope, shallowRef } from 'vue';
import { useStillPicture } from './use-still-picture';

/**
 * Hoisted because `vi.mock` is moved above the other code and its factory needs this object. It
 * isn't reactive, so a change shows only when the value is read again.
 */
const sight = vi.hoisted(() => ({ value: true }));
vi.mock('@vueuse/core', async (original) => ({
  ...(await original<object>()),
  useElementVisibility: () => sight,
}));

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('MediaStream', class {});
  // `readyState` is compared with this level: the 4 below has a picture, the 0 at the end has
  // none.
  vi.stubGlobal('HTMLMediaElement', { HAVE_CURRENT_DATA: 2 });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test('a face stands still after 5 s in sight without a new picture, and no longer than until the next one', () => {
  const view = document.createElement('div');
  const stream = Object.assign(new MediaStream(), { active: true });
  // The count is read at each call, so raising the variable stands for a new picture.
  const video = { readyState: 4, srcObject: stream, getVideoPlaybackQuality: () => ({ totalVideoFrames }) };
  let totalVideoFrames = 1;
  vi.spyOn(view, 'querySelector').mockReturnValue(video as never);
  const isHidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(false);
  const scope = effectScope();
  const isStill = scope.run(() => useStillPicture(shallowRef(view)))!;
  const after = (seconds: number) => {
    vi.advanceTimersByTime(1000 * seconds);
    return isStill.value;
  };

  // The entries are evaluated in order and each moves the clock on: still false at 5 s, true at
  // 5.5 s.
  expect([after(5), after(0.5)]).toEqual([false, true]);
  totalVideoFrames++;
  expect(after(0.5)).toBe(false);
  // Nothing is sent to who doesn't look, and it takes a moment to begin again.
  isHidden.mockReturnValue(true);
  expect(after(60)).toBe(false);
  isHidden.mockReturnValue(false);
  sight.value = false;
  expect(after(60)).toBe(false);
  sight.value = true;
  // Time out of sight doesn't count: after 60 s hidden the wait starts over, false at 4.5 s and
  // true at 5 s.
  expect([after(4.5), after(0.5)]).toEqual([false, true]);
  // The end of a lost stream brings a last picture.
  stream.active = false;
  // The count rises here as well, but with an inactive stream that must not end the standstill.
  totalVideoFrames++;
  expect(after(0.5)).toBe(true);
  // The next stream has no picture yet.
  video.readyState = 0;
  expect(after(60)).toBe(false);
  scope.stop();
});
