/*
 * Plays random lives from seeds and demands that the pages and the server agree after each of
 * three storms and again after the end. Acts and faults are drawn from the seed, so a failing one
 * can be played again.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { Chance, trialsOf } from '@foundation/testing/seeded';
import { happen } from './happenings';
import type { Teacher } from './people';
import { LIVES, loadLivePages, WholeLive, type LivePages } from './whole-live';

const { seeds, faults: faultRate } = trialsOf('LIVE', '0');
const STORMS = 3;
const STEPS = 20;
const LONGEST_END_MS = 20_000;
/** From the end of a break until its teacher can start the live. */
const RETURN_MS = 5000;

let pages: LivePages;
beforeAll(async () => void (pages = await loadLivePages()));

test.each(seeds)(
  'everybody and the server hold the same live after whatever happened: seed %i',
  async (seed) => {
    // Faults have their own generator and take no draws from the acts.
    const [chance, faults] = [new Chance(seed), new Chance(-seed)];
    vi.spyOn(Math, 'random').mockImplementation(new Chance(seed).next);
    // Four seeds in a row cover each pairing: 5 is a presenter's live that keeps documents, 6 a
    // round table that does not.
    const liveId = seed % 2 ? LIVES.presenter : LIVES.table;
    const live = await WholeLive.open(pages, liveId, new Chance(1000 + seed));
    Object.assign(live, { isFar: true, keepsDocuments: seed % 4 < 2 });
    const disturb = () => live.disturb(faults, faultRate);
    const agree = async () => {
      // Faults stop first; otherwise the pages could not settle.
      live.calm();
      const differences = await live.settle();
      expect(differences, [...live.journal, ...differences].join('\n')).toEqual([]);
    };
    try {
      const [host, , teacher] = live.teachers as [Teacher, Teacher, Teacher];
      for (const person of [host, teacher, ...live.viewers]) person.enter();
      do await live.time.pass(3000);
      while (!host.page!.tools());
      // Half of the lives begin with a break: one of 12,000 ms lets 17,000 ms pass before the
      // start.
      const absenceMs = chance.isHit(0.5) ? chance.between(10_000, 20_000) : 0;
      if (absenceMs) {
        host.breakOff(absenceMs);
        await live.time.pass(absenceMs + RETURN_MS);
      }
      host.page!.tools()!.live.press();
      for (let storm = 0; storm < STORMS; storm += 1) {
        disturb();
        const unrest = chance.oneOf([0.15, 0.4]);
        for (let step = 0; step < STEPS; step += 1) {
          live.log(happen(live, chance, unrest));
          await live.time.pass(chance.between(0, 3000));
        }
        await agree();
      }
      disturb();
      live.log('whoever presents ends the live');
      live.isLastStorm = true;
      for (const { canPress, page } of live.teachers) {
        // Not awaited, so that several presenters end at the same moment.
        if (canPress && page!.stores.live.inClass) void page!.home.stop();
      }
      await live.time.pass(LONGEST_END_MS);
      await agree();
    } finally {
      await live.close();
    }
  },
);
