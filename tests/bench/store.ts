/*
 * Measures how many store commits a second reach all the windows. The clock starts in the
 * committing window and stops with the slowest of the others.
 */
import type { Bench } from '../support/bench';
import { openStoreWindows } from '../support/store-windows';
import type * as StorePage from '../support/store-page';

declare const storePage: typeof StorePage;

const COMMITS = 10_000;

/** From the first commit until the last window has repeated the last one. */
const bench: Bench = async () => {
  const { bigClass, subWindows, close } = await openStoreWindows();
  const start = await bigClass.evaluate(async (count) => {
    const now = Date.now();
    await storePage.commitMany(0, count, 1000);
    storePage.finish();
    return now;
  }, COMMITS);
  const ends = await Promise.all([...subWindows.values()].map((page) => page.evaluate(() => storePage.end)));
  await close();

  // The time is turned into seconds first: 10,000 commits in 1,600 ms give 6,250 a second.
  const figure = COMMITS / ((Math.max(...ends) - start) / 1000);
  return [{ what: 'Store commits mirrored to three windows', figure, unit: 'a second', aim: 'over 5000' }];
};
export default bench;
