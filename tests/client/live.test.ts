/*
 * Drives a live from the teacher's page and checks in two viewers' pages what arrives there:
 * layout, board pages, chat and a guest on stage. One platform and one browser serve the three
 * tests, which run in order on the same live. The first test starts the teacher and the later two
 * build on that, so they do not work alone. Functions given to `evaluate` run inside a page and
 * see nothing of this module, which is why ids and modes are passed as arguments.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { fileURLToPath } from 'node:url';
import { startTestPlatform, type TestPlatform } from '../../platform/local-cloud/test-platform';
import { openLivePages, type LivePages } from '../support/live/pages';
import type { LiveTeacher } from '../support/live/teacher-page';

declare const teacher: LiveTeacher;

const LIVE = { alive_id: 'live_1', app_id: 'demoshop', user_id: 'u_t1' };
/**
 * Resolved from the place of the test, not from the working directory: `DIST=out` gives
 * `out/viewer` two folders up, and without `DIST` it is `dist/viewer`.
 */
const viewerPage = fileURLToPath(new URL(`../../${process.env.DIST || 'dist'}/viewer`, import.meta.url));

let platform: TestPlatform;
let pages: LivePages;
let host: Page;
let anna: Page;
let ben: Page;
beforeAll(async () => {
  platform = await startTestPlatform({ viewerPage });
  pages = await openLivePages(platform.cloud.origin);
  const { token } = await platform.login('13800000001');
  host = await pages.openTeacher(token, LIVE);
  [anna, ben] = [await pages.openViewer(LIVE.alive_id), await pages.openViewer(LIVE.alive_id)];
});
afterAll(async () => {
  await pages.browser.close();
  await platform.close();
});

/** Share of the player that a stream takes: left, top, width, height in percent; nothing until it has a picture. */
const placeOf = (page: Page, stream: string) =>
  page.evaluate((name) => {
    // The name needs to match only the beginning, so `board` also finds a stream whose name goes
    // on after it. A place without a video element counts at once.
    const place = document.querySelector(`[data-stream^="${name}"]`);
    const video = place?.querySelector('video');
    if (!place || (video && !video.videoWidth)) return undefined;
    const whole = document.querySelector('.player')!.getBoundingClientRect();
    const { left, top, width, height } = place.getBoundingClientRect();
    // Percentages make the result independent of the window's size: in a player 800 pixels wide, a
    // place 200 wide gives 25.
    const across = [left - whole.left, width].map((value) => Math.round((100 * value) / whole.width));
    const down = [top - whole.top, height].map((value) => Math.round((100 * value) / whole.height));
    return [across[0], down[0], across[1], down[1]];
  }, stream);

test('viewers see the layout that the teacher sends', async () => {
  await host.evaluate(() => teacher.start());
  await expect.poll(() => placeOf(anna, 'camera u_t1')).toEqual([0, 0, 100, 100]);
  await host.evaluate(() => teacher.show('board', 2));
  await expect.poll(() => placeOf(anna, 'camera u_t1')).toEqual([0, 0, 25, 25]);
  expect(await placeOf(anna, 'board')).toEqual([0, 0, 100, 100]);
  await host.evaluate(() => teacher.show('screen', 5));
  // Screen and camera share the width, 73 + 27 = 100, and each is centred in height up to
  // rounding.
  await expect.poll(() => placeOf(anna, 'screen u_t1')).toEqual([0, 14, 73, 73]);
  expect(await placeOf(anna, 'camera u_t1')).toEqual([73, 37, 27, 27]);
});

test('viewers hear which page is open, and read that one is missing until the teacher turns it', async () => {
  await host.evaluate(() => teacher.show('board', 2));
  const open = (id: string, pages: number) =>
    host.evaluate(
      ([folder, count]) => {
        const url = `${location.origin}/local/pages/${folder}/picture/`;
        teacher.board.addTranscodeFile({ url, title: 'a.pdf', pages: count, resolution: '1280x720' });
      },
      [id, pages] as const,
    );
  await open('m_live1', 3);
  await host.evaluate(() => teacher.board.nextBoard());
  await anna.getByAltText(/第 2 页，共 3 页|Page 2 of 3/).waitFor();
  await open('none', 1);
  const note = anna.getByText(/这一页暂时无法显示|This page can’t be shown/);
  await note.waitFor();
  await host.evaluate(() => teacher.board.switchFile('#DEFAULT'));
  await note.waitFor({ state: 'detached' });
});

test('a viewer writes, comes on stage, and is seen by teacher and other viewers', async () => {
  await anna.locator('textarea').fill('Can I show you?');
  await anna.keyboard.press('Enter');
  await ben.getByText('Can I show you?').waitFor();
  // The id comes from the newest message in the teacher's chat, so nobody else may write in
  // between.
  const id = await host.evaluate(() => teacher.chat.at(-1).user_id);
  const join = async (mode: number) => {
    await host.evaluate(([user, how]) => teacher.invite(user, how), [id, mode] as const);
    await anna.getByRole('button', { name: /接受|Accept/ }).click();
    await expect.poll(() => placeOf(ben, `camera ${id}`)).toBeDefined();
  };
  const leave = async () => {
    await host.evaluate((user) => teacher.endConnection(user), id);
    // Waiting until the place is gone keeps the next `join` from being satisfied by what is left
    // of this one.
    await expect.poll(() => placeOf(ben, `camera ${id}`)).toBeUndefined();
  };
  await join(1);
  await host.waitForFunction((user) => document.querySelector(`#other-${user} video`), id);
  await leave();
  await join(2);
  expect(await ben.locator(`[data-stream="camera ${id}"] img`).count()).toBe(1);
  await leave();
});
