import { expect, test } from 'vitest';
import { BIG_CLASS_APP_ID, PUBLIC_CLASS_APP_ID } from '../app-ids';
import { startTestPlatform } from '../test-platform';
import { mayEnter } from './may-enter';

test('the rooms of a live are for its teachers', async () => {
  const { cloud, close } = await startTestPlatform();
  const { world } = cloud.services;
  const { room_id, group_id } = world.data.lives.live_1!;
  const enters = (appId: string, roomId: string, userId: string) => mayEnter(world, appId, roomId, userId);
  for (const room of [room_id, group_id]) {
    expect(enters(PUBLIC_CLASS_APP_ID, room, 'u_t2')).toBe(true);
    expect(enters(PUBLIC_CLASS_APP_ID, room, 'u_s1')).toBe(false);
  }
  expect(enters(BIG_CLASS_APP_ID, room_id, 'lu_s1')).toBe(true);
  await close();
});
