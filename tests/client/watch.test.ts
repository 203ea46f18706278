/*
 * Starts the client through the start script in watch mode and checks that both its own pages and
 * the viewers' page refer to TypeScript sources, and that the platform ends with the client.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';
import { pageOf, startProgram } from '../support/client';

const START = fileURLToPath(new URL('../../scripts/start.mjs', import.meta.url));

test('with --watch the client works on the sources of its pages, and the platform on those of the viewers’', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-'));
  const client = startProgram(START, '--watch', '--headless', `--data-dir=${folder}`, '--debug-port=0');
  const page = await pageOf(client, 'entrance');
  // The login frame is served by the platform, so its address tells where the platform listens.
  const platform = await page
    .locator('#login_container iframe')
    .evaluate((frame: HTMLIFrameElement) => frame.src);
  const scripts = await page.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name));
  expect(scripts).toContain('http://app.localhost/entrance/main.ts');

  const viewers = await fetch(new URL('/v2/course/alive/live_1', platform));
  expect(await viewers.text()).toContain('/local/viewer-page/main.ts');

  client.process.kill();
  await client.ended;
  // While the platform answers, the poll gets a response object; once the connection is refused,
  // it gets the text.
  await expect.poll(() => fetch(platform).catch(() => 'ended')).toBe('ended');
  rmSync(folder, { recursive: true, force: true });
});
