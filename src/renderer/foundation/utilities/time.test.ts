/*
 * Checks date and duration formatting with fixed values, then adding days across both clock
 * changes of a time zone set through the environment.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { addDays, formatDate, formatDuration, secondsToClock } from './time';

afterEach(() => {
  // Without this the time zone of the last test would stay set for whatever runs after it.
  vi.unstubAllEnvs();
});

test.each([
  ['yyyy-MM-dd hh:mm:ss', '2026-03-05 07:08:09'],
  ['yy/M/d h:m', '26/3/5 7:8'],
  ['qS', '14'],
])('formatDate %s', (format, expected) => {
  // Month 2 is March, so the quarter is 1, and 4 ms makes "qS" give "14".
  expect(formatDate(format, new Date(2026, 2, 5, 7, 8, 9, 4))).toBe(expected);
});

test.each([
  [3725, 'hh:mm:ss', '01:02:05'],
  [90_000, 'hh:mm:ss', '25:00:00'],
  [90_000, 'dd hh', '01 01'],
  [125, 'ss', '125'],
  [59.9, 'mm:ss', '00:59'],
])('formatDuration %d as %s', (seconds, format, expected) => {
  expect(formatDuration(seconds, format)).toBe(expected);
});

test('a time that has passed shows nothing on a clock', () => {
  expect(secondsToClock(-1)).toBe('');
});

test('clock changes neither double nor drop a day', () => {
  vi.stubEnv('TZ', 'America/New_York');
  const friday = new Date(2026, 2, 6, 12);
  const days = [1, 2, 3].map((count) => formatDate('MM-dd hh', addDays(friday, count)));
  // In New York clocks go forward on 8 March 2026 and back on 1 November; each result is still
  // local midnight.
  expect(days).toEqual(['03-07 00', '03-08 00', '03-09 00']);
  expect(formatDate('MM-dd hh', addDays(new Date(2026, 9, 31, 12), 2))).toBe('11-02 00');
});
