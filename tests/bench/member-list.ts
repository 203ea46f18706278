/*
 * Measures the members' list with 500 people in a window of fixed size: its first appearance, a
 * changed right and scrolling. The steps share one page and run in this order, so the later ones
 * work on the list that the first has opened.
 */
import { median, type Bench } from '../support/bench';
import type * as MembersPage from '../support/members-page';
import { startTestPages } from '../support/pages';
import { bundleViews } from '../support/views';

declare const membersPage: typeof MembersPage;

const MEMBERS = 500;
/**
 * Scrolling gives a time for each frame; the median shows the usual one and the maximum a single
 * hitch.
 */
const FRAMES = 180;

/** The window of the members' list in a large class. */
const bench: Bench = async () => {
  const pages = await startTestPages();
  try {
    const page = await pages.open({
      script: await bundleViews('tests/support/members-page.ts', 'membersPage'),
    });
    await page.setViewportSize({ width: 452, height: 562 });
    const first = await page.evaluate((count) => membersPage.open(count), MEMBERS);
    // Seven members, 3 to 9, are changed one after another, so that no change is timed together
    // with the next.
    const rights = await page.evaluate(async () => {
      const times: number[] = [];
      for (let index = 3; index < 10; index += 1) times.push(await membersPage.timeRight(index, 1));
      return times;
    });
    const works = await page.evaluate(([count, frames]) => membersPage.scrollThrough(count, frames), [
      MEMBERS,
      FRAMES,
    ] as const);
    const what = `${MEMBERS} members`;
    return [
      { what: `${what}: the hidden window has its list`, figure: first, unit: 'ms' },
      { what: '  a right changed', figure: median(rights), unit: 'ms', aim: 'under 50 ms' },
      { what: '  frame of scrolling, 20 changes/s', figure: median(works), unit: 'ms', aim: 'under 8 ms' },
      { what: '  longest such frame', figure: Math.max(...works), unit: 'ms', aim: 'under 50 ms' },
    ];
  } finally {
    await pages.close();
  }
};
export default bench;
