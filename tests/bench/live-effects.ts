/*
 * Measures how many pictures a second the own camera yields without effects, with another
 * background, with beauty and with both. A film written beforehand takes the place of the camera,
 * so each run gets the same input. One page and one plugin serve all the measurements, and what is
 * set for one row is still there for the next, which makes the order of the rows part of the
 * result.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import type { AvMember } from '../support/av-member';
import { AvRoomPages } from '../support/av-room';
import type { Bench, BenchRow } from '../support/bench';
import { openBrowser } from '../support/browser';
import { writeFilm } from '../support/film';

declare const av: typeof import('../support/av-member');
declare let member: AvMember;

const SETTLING_MS = 4000;
const MEASURED_MS = 8000;
/** The highest level of a live. */
const ENCODER = { videoResolution: 5, videoFps: 30, videoBitrate: 1600 };

const BACKGROUND = { 'segmentation.enable': 1, 'segmentation.virtualbackground': true };
const NO_BACKGROUND = { 'segmentation.enable': 0 };
/** The template that changes most of a face. */
const BEAUTY = Object.fromEntries(
  ['face_smooth', 'face_tone', 'eye_enlarge', 'face_lift', 'cheek_slim', 'nose_narrow', 'teeth_whiten'].map(
    (name) => [`beauty.param.${name}`, 50],
  ),
);

/** Pictures a second of the own camera, with these effects. */
async function rate(page: Page, effects: object): Promise<number> {
  await page.evaluate((parameters) => {
    // Takes the first plugin in the engine's list, so the page has to have added one before rate
    // is called.
    const [plugin] = member.engine.getPluginList();
    plugin!.setParameter(JSON.stringify(parameters));
  }, effects);
  // The change of effects gets time to take hold before the first count.
  await page.waitForTimeout(SETTLING_MS);
  const count = () =>
    page.evaluate(
      () =>
        document.querySelector<HTMLVideoElement>('#own video')!.getVideoPlaybackQuality().totalVideoFrames,
    );
  const before = await count();
  await page.waitForTimeout(MEASURED_MS);
  // The counter runs from the start of the video, so only the difference counts: 240 more pictures
  // in 8000 ms are 30 a second.
  return (1000 * ((await count()) - before)) / MEASURED_MS;
}

/** Whether background and beauty keep pace with a camera of 720 lines. */
const bench: Bench = async () => {
  const folder = await mkdtemp(join(tmpdir(), 'effects-bench-'));
  const film = join(folder, 'film.mjpeg');
  const browser = await openBrowser([]);
  // This browser only writes the film and is closed even if that fails. The film has to be
  // complete before the room starts, because its path is handed over at launch.
  await writeFilm(browser, film, 1280, 720).finally(() => browser.close());
  const room = await AvRoomPages.start([`--use-file-for-fake-video-capture=${film}`]);
  try {
    const page = await room.open(1, 'lt_host');
    await page.evaluate((encoder) => {
      const { engine } = member;
      engine.setVideoEncoderParam(encoder);
      engine.startLocalPreview(av.addView('own', 'width: 640px; height: 360px'));
      engine.addPlugin({ id: 'fu-mac', path: '', type: 1 });
      engine.getPluginList()[0]!.enable();
    }, ENCODER);
    // The plugin is already enabled here but has been given no parameters, so the later rows
    // differ from this one by their effects alone.
    const plain = await rate(page, {});
    const row = async (what: string, effects: object): Promise<BenchRow> => ({
      what: `  with ${what}`,
      figure: await rate(page, effects),
      unit: 'pictures/s',
      aim: 'no fewer',
    });
    // The rows are awaited in turn and build on each other. BEAUTY says nothing about the
    // background, so the one from the row before stays and the result is both; NO_BACKGROUND then
    // takes it away and leaves beauty.
    return [
      { what: 'own camera of 720 lines', figure: plain, unit: 'pictures/s' },
      await row('another background', BACKGROUND),
      await row('both', BEAUTY),
      await row('beauty', NO_BACKGROUND),
    ];
  } finally {
    await room.close();
    await rm(folder, { recursive: true, force: true });
  }
};
export default bench;
