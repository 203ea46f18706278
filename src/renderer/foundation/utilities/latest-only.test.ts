/*
 * Checks which answers still count when several questions are under way at once.
 */
import { expect, test } from 'vitest';
import { newestAnswer } from './latest-only';

test.each([
  ['in their order', [0, 1, 2], [0, 1, 2]],
  ['late', [1, 0, 2], [1, 2]],
  ['or not at all', [0], [0]],
])('answers that come %s take nothing back from a newer one', (_how, order, shown) => {
  const begin = newestAnswer();
  const questions = [begin(), begin(), begin()];
  // For the order 1, 0, 2 answer 0 is refused, as 1 was shown already.
  expect(order.filter((number) => questions[number]!())).toEqual(shown);
});
