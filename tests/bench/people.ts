/*
 * Compares the processor time of a class page with that of a page showing the same six pictures
 * bare. Five students enter a local room first, and both views are then measured in turn against
 * it. Each measurement opens its own test pages and closes them again, so the first view doesn't
 * run during the second.
 */
import type { Browser } from 'playwright-core';
import { wait } from '@common/wait';
import { BIG_CLASS_APP_ID } from '../../platform/local-cloud/app-ids';
import { AvRoomPages } from '../support/av-room';
import type { Bench } from '../support/bench';
import { startTestPages } from '../support/pages';
import type * as PeoplePage from '../support/people-page';
import { bundleViews } from '../support/views';

declare const people: typeof PeoplePage;

const ROOM = 7;
const MEMBERS = 30;
/** The teacher and five students are seen. */
const SEEN = 5;
const SETTLING_MS = 5_000;
const MEASURED_MS = 10_000;

/**
 * Sums the processor seconds of all processes of the browser since their start; only the
 * difference of two readings says something about a period.
 */
async function secondsUsed(browser: Browser): Promise<number> {
  const session = await browser.newBrowserCDPSession();
  const { processInfo } = await session.send('SystemInfo.getProcessInfo');
  await session.detach();
  return processInfo.reduce((sum, { cpuTime }) => sum + cpuTime, 0);
}

/** What the people of a class cost their page, beside as many bare pictures. */
const bench: Bench = async () => {
  const room = await AvRoomPages.start();
  const script = await bundleViews('tests/support/people-page.ts', 'people');
  // The teacher is the thirtieth member, so 29 students are named; the first five are on the
  // podium.
  const students = Array.from({ length: MEMBERS - 1 }, (_, index) => `lu_student${index}`);
  const onPodium = students.slice(0, SEEN);

  /** Per cent of a core, of a browser that has nothing else to do. */
  async function measure(view: 'showBare' | 'showClass', userId: string): Promise<number> {
    const pages = await startTestPages();
    const { origin, services } = room.platform.cloud;
    const userSig = services.signatures.sign(BIG_CLASS_APP_ID, userId);
    const account = { address: origin, appId: Number(BIG_CLASS_APP_ID), roomId: ROOM, userId, userSig };
    try {
      const page = await pages.open({ script });
      await page.evaluate(([name, ...values]) => people[name](...values), [
        view,
        account,
        onPodium,
        students.slice(SEEN),
      ] as const);
      // Measuring starts only when all six pictures are there, and after a pause that keeps the
      // work of loading out of the figure.
      await page.waitForFunction((count) => people.picturesShown() === count, SEEN + 1);
      await wait(SETTLING_MS);
      const before = await secondsUsed(pages.browser);
      await wait(MEASURED_MS);
      // Seconds over milliseconds, as per cent: 2.5 s used within 10,000 ms make 100,000 × 2.5 /
      // 10,000 = 25.
      return (100_000 * ((await secondsUsed(pages.browser)) - before)) / MEASURED_MS;
    } finally {
      await pages.close();
    }
  }

  try {
    for (const userId of onPodium) await room.enter(ROOM, userId);
    const bare = await measure('showBare', 'lt_bare');
    const figure = await measure('showClass', 'lt_class');
    const what = `class of ${MEMBERS}, ${SEEN + 1} seen: processor`;
    return [
      { what: `${SEEN + 1} bare pictures: processor`, figure: bare, unit: '% of a core' },
      { what, figure, unit: '% of a core' },
      { what: '  beside the bare pictures', figure: figure / bare, unit: '×', aim: 'at most 1.3' },
    ];
  } finally {
    await room.close();
  }
};
export default bench;
