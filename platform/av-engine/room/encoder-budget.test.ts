/*
 * Drives the encoder budget with a stubbed pressure observer, a fixed number of processors and
 * fake timers, and collects each budget it announces.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { followEncoderBudget } from './encoder-budget';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('the budget grows with the processors, shrinks while they are busy, and recovers', () => {
  vi.useFakeTimers();
  let report = (_state: string) => {};
  class PressureObserver {
    constructor(changed: (records: { state: string }[]) => void) {
      report = (state) => changed([{ state }]);
    }
    observe = async () => {};
    disconnect = () => {};
  }
  vi.stubGlobal('PressureObserver', PressureObserver);
  vi.stubGlobal('navigator', { hardwareConcurrency: 8 });
  const budgets: number[] = [];
  const stop = followEncoderBudget((budget) => budgets.push(budget));
  // Reports a state once and lets the time pass; the result is the latest budget, not necessarily
  // a new one.
  const after = (state: string, seconds: number) => {
    report(state);
    vi.advanceTimersByTime(1000 * seconds);
    return budgets.at(-1);
  };
  expect(budgets).toEqual([560]);
  expect(after('serious', 4)).toBe(405);
  // A long critical state leads down to 40 and not to zero.
  expect(after('critical', 60)).toBe(40);
  expect(after('nominal', 60)).toBe(560);
  stop();
  // After the stop even a critical report leaves the last budget standing.
  expect(after('critical', 4)).toBe(560);
});
