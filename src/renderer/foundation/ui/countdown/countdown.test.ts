/*
 * Feeds orders straight into a Countdown, without a worker, and records what it posts while fake
 * time passes. Each table row lists messages with the seconds to wait after each, then the values
 * expected from all of them together. The last test looks only at the close callback.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Countdown, CountdownStatus, type CountdownMessage } from './countdown';

const { start, stop, clear, restart } = CountdownStatus;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** Each message is followed by some seconds. */
test.each<[string, [CountdownMessage, number][], number[]]>([
  ['down to zero, where it stays', [[{ status: start, duration: 2 }, 4]], [1, 0, 0, 0]],
  ['below zero on demand', [[{ status: start, duration: 1, needToNegative: true }, 3]], [0, -1, -2]],
  ['up from the past time', [[{ status: start, isPositive: true, pastTime: 60 }, 3]], [60, 61, 62]],
  ['nothing without a duration', [[{ status: start }, 3]], []],
  [
    'one count at a time',
    [
      [{ status: start, duration: 9 }, 1],
      [{ status: start, duration: 5 }, 1],
    ],
    [8, 7],
  ],
  [
    'on from where it stopped',
    [
      [{ status: start, duration: 9, handleClose: true }, 2],
      [{ status: stop }, 5],
      [{ status: restart }, 2],
    ],
    [8, 7, 6, 5],
  ],
  [
    'nothing more once cleared',
    [
      [{ status: start, duration: 9, handleClose: true }, 1],
      [{ status: clear }, 5],
      [{ status: restart }, 2],
    ],
    [8],
  ],
])('counts %s', (_name, orders, posted) => {
  // Nothing is posted at the start itself: the first value comes one second later, so a countdown
  // from 9 begins with 8.
  const seconds: number[] = [];
  const countdown = new Countdown((second) => seconds.push(second), vi.fn());
  for (const [message, wait] of orders) {
    // A start during a running countdown changes neither its end nor its order: after 9 has posted
    // 8, the start with 5 is followed by 7, not 4.
    countdown.receive(message);
    vi.advanceTimersByTime(wait * 1000);
  }
  expect(seconds).toEqual(posted);
});

test('a worker ends with its count unless it is kept', () => {
  const close = vi.fn();
  const kept = new Countdown(vi.fn(), close);
  kept.receive({ status: start, duration: 5, handleClose: true });
  kept.receive({ status: clear });
  expect(close).not.toHaveBeenCalled();
  // The mock is shared with the kept countdown, so one call in total also shows that the first one
  // never closed.
  new Countdown(vi.fn(), close).receive({ status: clear });
  expect(close).toHaveBeenCalledOnce();
});
