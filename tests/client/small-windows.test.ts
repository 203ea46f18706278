/*
 * Tests the screen capture and the phone preview in one client that both tests share. The client
 * gets a wrapper script as its browser, which adds two displays of fixed size, so overlays can be
 * told apart by their left edge, 0 or 1280. Each test opens its room by a message from the home
 * window and then plays the room's part by sending messages from it.
 */
import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { Page } from 'playwright-core';
import { findChromium } from '../../platform/shell';
import { pageOf, startClient, type StartedClient } from '../support/client';

let folder: string;
let client: StartedClient;
let home: Page;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'velmora-'));
  const browser = join(folder, 'browser-with-two-displays');
  const displays = '--screen-info={1280x720}{1280,0 800x600}';
  // `exec` puts the browser in the place of the shell, so no shell stays between it and the
  // client. The single quotes keep the braces and the space of the displays in one argument.
  writeFileSync(browser, `#!/bin/sh\nexec "${findChromium()}" "$@" '${displays}'\n`);
  chmodSync(browser, 0o755);
  client = startClient(folder, '--debug-port=0', `--chromium=${browser}`);
  home = await pageOf(client, 'entrance');
});
afterAll(async () => {
  client.process.kill();
  await client.ended;
  rmSync(folder, { recursive: true, force: true });
});

const send = (page: Page, channel: string, ...values: unknown[]) =>
  page.evaluate(([name, given]) => window.shell.send(name, ...given), [channel, values] as const);

/** The newest window of a page that is shown on more than one display. */
async function overlayAt(left: number): Promise<Page> {
  // An error makes `vi.waitFor` try again, so pages that are still loading or lie on the other
  // display are simply looked at once more. `.dim` shows that the overlay has drawn its content.
  return vi.waitFor(async () => {
    for (const page of home.context().pages()) {
      if (!page.url().endsWith('/screenCapture.html')) continue;
      if ((await page.evaluate(() => screenX)) === left && (await page.locator('.dim').count())) return page;
    }
    throw new Error(`No overlay at ${left}`);
  });
}

test('a region drawn backwards against the edge comes back with exactly its pixels', async () => {
  await send(home, 'createBigClass', 'entrance');
  const room = await pageOf(client, 'bigClass');
  await room.evaluate(() => {
    const pattern = Object.assign(document.createElement('canvas'), { id: 'pattern', width: 60, height: 40 });
    pattern.style.cssText = 'position: fixed; left: 0; top: 0; z-index: 2147483647';
    const pixels = new ImageData(60, 40);
    for (let at = 0; at < pixels.data.length; at += 4) {
      // Red holds the column, green the row and blue a running value, so a shift by one pixel
      // shows. A row is 60 × 4 = 240 bytes: at 244, pixel 61, this gives column 1, row 1 and blue
      // 244. Full opacity keeps the values exact.
      pixels.data.set([(at / 4) % 60, Math.floor(at / 240), at % 251, 255], at);
    }
    pattern.getContext('2d')!.putImageData(pixels, 0, 0);
    document.body.append(pattern);
  });
  // Not awaited yet: the listener has to be there before the capture is opened, and the promise is
  // settled only after the last click.
  const received = room.evaluate(
    () =>
      new Promise<string>((done) =>
        window.shell.once('getCaptureData', (_event, data: string) => done(data)),
      ),
  );
  await send(room, 'open', { name: 'screenCapture' });
  const other = await overlayAt(1280);
  const overlay = await overlayAt(0);
  // From the lower right corner of the pattern to the corner of the display, so width and height
  // are negative until the overlay puts them in order.
  await overlay.mouse.move(60, 40);
  await overlay.mouse.down();
  await overlay.mouse.move(20, 10);
  await overlay.mouse.move(0, 0);
  await overlay.mouse.up();
  await expect.poll(() => overlay.locator('output').textContent()).toBe('60×40');
  await overlay.getByRole('button', { name: '完成' }).click();

  const isSame = await room.evaluate(
    async (data) => {
      const picture = new Image();
      picture.src = data;
      await picture.decode();
      const canvas = document.createElement('canvas');
      const context = canvas.getContext('2d')!;
      context.drawImage(picture, 0, 0);
      const pattern = document.querySelector<HTMLCanvasElement>('#pattern')!.getContext('2d')!;
      // A new canvas is 300 × 150, enough for the 60 × 40 pixels. The natural size is compared as
      // well, since a larger picture could hold the same corner.
      const [got, drawn] = [context, pattern].map((from) => from.getImageData(0, 0, 60, 40).data.join());
      return [picture.naturalWidth, picture.naturalHeight, got === drawn];
    },
    await received,
  );
  expect(isSame).toEqual([60, 40, true]);
  // The overlay on the other display, where nothing was drawn, has to close too.
  await vi.waitFor(() => expect([overlay.isClosed(), other.isClosed()]).toEqual([true, true]));
});

test('the preview shows the live as on a phone, silent until its user has clicked into it', async () => {
  await send(home, 'createPublicClass', 'entrance');
  const room = await pageOf(client, 'publicClass');
  const onAir = { appId: 'app_1', aliveId: 'live_5', token: 'ko', source: 'camera' };
  await send(room, 'public-create-h5', onAir);
  const preview = await pageOf(client, 'h5Preview');
  const live = preview.frameLocator('iframe');
  const player = () =>
    live.locator('#livePlayerInstance').evaluate((element) => {
      const { paused, readyState } = element as HTMLVideoElement;
      // False until the video has data, so that a player which has not loaded is not taken for a
      // silent one.
      return readyState > 0 && (paused ? 'silent' : 'playing');
    });
  await expect.poll(player).toBe('silent');
  expect(await live.locator('body').evaluate(() => [navigator.userAgent, document.cookie])).toEqual([
    expect.stringContaining('iPhone'),
    'ko_token=ko',
  ]);
  // The click counts as the user's gesture inside the frame, which lets the live play with sound
  // after the reload.
  await live.locator('h1').click();
  await preview.getByRole('button', { name: '刷新' }).click();
  await expect.poll(player).toBe('playing');

  await send(room, 'public-create-h5', { ...onAir, aliveId: 'live_1' });
  const back = preview.getByRole('button', { name: '返回直播间' });
  // The button is absent while the frame shows the live itself; it comes once the frame has gone
  // to another page and leaves again after the return.
  expect(await back.count()).toBe(0);
  await live.locator('h1').evaluate(() => location.assign('/local/help'));
  await back.click();
  await expect.poll(player).toBe('playing');
  await back.waitFor({ state: 'detached' });
  await preview.getByRole('button', { name: '关闭' }).click();
  await vi.waitFor(() => expect(preview.isClosed()).toBe(true));
});
