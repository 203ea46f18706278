/*
 * Asks mayEnter about users from a test platform's own data: first for the room in which a class
 * is recorded, then for the two rooms of a live. Each test starts a platform and closes it at its
 * end, so they share no state.
 */
import { expect, test } from 'vitest';
import { BIG_CLASS_APP_ID, PUBLIC_CLASS_APP_ID } from '../app-ids';
import { recordingRoomId } from '../recording/ids';
import { startTestPlatform } from '../test-platform';
import { recorderId } from '../world/open-room';
import { mayEnter } from './may-enter';

test('the room in which a class is recorded is for its recorder and the teaching side', async () => {
  const { cloud, close } = await startTestPlatform();
  const { world } = cloud.services;
  const lesson = world.data.lessons['1001']!;
  const enters = (userId: string) => mayEnter(world, BIG_CLASS_APP_ID, recordingRoomId(lesson), userId);
  expect(['lt_1001_t1', 'la_1001_a1', recorderId(lesson)].map(enters)).toEqual([true, true, true]);
  // The second id belongs to lesson 1002, as its middle part says, so teaching elsewhere opens
  // nothing here.
  expect(['lu_1001_s1', 'lt_1002_t1'].map(enters)).toEqual([false, false]);
  await close();
});

test('the rooms of a live are for its teachers', async () => {
  const { cloud, close } = await startTestPlatform();
  const { world } = cloud.services;
  const { room_id, group_id } = world.data.lives.live_1!;
  const enters = (appId: string, roomId: string, userId: string) => mayEnter(world, appId, roomId, userId);
  for (const room of [room_id, group_id]) {
    expect(enters(PUBLIC_CLASS_APP_ID, room, 'u_t2')).toBe(true);
    expect(enters(PUBLIC_CLASS_APP_ID, room, 'u_s1')).toBe(false);
  }
  // Under the other app this id matches no lesson, and mayEnter lets anybody into rooms that it
  // doesn't know.
  expect(enters(BIG_CLASS_APP_ID, room_id, 'lu_s1')).toBe(true);
  await close();
});
