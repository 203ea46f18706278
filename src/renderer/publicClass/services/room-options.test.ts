/*
 * Checks the defaults of `roomOptionsOf` for `userType` and `isShow`: a missing, empty or null
 * field counts as 1, while an explicit 0 stays 0.
 */
import { expect, test } from 'vitest';
import type { RoomInfo } from '../records';
import { roomOptionsOf } from './room-options';

test.each<[string, object, [userType: number, isShow: number]]>([
  ['says nothing of it', {}, [1, 1]],
  ['leaves it empty', { is_show: '', user_type: null }, [1, 1]],
  ['hides it', { is_show: 0, user_type: 1 }, [1, 0]],
])('who sees what a teacher writes, in a room that %s', (_what, record, expected) => {
  const { userType, isShow } = roomOptionsOf(record as RoomInfo, 'u_1');
  expect([userType, isShow]).toEqual(expected);
});
