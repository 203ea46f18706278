/*
 * Walks one client from login into a lesson room and then into a room opened by an invitation
 * link, and checks that closing a room shows the course home again. The home window is not closed
 * in the meantime but hidden, so the same `home` page is asked for its visibility throughout.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { pageOf, startClient } from '../support/client';

test('a lesson and an invitation open their rooms, which lead back to the course home', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-'));
  const client = startClient(folder, '--debug-port=0');
  try {
    const home = await pageOf(client, 'entrance');
    const isVisible = () =>
      home.evaluate(() => window.shell.sendSync('windowInfo', 'entrance', 'isVisible') as boolean);
    await home.frameLocator('#login_container iframe').getByRole('button').click();
    await home.getByRole('button', { name: '我知道了' }).click();

    await home.getByRole('button', { name: '班课' }).click();
    const lesson = home.locator('article', { hasText: '一元一次方程的应用' }).first();
    await lesson.getByRole('button', { name: '进入教室' }).click();
    const classroom = await pageOf(client, 'bigClass');
    await classroom.getByRole('heading', { name: '一元一次方程的应用' }).waitFor();
    // Opening the room and hiding the home window are separate steps, so the answer may still be
    // true for a moment.
    await vi.waitFor(async () => expect(await isVisible()).toBe(false));
    // The first-use guide covers the room.
    await classroom.getByRole('button', { name: '关闭', exact: true }).dispatchEvent('click');
    await vi.waitFor(async () => expect(await isVisible()).toBe(true));

    // A second start on the same folder passes its link to the running client and ends by itself.
    // The room therefore opens in the first client, where `pageOf` looks for it.
    await startClient(folder, 'velmora:///?privateKey=demo-invite').ended;
    const live = await pageOf(client, 'publicClass');
    await live.getByRole('heading', { name: '三招搞定应用题' }).waitFor();
    // A guide may lie over this room, too.
    await live.locator('.top-bar').getByRole('button', { name: '关闭', exact: true }).dispatchEvent('click');
    await vi.waitFor(async () => expect(await isVisible()).toBe(true));
  } finally {
    client.process.kill();
    await client.ended;
    rmSync(folder, { recursive: true, force: true });
  }
});
