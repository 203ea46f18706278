/*
 * Plays random lives from seeds and checks, after every round, that the clients have settled on
 * the same state. The host, the third teacher and the first viewer take part. Each round brings
 * back a teacher who has gone, starts the live if it isn't running, and lets presses happen under
 * faults. Calming the live and settling it then has to leave no differences.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { Chance, trialsOf } from '@foundation/testing/seeded';
import { press } from './happenings';
import type { Teacher } from './people';
import { LIVES, loadLivePages, WholeLive, type LivePages } from './whole-live';

const { seeds, faults: faultRate } = trialsOf('LIVE', '0');
const ROUNDS = 8;
const MOST_PRESSES = 5;
const STARTED_MS = 15_000;

let pages: LivePages;
beforeAll(async () => void (pages = await loadLivePages()));

test.each(seeds)('viewers get what whoever presents has pressed last: seed %i', async (seed) => {
  const chance = new Chance(5000 + seed);
  vi.spyOn(Math, 'random').mockImplementation(new Chance(seed).next);
  const live = await WholeLive.open(pages, seed % 2 ? LIVES.presenter : LIVES.table, new Chance(1000 + seed));
  // Odd seeds get the single presenter and even ones the round table. Seeds 0 and 1 keep
  // documents, 2 and 3 don't, so four seeds in a row cover each combination.
  Object.assign(live, { isFar: true, keepsDocuments: seed % 4 < 2 });
  try {
    const [host, , teacher] = live.teachers as [Teacher, Teacher, Teacher];
    for (const person of [host, teacher, live.viewers[0]!]) person.enter();
    await live.time.pass(5000);
    void host.page!.tools()!.openDocument();
    if (live.record.is_round_table) void teacher.page!.services.stage.join();
    for (let round = 0; round < ROUNDS; round += 1) {
      if (!host.page) host.enter();
      if (!teacher.page) teacher.enter();
      await live.time.pass(5000);
      const { studio, is_round_table } = live.record;
      if (!studio.push.state) {
        // What is shown before the start, too, has to stay.
        live.log(press(live, chance));
        await live.time.pass(STARTED_MS);
        const starter = studio.stage[teacher.userId] && !is_round_table ? teacher : host;
        if (starter.canPress) starter.page!.tools()!.live.press();
      }
      await live.time.pass(STARTED_MS);
      // No two rounds share this number: seed 2 in round 3 gives 19, and seed 3 begins at 24.
      live.disturb(new Chance(seed * ROUNDS + round), faultRate);
      for (let count = chance.between(1, MOST_PRESSES); count > 0; count -= 1) {
        live.log(press(live, chance));
        await live.time.pass(chance.between(0, 2000));
      }
      live.calm();
      const differences = await live.settle();
      expect(differences, [...live.journal, ...differences].join('\n')).toEqual([]);
    }
  } finally {
    await live.close();
  }
});
