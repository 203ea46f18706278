/*
 * Asks mayEnter directly, without a connection or signature, who gets into the rooms of lesson
 * 1001. Each test starts a platform of its own, so changes to the lesson don't reach the other
 * one.
 */
import { expect, test } from 'vitest';
import { BIG_CLASS_APP_ID } from '../../app-ids';
import { recordingRoomId } from '../../recording/ids';
import { startTestPlatform } from '../../test-platform';
import { recorderId } from '../../world/open-room';
import { mayEnter } from './may-enter';

test('the room in which a class is recorded is for its recorder and the teaching side', async () => {
  const { cloud, close } = await startTestPlatform();
  const { world } = cloud.services;
  const lesson = world.data.lessons['1001']!;
  const enters = (userId: string) =>
    mayEnter(world, BIG_CLASS_APP_ID, recordingRoomId(lesson), userId, 'group');
  expect(['lt_1001_t1', 'la_1001_a1', recorderId(lesson)].map(enters)).toEqual([true, true, true]);
  // A student of this very class, and a teacher of another one, whose id matches no member here.
  expect(['lu_1001_s1', 'lt_1002_t1'].map(enters)).toEqual([false, false]);
  await close();
});

test('a class that is moved to tomorrow is closed to students who have their signatures already', async () => {
  const { cloud, close } = await startTestPlatform();
  const { world } = cloud.services;
  const lesson = world.data.lessons['1001']!;
  const enter = () =>
    ['lt_1001_t1', 'la_1001_a1', 'lu_1001_s1'].map((userId) =>
      mayEnter(world, BIG_CLASS_APP_ID, lesson.room_id, userId, 'board'),
    );
  expect(enter()).toEqual([true, true, true]);
  // In milliseconds. A class begun 10 minutes ago now starts in 85,800 seconds, far beyond the
  // 1,800 within which students may enter.
  lesson.start_at += 24 * 60 * 60_000;
  expect(enter()).toEqual([true, true, false]);
  await close();
});
