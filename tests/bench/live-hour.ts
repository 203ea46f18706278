import type { CDPSession, Page } from 'playwright-core';
import { SAMPLE_PREFIX } from '../../platform/local-cloud/samples';
import { startTestPlatform } from '../../platform/local-cloud/test-platform';
import { median, type Bench, type BenchRow } from '../support/bench';
import { openLive, passDeviceTest, type Live } from '../support/classroom';
import { Audience } from '../support/live/audience';
import { HOST } from '../support/live/selectors';
import { press } from '../support/page-times';
import { until } from '../support/until';

/** All that the room does again and again comes so much faster: an hour takes two minutes. */
const HASTE = 30;
const HOUR_MS = 3_600_000 / HASTE;
const LOOKS = 12;
/** By then the chat is as long as it gets. */
const FIRST_LOOKS = 2;
/** A hundred messages a second; on a busy machine some come in a heap. */
const WRITERS = 20;
const WRITING_PAUSE_MS = 200;

interface Use {
  megabytes: number;
  elements: number;
  listeners: number;
}

/** The host's room once more, with hasty timers from the beginning. Waits without repetition keep their time. */
async function enterHastily(live: Live): Promise<Page> {
  const room = await live.page('host', 'publicClass');
  await room.context().addInitScript((haste) => {
    const every = window.setInterval.bind(window);
    Object.assign(window, {
      setInterval: (run: () => void, pause = 0, ...values: never[]) => every(run, pause / haste, ...values),
    });
  }, HASTE);
  // Once it is entered, the room asks its teacher before it closes.
  await room.locator(HOST.start).waitFor();
  await room.evaluate(() => {
    window.shell.send('storeSet', { isDisableClosePublicClass: 0 });
    window.shell.send('closePublicClass', 'reload');
  });
  await until(() => room.isClosed());
  return live.page('host', 'publicClass');
}

async function measure(session: CDPSession): Promise<Use> {
  await session.send('HeapProfiler.collectGarbage');
  const { metrics } = await session.send('Performance.getMetrics');
  const of = (name: string) => metrics.find((metric) => metric.name === name)!.value;
  return {
    megabytes: of('JSHeapUsedSize') / 2 ** 20,
    elements: of('Nodes'),
    listeners: of('JSEventListeners'),
  };
}

/** The host shows the whiteboard, and goes back to the camera. */
async function teach(room: Page): Promise<void> {
  await press(room, HOST.board);
  await room.locator(HOST.firstPage).first().waitFor();
  await press(room, HOST.firstPage);
  await room.waitForTimeout(1000);
  await press(room, HOST.camera);
}

/** What an hour leaves behind in the host's room, while viewers come, write and go. */
const bench: Bench = async () => {
  const platform = await startTestPlatform();
  const picture = `${platform.cloud.origin}${SAMPLE_PREFIX}board.jpg`;
  const live = await openLive(`--platform=${platform.cloud.origin}`, '--members=host', '--test-screen');
  try {
    const room = await enterHastily(live);
    await passDeviceTest(room);
    await press(room, HOST.start);
    const session = await room.context().newCDPSession(room);
    await session.send('Performance.enable');

    const uses: Use[] = [];
    while (uses.length < LOOKS) {
      const audience = await Audience.enter(platform.cloud, 'live_1', WRITERS, picture);
      await Promise.all([audience.talk(HOUR_MS / LOOKS, WRITING_PAUSE_MS), teach(room)]);
      await audience.leave();
      uses.push(await measure(session));
    }
    const growth = (name: keyof Use): number => {
      const values = uses.slice(FIRST_LOOKS).map((use) => use[name]);
      const half = values.length / 2;
      return median(values.slice(half)) - median(values.slice(0, half));
    };
    const row = (what: string, figure: number, unit: string, aim?: string): BenchRow => ({
      ...{ what, figure, unit },
      ...(aim ? { aim } : {}),
    });
    return [
      row('an hour of a live: memory of the page after ten minutes', uses[FIRST_LOOKS]!.megabytes, 'MB'),
      // The browser goes on compiling what runs often; what the room keeps would be far more.
      row('  from the first half hour to the second', growth('megabytes'), 'MB more', 'under 1 MB'),
      row('  elements', growth('elements'), 'more', 'none'),
      row('  listeners', growth('listeners'), 'more', 'none'),
    ];
  } finally {
    await live.end();
    await platform.close();
  }
};
export default bench;
