/*
 * A mixed list yields just its records, their texts read as numbers: "1" becomes 1, while null
 * gives an empty list.
 */
import { expect, test } from 'vitest';
import { eachOf, numbersOf } from './wire-numbers';

test('one entry of a list that is no record takes none of the others with it', () => {
  const read = eachOf(numbersOf<{ state: number }>('state'));
  const list = JSON.parse('[null, {"state": "1"}, 5, {"state": 2}, "x"]');
  expect(read(list)).toEqual([{ state: 1 }, { state: 2 }]);
  expect(read(null)).toEqual([]);
});
