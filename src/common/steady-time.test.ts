import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { followSystemStart, steadyNow } from './steady-time';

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

test('a clock that is set forward changes nothing once the start of the system is known', () => {
  let systemStart = Date.now() - HOUR_MS;
  followSystemStart(() => systemStart);
  const before = steadyNow();
  vi.setSystemTime(Date.now() + HOUR_MS);
  expect(steadyNow() - before).toBe(HOUR_MS);
  // Asleep for an hour, and then put right by half an hour.
  vi.setSystemTime(Date.now() + 1.5 * HOUR_MS);
  systemStart += HOUR_MS / 2;
  expect(steadyNow() - before).toBe(2 * HOUR_MS);
  vi.setSystemTime(Date.now() - HOUR_MS);
  systemStart -= HOUR_MS;
  expect(steadyNow() - before).toBe(2 * HOUR_MS);
  vi.setSystemTime(Date.now() + HOUR_MS);
  systemStart += HOUR_MS;
  expect(steadyNow() - before).toBe(2 * HOUR_MS);
});
