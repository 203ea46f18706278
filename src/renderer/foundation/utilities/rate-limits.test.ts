/*
 * Runs each limiter on a fake clock and compares which calls got through, and at what millisecond.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { debounceFn, immediateDebounce, limitRate, throttle } from './rate-limits';

type Limit = (action: (call: string) => void, wait: number) => (call: string) => void;

const START = Date.UTC(2026, 0);

beforeEach(() => {
  vi.useFakeTimers({ now: START });
});
afterEach(() => {
  vi.useRealTimers();
});

/** Calls at the given times; gives back what ran and when. */
function runs(limit: Limit, times: number[]): string[] {
  const ran: string[] = [];
  const limited = limit((call) => ran.push(`${call} at ${Date.now() - START}`), 100);
  for (const time of times) setTimeout(() => limited(String(time)), time);
  // Also fires the timers that the limiter sets while the calls come in.
  vi.runAllTimers();
  return ran;
}

// In the last case call 0 runs at once, 550 replaces 500 and runs at 650. Call 700 comes before
// the limiter is free again at 750, so it waits until 800; by 900 it is free, and 1000 runs at
// once.
test.each<[string, Limit, number[], string[]]>([
  ['debounceFn', debounceFn, [0, 50, 120, 400], ['120 at 220', '400 at 500']],
  ['throttle', throttle, [0, 50, 120], ['0 at 0', '120 at 120']],
  ['trailing throttle', (run, wait) => throttle(run, wait, true), [0, 50, 120], ['0 at 100', '120 at 220']],
  ['limitRate', limitRate, [0, 30, 60, 300], ['0 at 0', '60 at 100', '300 at 300']],
  [
    'immediateDebounce',
    immediateDebounce,
    [0, 500, 550, 700, 1000],
    ['0 at 0', '550 at 650', '700 at 800', '1000 at 1000'],
  ],
])('%s', (_name, limit, times, expected) => {
  expect(runs(limit, times)).toEqual(expected);
});

test('limitRate goes on when the computer’s clock is set back', () => {
  const action = vi.fn();
  const limited = limitRate(action, 100);
  limited(1);
  // Moves the clock back an hour without firing timers. A limiter that compared clock times would
  // now stay shut for that hour.
  vi.setSystemTime(START - 3_600_000);
  vi.advanceTimersByTime(100);
  limited(2);
  expect(action.mock.calls).toEqual([[1], [2]]);
});
