import type { Page } from 'playwright-core';
import { bundleForPage, startTestPages } from './pages';
import type * as StorePage from './store-page';
import type { MirrorPage, SubPage } from './store-page';

declare const storePage: typeof StorePage;

export interface StoreWindows {
  bigClass: Page;
  subWindows: Map<SubPage, Page>;
  reload(name: SubPage): Promise<void>;
  close(): Promise<void>;
}

/** The big class and its three sub-windows that mirror modules, each in a page of its own. */
export async function openStoreWindows(): Promise<StoreWindows> {
  const [pages, script] = await Promise.all([
    startTestPages(),
    bundleForPage('tests/support/store-page.ts', 'storePage'),
  ]);

  async function startPage(page: Page, name: MirrorPage): Promise<void> {
    await page.addScriptTag({ content: script });
    await page.evaluate((own) => storePage.start(own), name);
  }

  const bigClass = await pages.open();
  await startPage(bigClass, 'bigClass');
  const names = ['bigClassMemberList', 'bigClassInteraction', 'bigClassScreenShareStatusBar'] as const;
  const subWindows = new Map<SubPage, Page>();
  for (const name of names) {
    // Of the same context: windows of one client share their origin's storage and messages.
    const page = await bigClass.context().newPage();
    await page.goto(bigClass.url());
    await startPage(page, name);
    subWindows.set(name, page);
  }

  return {
    bigClass,
    subWindows,
    async reload(name) {
      const page = subWindows.get(name)!;
      await page.reload();
      await startPage(page, name);
    },
    close: () => pages.close(),
  };
}
