/*
 * Asks both ways round who goes first: `lt_` beats `la_` even with a higher number.
 */
import { expect, test } from 'vitest';
import { goesFirst } from './members';

test.each([
  ['lt_9', 'la_1'],
  ['la_1', 'la_2'],
  ['lt_1', 'lt_2'],
])('of two who begin the same thing, the one of %s counts before %s, whoever asks', (first, second) => {
  expect([goesFirst(first, second), goesFirst(second, first)]).toEqual([true, false]);
});
