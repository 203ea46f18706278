/*
 * Measures what a live class makes people wait for: the usable room, the viewer's first picture,
 * and a new mode or layout arriving at the viewer. The entrances and the bare picture are timed
 * before the shared live is opened. The host must then pass the device test and start the live
 * before the switches can be timed. Where the platform itself needs a known time, that time is
 * subtracted from the figure.
 */
import type { Page } from 'playwright-core';
import { median, type Bench, type BenchRow } from '../support/bench';
import { openLive, passDeviceTest } from '../support/classroom';
import { HOST } from '../support/live/selectors';
import { press, timeMoved, timePicture, timeShown } from '../support/page-times';
import { LIVE_ROAD, timeBarePicture, timeEntries } from '../support/room-entry';

const ENTRIES = 3;
/** The entrance opens a room so long after the press. */
const ENTRANCE_MS = 1000;
/** The platform brings a stream to the viewers this long after the order. */
const STREAM_MS = 1200;
const ROUNDS = 5;
/** By then every answer of the server and every notice has been worked off. */
const PAUSE_MS = 800;
const CAMERA = '[data-stream^="camera"]';
const BOARD = '[data-stream^="board"]';
const SAVE = '.dialog-frame footer .primary';

/** From the host's press until the viewer's next picture shows its effect. */
async function time(page: Page, button: string, effect: Promise<number>): Promise<number> {
  // The caller has already begun to watch the viewer when it passes the promise, so even a very
  // quick effect isn't missed. Both values must come from the same clock.
  const [pressed, seen] = await Promise.all([press(page, button), effect]);
  await page.waitForTimeout(PAUSE_MS);
  return seen - pressed;
}

/**
 * Each round gives two mode times, to the board and back to the camera, and one layout time: ten
 * and five in all.
 */
async function measureSwitches(host: Page, viewer: Page): Promise<BenchRow[]> {
  const modes: number[] = [];
  const layouts: number[] = [];
  for (let round = 0; round < ROUNDS; round += 1) {
    await press(host, HOST.board);
    await host.locator(HOST.firstPage).first().waitFor();
    modes.push(await time(host, HOST.firstPage, timeShown(viewer, BOARD)));

    // Opening the dialog and choosing stay outside the measured time; only the press on its main
    // button counts. Even rounds take the third choice and odd ones the first, so each round saves
    // another layout than the one before.
    await host.getByRole('button', { name: '背景与布局' }).click();
    await host.getByRole('tab').nth(-1).click();
    await host
      .getByRole('radio')
      .nth(round % 2 ? 0 : 2)
      .click();
    layouts.push(await time(host, SAVE, timeMoved(viewer, CAMERA)));

    modes.push(await time(host, HOST.camera, timeShown(viewer, BOARD, false)));
  }
  const row = (what: string, times: number[]): BenchRow => ({
    what: `${what}: from the press to the viewer's changed picture`,
    figure: median(times),
    unit: 'ms',
    aim: 'under 300 ms',
  });
  return [row('another mode', modes), row('another layout', layouts)];
}

/** Real clients and a viewer on one machine. */
const bench: Bench = async () => {
  // One entry more than needed is made, and the first is dropped as a warm-up.
  const [, ...entries] = await timeEntries(LIVE_ROAD, 1 + ENTRIES);
  const bare = await timeBarePicture();
  const live = await openLive('--members=host,viewer', '--test-screen');
  try {
    const host = await live.page('host', 'publicClass');
    const [viewer] = live.viewers;
    await passDeviceTest(host);
    await host.waitForTimeout(PAUSE_MS);
    const first = await time(host, HOST.start, timePicture(viewer!, CAMERA));
    return [
      {
        what: `from "enter the live" to the usable room, beyond ${ENTRANCE_MS} ms of the entrance`,
        figure: median(entries) - ENTRANCE_MS,
        unit: 'ms',
        aim: 'under 1500 ms',
      },
      { what: '  a bare page with the own picture', figure: bare, unit: 'ms' },
      {
        what: `from the start of the live to the viewer's first picture, beyond ${STREAM_MS} ms of the stream`,
        figure: first - STREAM_MS,
        unit: 'ms',
        aim: 'under 2000 ms',
      },
      ...(await measureSwitches(host, viewer!)),
    ];
  } finally {
    await live.end();
  }
};
export default bench;
