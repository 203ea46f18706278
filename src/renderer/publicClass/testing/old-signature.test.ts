import { afterAll, beforeAll, expect, test } from 'vitest';
import { Chance } from '@foundation/testing/seeded';
import { PUBLIC_CLASS_APP_ID } from '../../../../platform/local-cloud/app-ids';
import { LIVES, loadLivePages, WholeLive } from './whole-live';

const DAY_S = 25 * 60 * 60;

let live: WholeLive;
beforeAll(async () => {
  live = await WholeLive.open(await loadLivePages(), LIVES.presenter, new Chance(1));
  live.teachers[0]!.enter();
  await live.time.pass(5000);
});
afterAll(() => live.close());

/** Time without a new signature after the break. */
const REFUSED_MS = 5000;

test.each([
  [0, 0],
  [30_000, 0],
  [30_000, REFUSED_MS],
])(
  'who was cut off for %i ms comes back into the live although his signature has ended, and a new one is refused for %i ms',
  async (breakMs, refusedMs) => {
    const { network, userId } = live.teachers[0]!;
    const { gateway, messenger } = live.platform.cloud.services;
    const { room_id, group_id } = live.record;
    await live.time.during(live.platform.hook('clock', { seconds: DAY_S }));
    network!.cut();
    await live.time.pass(breakMs);
    network!.mend();
    const end = Date.now() + refusedMs;
    live.faultOf = (_name, path) =>
      path.endsWith('v2/room_info') && Date.now() < end ? { kind: 'refusal' } : undefined;
    // The old signature is refused at once; for the new one the service is out of reach at first.
    await live.time.during(live.platform.hook('im', { do: 'drop', userId, seconds: 3 }));
    // The longest pause of the gateway’s client between two tries.
    await live.time.pass(90_000);
    expect(messenger.onlineUsers(PUBLIC_CLASS_APP_ID, room_id)).toContain(userId);
    expect(gateway.has(PUBLIC_CLASS_APP_ID, group_id, userId)).toBe(true);
  },
);
