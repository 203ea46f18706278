/*
 * Plays one teacher with two computers, `host` and `laptop`, while the server answers late or
 * refuses. Each test opens a fresh live, sets faults by path, lets simulated time pass and then
 * compares what a page believes (`inClass`) with what the server records (`push.state`). The order
 * of entering, pressing and waiting makes each race.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { Chance } from '@foundation/testing/seeded';
import type { Teacher } from './people';
import { LIVES, loadLivePages, WholeLive } from './whole-live';

let live: WholeLive;
let host: Teacher;
let laptop: Teacher;
beforeEach(async () => {
  // A fixed seed keeps chance the same from run to run.
  live = await WholeLive.open(await loadLivePages(), LIVES.presenter, new Chance(1));
  [host, laptop] = live.teachers as [Teacher, Teacher];
});
afterEach(() => live.close());

/** At first the server refuses to know this teacher's computer, and doesn't tell of another one. */
function refuseOnce({ name: refused }: Teacher): void {
  // Counted down only when the named computer makes its claim, because `&&` stops earlier for
  // other requests. The first claim is refused, the second finds 0 and passes.
  let refusals = 1;
  live.faultOf = (name, path) => {
    if (path.endsWith('start_live')) return { kind: 'late request', ms: 2000 };
    if (path.endsWith('get_teacher_online_status')) return { kind: 'refusal' };
    const isClaim = name === refused && path.endsWith('set_current_teacher');
    return isClaim && refusals-- > 0 ? { kind: 'refusal' } : undefined;
  };
}

test('a start that the former computer has still sent ends', async () => {
  refuseOnce(laptop);
  host.enter();
  await live.time.pass(5000);
  host.page!.tools()!.live.press();
  // 300 ms is less than the 2000 ms by which `start_live` is held up, so the laptop enters while
  // the start is still on its way.
  await live.time.pass(300);
  laptop.enter();
  await live.time.pass(30_000);
  const { push } = live.record.studio;
  expect([laptop.page!.stores.live.inClass, push.state]).toEqual([false, 0]);
});

test.each([false, true])(
  'a live that has begun meanwhile goes on; former computer: %s',
  async (hasFormer) => {
    if (hasFormer) {
      laptop.enter();
      await live.time.pass(5000);
    }
    refuseOnce(host);
    host.enter();
    // The tools appear only after some time, so the test waits for them in short steps and presses
    // as soon as they exist.
    while (!host.page!.tools()) await live.time.pass(100);
    host.page!.tools()!.live.press();
    await live.time.pass(30_000);
    expect([host.page?.stores.live.inClass, live.record.studio.push.state]).toEqual([true, 1]);
  },
);

test('a live that began after a break ends once its teacher goes on with another computer', async () => {
  host.enter();
  await live.time.pass(5000);
  // The break of 12 seconds is over within the 20 that follow, so the press comes from a connected
  // page.
  host.breakOff(12_000);
  await live.time.pass(20_000);
  host.page!.tools()!.live.press();
  await live.time.pass(10_000);
  expect(live.record.studio.push.state).toBe(1);
  // The laptop isn't told that the teacher is here already.
  live.faultOf = (_name, path) =>
    path.endsWith('get_teacher_online_status') ? { kind: 'refusal' } : undefined;
  laptop.enter();
  await live.time.pass(30_000);
  const { push } = live.record.studio;
  expect([laptop.page!.stores.live.inClass, push.state]).toEqual([false, 0]);
});

test('whose live ended during a break reads that another computer has taken over, though messages come back last', async () => {
  host.enter();
  await live.time.pass(5000);
  host.page!.tools()!.live.press();
  await live.time.pass(10_000);
  host.network!.cut();
  await live.time.pass(30_000);
  laptop.enter();
  await live.time.pass(10_000);
  host.network!.mend();
  // The network is back but the message service isn't, so the engine's recovery arrives first;
  // messages follow three seconds later.
  host.network!.lose('/local/im');
  host.engine!.emit('onConnectionRecovery');
  await live.time.pass(3000);
  host.network!.mend();
  await live.time.pass(10_000);
  const told = live.journal.filter((line) => line.includes('host: “'));
  // Exactly one notice may appear: a second one about the ended live would fail here, too.
  expect(told).toEqual([expect.stringContaining('你的账号在其他设备登录直播间')]);
});
