/*
 * Times a discussion window that already holds 10,000 messages: once for its first picture, and
 * then for single messages added one after the other. All of it happens in one page, so the added
 * messages meet the list that the opening has left behind.
 */
import { median, type Bench } from '../support/bench';
import type * as DiscussionPage from '../support/discussion-page';
import { startTestPages } from '../support/pages';
import { bundleViews } from '../support/views';

declare const discussionPage: typeof DiscussionPage;

const MESSAGES = 10_000;
/** The first ones are slower: the page has not yet compiled what runs for each. */
const MORE = 100;

/** The window of a discussion that has become very long. */
const bench: Bench = async () => {
  const pages = await startTestPages();
  try {
    const page = await pages.open({
      script: await bundleViews('tests/support/discussion-page.ts', 'discussionPage'),
    });
    await page.setViewportSize({ width: 288, height: 785 });
    const first = await page.evaluate((count) => discussionPage.open(count), MESSAGES);
    const more = await page.evaluate(async (count) => {
      const times: number[] = [];
      // Each message is waited for before the next, so no two share a time.
      while (times.length < count) times.push(await discussionPage.addMessage());
      return times;
    }, MORE);
    const shown = await page.evaluate(() => discussionPage.shownIds());
    // Guards the figures: ids count from the first message, so after 10,000 and 100 more the last
    // one shown has to be 10100. A list that had stopped following would otherwise yield times
    // that mean nothing.
    if (shown.at(-1) !== String(MESSAGES + MORE)) throw new Error('The newest message is not in view');
    return [
      {
        what: `${MESSAGES} messages: first picture of what the store holds`,
        figure: first,
        unit: 'ms',
        aim: 'under 50 ms',
      },
      { what: '  one more message', figure: median(more), unit: 'ms', aim: 'under 4 ms' },
    ];
  } finally {
    await pages.close();
  }
};
export default bench;
