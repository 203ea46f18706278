import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { steadyNow } from './steady-time';

const HOUR_MS = 3_600_000;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test.each([
  ['sleep counts, the page’s own clock may stand still meanwhile', HOUR_MS, HOUR_MS],
  ['a clock that is set back changes nothing', -8 * HOUR_MS, 0],
])('%s', (_name, jump, expected) => {
  const before = steadyNow();
  vi.setSystemTime(Date.now() + jump);
  expect(steadyNow() - before).toBe(expected);
  vi.advanceTimersByTime(5000);
  expect(steadyNow() - before).toBe(expected + 5000);
});
