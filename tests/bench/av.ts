/*
 * Measures a video room with real browser pages in two stages. In room 1 a host stays while guests
 * come and go one at a time, which gives the time to a first remote picture. In room 2 sixteen
 * members stay together, and picture counts are read before and after a fixed span in which the
 * browser's processor time is measured too. The functions that run in the page share its member,
 * account and av globals, and takePart has to run there before the others.
 */
import { readFile } from 'node:fs/promises';
import type { Browser, Page } from 'playwright-core';
import { wait } from '@common/wait';
import type { AvAccount, AvMember } from '../support/av-member';
import { AvRoomPages } from '../support/av-room';
import { median, type Bench, type BenchRow } from '../support/bench';

declare const av: typeof import('../support/av-member');
declare const member: AvMember;
declare const account: AvAccount;

const GUESTS = 7;
const FULL_ROOM = 16;
/** The others have their microphones at 0, as in a class. */
const SPEAKERS = 3;
const SETTLING_MS = 5_000;
const MEASURED_MS = 10_000;

const ROOM = `room of ${FULL_ROOM} on one machine, each member`;

/** Time to the first remote picture, and processor and memory use of a full room. */
const bench: Bench = async () => {
  const room = await AvRoomPages.start();

  async function enter(roomId: number, userId: string, volume = 100): Promise<Page> {
    const page = await room.open(roomId, userId);
    await page.evaluate(takePart, volume);
    return page;
  }

  try {
    const firstPictures: number[] = [];
    const host = await enter(1, 'lt_host');
    for (let guest = 0; guest < GUESTS; guest++) {
      const page = await enter(1, `lu_guest${guest}`);
      firstPictures.push(await page.evaluate(waitForPicture));
      // The guest leaves before the next one comes, so each of the seven joins a room that holds
      // the host alone.
      await page.context().close();
    }
    await host.context().close();

    const members: Page[] = [];
    for (let member = 0; member < FULL_ROOM; member++) {
      members.push(await enter(2, `lu_member${member}`, member < SPEAKERS ? 100 : 0));
    }
    await wait(SETTLING_MS);
    // The two counts enclose costOfEachMember, whose own wait of MEASURED_MS is the span that the
    // rates are divided by.
    const before = await Promise.all(members.map((page) => page.evaluate(countPictures)));
    const cost = await costOfEachMember(room.pages.browser);
    const after = await Promise.all(members.map((page) => page.evaluate(countPictures)));
    // A member sees 15 others: 2250 new pictures in 10 s are 2250 / 15 / 10 = 15 pictures a second
    // from each.
    const rates = after.map(
      (count, member) => (count - before[member]!) / (FULL_ROOM - 1) / (MEASURED_MS / 1000),
    );
    return [
      { what: 'first remote picture after joining', figure: median(firstPictures), unit: 'ms' },
      ...cost,
      { what: `${ROOM}: frame rate of the others`, figure: median(rates), unit: 'pictures/s' },
    ];
  } finally {
    await room.close();
  }
};
export default bench;

/** Runs in the page: sound, a small picture of the own camera, and one of everybody else. */
async function takePart(volume: number): Promise<void> {
  const { engine } = member;
  const tile = (id: string) => av.addView(id, 'width: 160px; height: 90px; display: inline-block');
  engine.setVideoEncoderParam({ videoResolution: 2, videoFps: 15, videoBitrate: 100 });
  engine.startLocalPreview(tile('own'));
  engine.startLocalAudio();
  engine.setAudioCaptureVolume(volume);
  engine.enableAudioVolumeEvaluation(200);
  engine.on('onUserVideoAvailable', (userId) => engine.startRemoteView(userId, tile(userId)));
  // The empty user id stands for the own camera here. Its start is waited for before the mark, so
  // it does not count as joining time.
  await member.next('onFirstVideoFrame', ['']);
  performance.mark('joining');
  await member.enter(account);
}

/** Runs in the page. */
async function waitForPicture(): Promise<number> {
  await member.next('onFirstVideoFrame', ['lt_host']);
  // Only a start mark is given, so the measure ends at this moment.
  return performance.measure('joining', 'joining').duration;
}

/** Runs in the page: pictures of all others since their views began. */
function countPictures(): number {
  // Drops the first video in the document, the own preview, for which takePart adds a tile before
  // any other.
  const videos = [...document.querySelectorAll('video')].slice(1);
  return videos.reduce((sum, video) => sum + video.getVideoPlaybackQuality().totalVideoFrames, 0);
}

/** The whole browser with all its processes, divided by the members. */
async function costOfEachMember(browser: Browser): Promise<BenchRow[]> {
  const session = await browser.newBrowserCDPSession();
  const processes = async () => (await session.send('SystemInfo.getProcessInfo')).processInfo;
  const secondsUsed = async () => (await processes()).reduce((sum, { cpuTime }) => sum + cpuTime, 0);

  const before = await secondsUsed();
  await wait(MEASURED_MS);
  // Processor seconds per second of waiting, which is the number of busy cores: 16 s used in 10 s
  // give 1.6, and the row shows 100 * 1.6 / 16 = 10 % for a member.
  const processor = ((await secondsUsed()) - before) / (MEASURED_MS / 1000);
  const memory = await Promise.all((await processes()).map(({ id }) => megabytes(id)));
  return [
    { what: `${ROOM}: processor`, figure: (100 * processor) / FULL_ROOM, unit: '% of a core' },
    { what: `${ROOM}: memory`, figure: memory.reduce((sum, size) => sum + size, 0) / FULL_ROOM, unit: 'MB' },
  ];
}

/** Shared pages count in part. Only Linux tells; elsewhere 0. */
async function megabytes(processId: number): Promise<number> {
  const text = await readFile(`/proc/${processId}/smaps_rollup`, 'utf8').catch(() => '');
  // The file gives kilobytes: 204800 become 200 MB. A file that cannot be read has left an empty
  // text, which ends as 0.
  return Number(/^Pss:\s+(\d+)/m.exec(text)?.[1] ?? 0) / 1024;
}
