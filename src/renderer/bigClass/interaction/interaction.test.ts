/*
 * Checks the digit turning of the countdown and the order and length of the reward ranking, both
 * without a page.
 */
import { expect, test, vi } from 'vitest';
import type { MemberRecord } from '@common/records';

vi.mock('@foundation/ui', () => ({}));
const { digitsOf, turn } = await import('./countdown/digits');
const { ranked } = await import('./rewards/use-rank-list');

// 300 seconds read 0500. A digit turns by itself, without a carry: the last 0 turned down gives
// 0509, and in 5959 the leading 5 turned up wraps to 0.
test.each([
  [300, 0, 1, '1500'],
  [300, 2, 1, '0510'],
  [300, 3, -1, '0509'],
  [3599, 0, 1, '0959'],
])('%d seconds, digit %d turned by %d: %s', (seconds, position, step, shown) => {
  expect(digitsOf(turn(seconds, position, step as 1 | -1)).join('')).toBe(shown);
});

// The member with role 0 takes one of twenty places but isn't shown, which leaves 19.
test('the rank list counts places over everybody and shows students', () => {
  const members = Array.from({ length: 25 }, (_one, index) => ({
    user_id: `s${String(index).padStart(2, '0')}`,
    role: index === 24 ? 0 : 1,
    is_assistant: 0,
    reward: index === 3 ? 2 : undefined,
  })) as unknown as MemberRecord[];
  const list = ranked(members).map(({ user_id }) => user_id);
  expect(list.slice(0, 2)).toEqual(['s03', 's23']);
  expect(list).toHaveLength(19);
});
