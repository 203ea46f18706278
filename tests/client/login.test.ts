/*
 * Starts the real client on a fresh data folder, logs in through the framed login page and checks
 * what a second start remembers. `start` and `stop` share the variable `client`, while the folder
 * outlives them within a test, so the second client finds what the first one stored. A test has to
 * call `stop` before it starts again or touches the stored files.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { pageOf, startClient, type StartedClient } from '../support/client';

let folder: string;
let client: StartedClient | undefined;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'velmora-'));
});
afterEach(async () => {
  // The process has to be gone before its folder is removed, or it could still write there. After
  // a test that has already stopped its client, this changes nothing.
  await stop();
  rmSync(folder, { recursive: true, force: true });
});

function start(): Promise<Page> {
  client = startClient(folder, '--debug-port=0');
  return pageOf(client, 'entrance');
}
async function stop(): Promise<void> {
  client?.process.kill();
  await client?.ended;
}
const sizeOf = (page: Page) => page.evaluate(() => [innerWidth, innerHeight]);

test('a scanned code opens the course home, which stays until the user logs out, in either language', async () => {
  const first = await start();
  await first.frameLocator('#login_container iframe').getByRole('button').click();
  await first.getByRole('button', { name: '林晓雯' }).waitFor();
  await vi.waitFor(async () => expect(await sizeOf(first)).toEqual([1200, 640]));
  await stop();

  // Edited while no client runs. The spread keeps the other settings and replaces only the
  // language.
  const settings = join(folder, 'settings.json');
  writeFileSync(settings, JSON.stringify({ ...JSON.parse(readFileSync(settings, 'utf8')), language: 'en' }));
  const second = await start();
  await second.getByRole('button', { name: '林晓雯' }).waitFor();
  await second.getByRole('button', { name: 'Okay' }).click();
  await second.getByRole('button', { name: 'Settings' }).hover();
  await second.getByRole('menuitem', { name: 'Log out' }).click();
  await second.locator('#login_container').waitFor();
  await vi.waitFor(async () => expect(await sizeOf(second)).toEqual([800, 500]));
  const loaded = await second.evaluate(() =>
    performance.getEntriesByType('resource').map(({ name }) => name),
  );
  // A name such as `entrance-en-x1.js` gives `entrance-en`, and names without a language give
  // undefined and are filtered out. The exact list below therefore also proves that no Chinese
  // texts were loaded.
  const texts = loaded.map((name) => /\w+-(?:zh|en)(?=-)/.exec(name)?.[0]);
  expect(texts.filter(Boolean)).toEqual(['entrance-en']);
});

test('a key ring that is unlocked after the start still brings its user to the course home', async () => {
  const ring = join(folder, 'ring');
  // Plays the key ring with a plain file: `lookup` hangs for as long as the `.locked` file exists,
  // then prints what `store` has saved.
  const tool = `#!/bin/sh
    case $1 in
      lookup) while [ -e ${ring}.locked ]; do sleep 0.1; done; cat ${ring} ;;
      store) cat > ${ring} ;;
      clear) rm -f ${ring} ;;
    esac 2>/dev/null`;
  writeFileSync(join(folder, 'secret-tool'), tool, { mode: 0o755 });
  // The folder comes first in the path, so the script is found before an installed `secret-tool`.
  // This has to happen before the start, as a process gets its environment when it is created.
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', 'none');
  const first = await start();
  await first.frameLocator('#login_container iframe').getByRole('button').click();
  await first.getByRole('button', { name: '林晓雯' }).waitFor();
  await stop();

  writeFileSync(`${ring}.locked`, '');
  const second = await start();
  // The login page has to appear while the lookup still hangs; only then is the ring unlocked.
  await second.locator('#login_container').waitFor();
  rmSync(`${ring}.locked`);
  await second.getByRole('button', { name: '林晓雯' }).waitFor();
  vi.unstubAllEnvs();
});
