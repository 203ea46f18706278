// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openClass } from '../testing/open-class';
import { useShareFailed } from './use-share-failed';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * `screens` is what the system lists at every try: one entry lets a try succeed, an empty array
 * makes them all fail.
 */
function openTip(screens: object[]) {
  const outcomes = { onRecovered: vi.fn(), onGivenUp: vi.fn() };
  const errorReport = vi.fn().mockResolvedValue({});
  const { enter } = openClass({
    services: { quorvoTrtc: { screens: { getScreenCaptureList: () => screens } }, user: { errorReport } },
  });
  const tip = enter(() => useShareFailed(outcomes));
  tip.show();
  return { ...outcomes, errorReport, tip };
}

test('a share goes on when the second try finds a screen', async () => {
  const { tip, onRecovered } = openTip([{}]);
  // Not awaited, so that the test can move the fake clock on while the try is under way.
  void tip.act();
  await vi.advanceTimersByTimeAsync(1000);
  expect([tip.isOpen.value, onRecovered.mock.calls.length]).toEqual([false, 1]);
});

test('after a second failure the operator is told, and the share is given up once', async () => {
  const { tip, onGivenUp, errorReport } = openTip([]);
  void tip.act();
  await vi.advanceTimersByTimeAsync(1000);
  void tip.act();
  await vi.advanceTimersByTimeAsync(0);
  // The tip is still open after the failed second try; the report has gone out, but giving up is
  // left to `cancel`.
  expect([tip.isOpen.value, errorReport.mock.calls.length]).toEqual([true, 1]);
  tip.cancel();
  // A further second passes, so that a late second call of `onGivenUp` would be counted.
  await vi.advanceTimersByTimeAsync(1000);
  expect(onGivenUp).toHaveBeenCalledTimes(1);
});
