/*
 * Measures the chat of a live in two ways. A test page with 10,000 prepared messages gives the
 * time of the first picture and of one more message. A real host client then runs on a local
 * platform, first in silence and then while twelve writers talk for a minute, and its long frames
 * are compared. The second part also checks how far the chat lags behind once the writing ends.
 */
import { startTestPlatform } from '../../platform/local-cloud/test-platform';
import { median, type Bench, type BenchRow } from '../support/bench';
import { openLive, passDeviceTest } from '../support/classroom';
import { Audience } from '../support/live/audience';
import type * as ChatPage from '../support/live/chat-page';
import { HOST } from '../support/live/selectors';
import { press, timeShown, watchFrames } from '../support/page-times';
import { startTestPages } from '../support/pages';
import { bundleViews } from '../support/views';

declare const chatPage: typeof ChatPage;

const MESSAGES = 10_000;
const OPENINGS = 11;
/** These come one by one before the list is measured: a long chat has grown that way. */
const BEFORE = 300;
const MORE = 100;
/** Together they write 100 messages a second. */
const WRITERS = 12;
const FLOOD_MS = 60_000;
const QUIET_MS = 10_000;

async function measureList(): Promise<BenchRow[]> {
  const pages = await startTestPages();
  try {
    const page = await pages.open({
      script: await bundleViews('tests/support/live/chat-page.ts', 'chatPage'),
    });
    const first: number[] = [];
    while (first.length < OPENINGS) {
      // Prepared anew for each opening and in a call of its own, so that only show is timed.
      await page.evaluate((count) => chatPage.prepare(count), MESSAGES);
      first.push(await page.evaluate(() => chatPage.show()));
    }
    const times = await page.evaluate(async (count) => {
      const each: number[] = [];
      while (each.length < count) each.push(await chatPage.addMessage());
      return each;
    }, BEFORE + MORE);
    const shown = await page.evaluate(() => chatPage.lastShown());
    // The last opening is followed by 400 messages, so the newest has to be m10400; otherwise the
    // times would belong to a list that no longer shows what arrives.
    if (shown !== `m${MESSAGES + BEFORE + MORE}`) throw new Error('The newest message is not in view');
    return [
      {
        what: `${MESSAGES} messages: first picture of what the store holds`,
        figure: median(first),
        unit: 'ms',
        aim: 'under 10 ms',
      },
      { what: '  one more message', figure: median(times.slice(BEFORE)), unit: 'ms', aim: 'under 2 ms' },
    ];
  } finally {
    await pages.close();
  }
}

/** A real client in a chat that nobody can read any more. */
async function measureFlood(): Promise<BenchRow[]> {
  const platform = await startTestPlatform();
  const live = await openLive(`--platform=${platform.cloud.origin}`, '--members=host', '--test-screen');
  try {
    const host = await live.page('host', 'publicClass');
    await passDeviceTest(host);
    await press(host, HOST.start);
    const audience = await Audience.enter(platform.cloud, 'live_1', WRITERS);
    // Leaves 5 s for the start of the live and the arrival of the writers to settle before the
    // quiet frames are watched.
    await host.waitForTimeout(QUIET_MS / 2);
    const [quiet] = await watchFrames(host, host.waitForTimeout(QUIET_MS));
    // watchFrames gives the long frames together with the result of what it waited for, here the
    // name of the last message, by which its row is found below.
    const [flooded, last] = await watchFrames(host, audience.talk(FLOOD_MS));
    // The clock starts when the writers have finished, so the figure is the backlog that the
    // host's page still has to work off.
    const sent = Date.now();
    const seen = await timeShown(host, `[data-row="${last}"]`);
    await audience.leave();
    const what = '100 messages a second for a minute';
    // The 0 in each maximum is for a run without long frames, where Math.max would otherwise give
    // -Infinity.
    return [
      { what: `${what}: frames over 50 ms`, figure: flooded.length, unit: '', aim: 'none' },
      { what: '  the longest', figure: Math.max(0, ...flooded), unit: 'ms' },
      { what: '  the longest while nobody writes', figure: Math.max(0, ...quiet), unit: 'ms' },
      { what: '  the last one is seen after', figure: seen - sent, unit: 'ms', aim: 'under 1000 ms' },
    ];
  } finally {
    // The client ends before the platform it talks to.
    await live.end();
    await platform.close();
  }
}

/** The chat of a live that has become very long, and one in which everybody writes at once. */
const bench: Bench = async () => [...(await measureList()), ...(await measureFlood())];
export default bench;
