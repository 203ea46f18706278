import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { InStep } from './in-step';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

test('a change during a slow answer is asked for again, and a failure is repeated', async () => {
  let [stored, shown] = ['old', ''];
  const failures = [new Error('Not now'), new Error('Failed to fetch')];
  const load = vi.fn(async () => {
    const answer = stored;
    await new Promise((resolve) => setTimeout(resolve, 100));
    if (failures.length > 0) throw failures.shift();
    shown = answer;
  });
  const state = new InStep(load);
  void state.update();
  await vi.advanceTimersByTimeAsync(10_000);
  expect([load.mock.calls.length, shown]).toEqual([3, 'old']);

  const first = state.update();
  stored = 'new';
  const second = state.update();
  await vi.advanceTimersByTimeAsync(200);
  await Promise.all([first, second]);
  expect([load.mock.calls.length, shown]).toEqual([5, 'new']);
});
