import { mkdtempSync, rmSync } from 'node:fs';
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

test('a scanned code opens the course home, which stays until the user logs out', async () => {
  const first = await start();
  await first.frameLocator('#login_container iframe').getByRole('button').click();
  await first.getByRole('button', { name: '林晓雯' }).waitFor();
  await vi.waitFor(async () => expect(await sizeOf(first)).toEqual([1200, 640]));
  await stop();

  const second = await start();
  await second.getByRole('button', { name: '林晓雯' }).waitFor();
  await second.getByRole('button', { name: '我知道了' }).click();
  await second.getByRole('button', { name: '设置' }).hover();
  await second.getByRole('menuitem', { name: '退出登录' }).click();
  await second.locator('#login_container').waitFor();
  await vi.waitFor(async () => expect(await sizeOf(second)).toEqual([800, 500]));
});
