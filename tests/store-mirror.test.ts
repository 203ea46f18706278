/*
 * Commits to the store of the class window in bulk while one sub-window reloads, then compares
 * each mirrored module with the original. The windows are opened once, and `storePage` exists only
 * inside them, so reading and committing go through `evaluate`.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { Page } from 'playwright-core';
import type { StoreModulePath } from '@classroom/store/paths';
import { openStoreWindows, type StoreWindows } from './support/store-windows';
import type * as StorePage from './support/store-page';

declare const storePage: typeof StorePage;

let windows: StoreWindows;

beforeAll(async () => {
  windows = await openStoreWindows();
});
afterAll(() => windows.close());

test('sub-windows stay equal to the class through 10,000 commits, also one that is reloaded', async () => {
  // The shell tells of each message that misses a loading page; the state that it asks for makes up for them.
  vi.spyOn(console, 'warn').mockReturnValue();
  const { bigClass, subWindows } = windows;
  // Deliberately not awaited, so that the reload falls into the running commits. The last 3000
  // follow when the window is back.
  const commits = bigClass.evaluate(() => storePage.commitMany(0, 7000));
  await windows.reload('bigClassInteraction');
  await commits;
  await bigClass.evaluate(() => storePage.commitMany(7000, 10_000));

  const read = (from: Page, path: StoreModulePath) => from.evaluate((one) => storePage.readModule(one), path);
  const chat = 'shareModules/studentModule';
  // Waits for the class itself to settle first, because its state is what the sub-windows are
  // measured against.
  await expect.poll(() => read(bigClass, chat)).toHaveProperty('allMsgList.length', 400);

  for (const [name, page] of subWindows) {
    for (const path of await page.evaluate((own) => storePage.MIRRORED[own], name)) {
      // Messages may still be on their way, so the sub-window is asked repeatedly.
      await expect
        .poll(() => read(page, path), { message: `${name} ${path}` })
        .toEqual(await read(bigClass, path));
    }
  }
});
