// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { effectScope } from 'vue';
import { HttpFailure } from '../../http/http-failure';
import { useLoad } from './use-load';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('after a failure it loads by itself, however slow the server is', async () => {
  const ask = vi.fn(() => new Promise<string>((resolve) => setTimeout(() => resolve('lives'), 8000)));
  ask.mockRejectedValueOnce(new HttpFailure({ url: 'lives', msg: 'Too busy', code: 9 }));
  const show = vi.fn();
  const scope = effectScope();
  const { load, failure } = scope.run(() => useLoad(ask, show))!;

  await load();
  expect(failure.value).toBe('Too busy');
  // The retry starts after 5000 ms and its answer takes 8000 ms, so it arrives at 13,000 ms.
  // Another request in between would overtake it and its answer would be dropped.
  await vi.advanceTimersByTimeAsync(14_000);
  expect(show.mock.calls).toEqual([['lives']]);
  expect(failure.value).toBe('');

  // Success ends the waiting and clears the timer, so the count stays at the failed request and
  // its one retry.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(ask).toHaveBeenCalledTimes(2);
  scope.stop();
});

test('an overtaken answer is no success', async () => {
  // The first request answers after the second, so its load() gives false and its answer is never
  // shown.
  const delays = [500, 0];
  const ask = () => new Promise((resolve) => setTimeout(resolve, delays.shift()));
  const show = vi.fn();
  const scope = effectScope();
  const { load } = scope.run(() => useLoad(ask, show))!;
  const loads = Promise.all([load(), load()]);
  await vi.advanceTimersByTimeAsync(500);
  expect(await loads).toEqual([false, true]);
  expect(show).toHaveBeenCalledTimes(1);
  scope.stop();
});
