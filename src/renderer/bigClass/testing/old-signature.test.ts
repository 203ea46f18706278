/*
 * Lets the teacher's signature run out, breaks his line for no time or for half a minute, and
 * checks that the messenger and the gateway both have him again.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { BIG_CLASS_APP_ID } from '../../../../platform/local-cloud/app-ids';
import { loadMember, WholeClass } from './whole-class';

const DAY_S = 25 * 60 * 60;

/**
 * Both cases use this one room, so the second starts with the teacher as the first left him.
 */
let room: WholeClass;
beforeAll(async () => {
  room = await WholeClass.open(await loadMember(), () => 0);
  room.members.teacher.enter();
  await room.time.pass(5000);
});
afterAll(() => room.close());

test.each([0, 30_000])(
  'who was cut off for %i ms comes back into the class although his signature has ended',
  async (breakMs) => {
    const { network, userId } = room.members.teacher;
    const { gateway, messenger, world } = room.platform.cloud.services;
    const { room_id } = world.data.lessons['1001']!;
    // The clock is moved before the cut, so that the signature has already ended when he connects
    // again.
    await room.time.during(room.platform.hook('clock', { seconds: DAY_S }));
    network!.cut();
    await room.time.pass(breakMs);
    network!.mend();
    // The old signature is refused at once; for the new one the service is out of reach at first.
    await room.time.during(room.platform.hook('im', { do: 'drop', userId, seconds: 3 }));
    await room.time.pass(90_000);
    expect(messenger.onlineUsers(BIG_CLASS_APP_ID, room_id)).toContain(userId);
    expect(gateway.has(BIG_CLASS_APP_ID, room_id, userId)).toBe(true);
  },
);
