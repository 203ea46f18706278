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
  await vi.advanceTimersByTimeAsync(14_000);
  expect(show.mock.calls).toEqual([['lives']]);
  expect(failure.value).toBe('');

  await vi.advanceTimersByTimeAsync(60_000);
  expect(ask).toHaveBeenCalledTimes(2);
  scope.stop();
});
