/*
 * Checks picking from records and lists, and the sorting of users by the sound of their names.
 */
import { expect, test } from 'vitest';
import { pickValues, randomPick } from './lists';
import { loadSounds, sortUsersByName } from './sort-users';

test('records are picked in the order of their ids', () => {
  // `x` is missing and the 0 of `b` is falsy, so both drop out.
  expect(pickValues({ a: 1, b: 0, c: 3 }, ['c', 'x', 'b', 'a'])).toEqual([3, 1]);
  expect(pickValues({ a: 1 }, 'a')).toEqual([1]);
});

test('random picks are distinct', () => {
  const list = [1, 2, 3, 4, 5];
  const picked = randomPick(4, list);
  expect(new Set(picked).size).toBe(4);
  expect(list).toEqual([1, 2, 3, 4, 5]);
  // Asking for more than there are gives the whole list in its order.
  expect(randomPick(9, list)).toEqual(list);
});

test('names are sorted by sound: letters, numbers, others', async () => {
  await loadSounds();
  const names = ['☆', '王芳', '3班', 'bob', '(Anna)', '李雷', '12'];
  // The bracket before Anna doesn't count, 李 (li) precedes 王 (wang), and 12 stands before 3
  // because digits are compared one by one, not as whole numbers.
  const sorted = sortUsersByName(names.map((user_name) => ({ user_name })));
  expect(sorted.map(({ user_name }) => user_name)).toEqual([
    '(Anna)',
    'bob',
    '李雷',
    '王芳',
    '12',
    '3班',
    '☆',
  ]);
});
