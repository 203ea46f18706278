/*
 * Measures how long a teacher waits from pressing a card's button until the room is usable and the
 * own camera picture moves. `timeEntries` starts the real client in a temporary folder, gets
 * through the entrance once, then enters and leaves the same room `count` times. `timeBarePicture`
 * gives a figure to compare with: a plain page with only the camera.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import type { PageName } from '@common/pages';
import { passWelcome } from './classroom';
import { pageOf, startClient } from './client';
import { HOST } from './live/selectors';
import { press, timePicture, timeShown } from './page-times';
import { startTestPages } from './pages';
import { until } from './until';

/** How a room is found in the entrance, and what has to stand in it for its teacher to begin. */
interface Road {
  tab: string;
  title: string;
  /** The card's button; its title is one, too. */
  button: string;
  room: PageName;
  sign: string;
}

export const CLASS_ROAD: Road = {
  tab: '班课',
  title: '一元一次方程的应用',
  button: '进入教室',
  room: 'bigClass',
  sign: '[data-board="frame"]',
};
export const LIVE_ROAD: Road = {
  tab: '直播',
  title: '期末复习直播',
  button: '期末复习直播',
  room: 'publicClass',
  sign: `${HOST.start}:not(:disabled)`,
};
const BARE_PICTURE = `<!doctype html><body><video autoplay muted></video><script>
  navigator.mediaDevices.getUserMedia({ video: true }).then((stream) => {
    document.querySelector('video').srcObject = stream;
  });
</script>`;
const ENTER = 'button.measured';

/** Milliseconds from each press of "enter" until the room can be used and the own picture moves. */
export async function timeEntries(
  { tab, title, button: label, room: name, sign }: Road,
  count: number,
): Promise<number[]> {
  const folder = await mkdtemp(join(tmpdir(), 'room-bench-'));
  const client = startClient(folder, '--debug-port=0', '--test-screen');
  try {
    const home = await pageOf(client, 'entrance');
    await home.frameLocator('#login_container iframe').getByRole('button').click();
    await home.getByRole('button', { name: '我知道了' }).click();
    await home.locator('.sidebar-entry', { hasText: tab }).click();
    const button = home.locator('article', { hasText: title }).first().getByRole('button', { name: label });

    const times: number[] = [];
    while (times.length < count) {
      // `press` finds its button by a CSS selector alone, which cannot express the search by title
      // and label, so a class marks it.
      await button.evaluate((found) => found.classList.add('measured'));
      const pressed = await press(home, ENTER);
      const room = await pageOf(client, name);
      const shown = await Promise.all([timeShown(room, sign), timePicture(room, 'body')]);
      // Both have to be there, so the later one counts: pressed at 1000, sign at 1800 and picture
      // at 2300 give 1300 ms.
      times.push(Math.max(...shown) - pressed);
      // The welcome is handled in the first round only, after its time has been taken.
      if (times.length === 1) await passWelcome(room);
      await leave(room);
    }
    return times;
  } finally {
    client.process.kill();
    // The folder is removed only after the client has ended, as a running one could still write
    // there.
    await client.ended;
    await rm(folder, { recursive: true, force: true });
  }
}

/** The same of a browser page that shows nothing but the own picture. */
export async function timeBarePicture(): Promise<number> {
  const pages = await startTestPages([]);
  try {
    const begin = performance.timeOrigin + performance.now();
    const page = await pages.open({ html: BARE_PICTURE });
    return (await timePicture(page, 'body')) - begin;
  } finally {
    await pages.close();
  }
}

async function leave(room: Page): Promise<void> {
  await room.locator('.window-buttons').getByRole('button', { name: '关闭' }).first().dispatchEvent('click');
  // Waits for the page to be gone, so that the next round does not meet the old room.
  await until(() => room.isClosed());
}
