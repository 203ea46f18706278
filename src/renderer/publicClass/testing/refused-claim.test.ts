/*
 * Presses start on one computer while that request is held up for two seconds, and enters with the
 * laptop 300 ms later, whose first claim is refused. Half a minute later neither the laptop nor
 * the server may have a running live.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { Chance } from '@foundation/testing/seeded';
import type { Teacher } from './people';
import { LIVES, loadLivePages, WholeLive } from './whole-live';

let live: WholeLive;
beforeAll(
  async () => void (live = await WholeLive.open(await loadLivePages(), LIVES.presenter, new Chance(1))),
);
afterAll(() => live.close());

test('a start that the former computer has still sent ends, though the server refused to know the new one at first', async () => {
  let refusals = 1;
  live.faultOf = (name, path) => {
    if (path.endsWith('start_live')) return { kind: 'late request', ms: 2000 };
    const isClaim = name.includes('laptop') && path.endsWith('set_current_teacher');
    // The claim is asked about first, so other requests don't use up the one refusal.
    return isClaim && refusals-- > 0 ? { kind: 'refusal' } : undefined;
  };
  const [host, laptop] = live.teachers as [Teacher, Teacher];
  host.enter();
  await live.time.pass(5000);
  host.page!.tools()!.live.press();
  await live.time.pass(300);
  laptop.enter();
  await live.time.pass(30_000);
  const { push } = live.record.studio;
  expect([laptop.page!.stores.live.inClass, push.state]).toEqual([false, 0]);
});
