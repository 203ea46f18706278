// @vitest-environment happy-dom
import { mount } from '@vue/test-utils';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openClass } from '../../testing/open-class';
import LessonReplay from './LessonReplay.vue';

/**
 * Takes the place of the player from hls.js. It is hoisted because vi.mock runs before ordinary
 * declarations; `on` keeps the listener as `fail`, so the test can raise an error itself.
 */
const stream = vi.hoisted(() => ({
  fail: (_event: string, _error: object) => {},
  on: (_event: string, listener: typeof stream.fail) => void (stream.fail = listener),
  loadSource() {},
  attachMedia() {},
  startLoad: vi.fn(),
  destroy: vi.fn(),
}));
vi.mock('hls.js', () => ({
  default: Object.assign(
    function Hls() {
      // Called with new, a function that returns an object yields that object; an arrow function
      // couldn't be called so.
      return stream;
    },
    { Events: { ERROR: 'hlsError' }, ErrorTypes: { NETWORK_ERROR: 'networkError' } },
  ),
}));

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test.each([
  ['goes on after a break of the network', 1, { code: 0 }, 1, null],
  ['ends when a part of it is gone', 1, { code: 404 }, 0, 'https://replay/lesson.m3u8'],
  ['that can never be loaded says so', 0, { code: 0 }, 0, 'https://replay/lesson.m3u8'],
])('a replay %s', async (_what, readyState, response, loads, source) => {
  // All rows share one stream, so calls from the row before would be counted.
  vi.clearAllMocks();
  vi.spyOn(HTMLMediaElement.prototype, 'readyState', 'get').mockReturnValue(readyState);
  const props = { address: 'https://replay/lesson.m3u8' };
  const view = mount(LessonReplay, { props, global: { plugins: openClass().plugins } });
  // The listener must be registered by now, or `fail` would still be the empty function.
  await vi.dynamicImportSettled();
  stream.fail('hlsError', { fatal: true, type: 'networkError', details: 'fragLoadError', response });
  // Lets five seconds of fake time pass for a delayed new attempt.
  await vi.advanceTimersByTimeAsync(5000);
  expect(stream.startLoad).toHaveBeenCalledTimes(loads);
  expect(view.get('video').element.getAttribute('src')).toBe(source);
  view.unmount();
  expect(stream.destroy).toHaveBeenCalled();
});
