/*
 * Checks the offered page numbers near both ends, in the middle and for a count that needs no gap.
 */
import { expect, test } from 'vitest';
import { offeredPages } from './pages';

test.each([
  [1, 7, '1 2 3 4 5 6 7'],
  [4, 20, '1 2 3 4 5 6 … 20'],
  [5, 20, '1 … 3 4 5 6 7 … 20'],
  [17, 20, '1 … 15 16 17 18 19 20'],
])('page %i of %i offers %s', (current, count, offered) => {
  expect(
    offeredPages(current, count)
      .map((page) => page ?? '…')
      .join(' '),
  ).toBe(offered);
});
