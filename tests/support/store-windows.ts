/*
 * Opens the main window and its sub-windows in a test shell and finds a Playwright page for each.
 * The bundled page script is written to the shell's folder first, then the windows open one after
 * another and learn each other's ids. The caller gets the pages once the sub-windows report that
 * they are ready.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { chromium, type Page } from 'playwright-core';
import type { ShellWindow } from '../../platform/shell';
import { bundleForPage } from './pages';
import { startTestShell } from './shell';
import type * as StorePage from './store-page';
import type { MirrorPage, SubPage } from './store-page';

/**
 * A type for the global that the bundle defines in the pages. In Node it has no value, so use it
 * only within `evaluate` callbacks.
 */
declare const storePage: typeof StorePage;

const SUB_PAGES: SubPage[] = ['bigClassMemberList', 'bigClassInteraction', 'bigClassScreenShareStatusBar'];
/**
 * Windows open in this order, so the main window's id is known before a sub-window starts.
 */
const PAGES: MirrorPage[] = ['bigClass', ...SUB_PAGES];

const startOf = (name: MirrorPage) =>
  `<script src="store.js"></script><script>storePage.start("${name}")</script>`;

export interface StoreWindows {
  bigClass: Page;
  subWindows: Map<SubPage, Page>;
  reload(name: SubPage): Promise<void>;
  close(): Promise<void>;
}

/** The big class and three sub-windows that mirror its store, in the client's own shell. */
export async function openStoreWindows(): Promise<StoreWindows> {
  const windows = new Map<MirrorPage, ShellWindow>();
  // Computed for each request, so that an answer includes the windows opened since the last one.
  const contentIds = () => Object.fromEntries([...windows].map(([name, { contentId }]) => [name, contentId]));
  const client = await startTestShell(Object.fromEntries(PAGES.map((name) => [name, startOf(name)])), {
    onRequest: (_sender, channel) =>
      channel === 'storeGet' ? { currentWindowIds: contentIds() } : undefined,
  });
  // Has to be there before the first window opens, because the pages load it by a script tag.
  await writeFile(
    join(client.folder, 'store.js'),
    await bundleForPage('tests/support/store-page.ts', 'storePage'),
  );
  for (const name of PAGES) {
    windows.set(name, await client.open(name));
    for (const window of windows.values()) window.send('storeChanged');
  }

  const browser = await chromium.connectOverCDP(client.shell.devToolsAddress()!);
  const pages = browser.contexts().flatMap((context) => context.pages());
  // The slash and the ending matter: "bigClass" alone would also match "bigClassMemberList".
  const pageOf = (name: MirrorPage) => pages.find((page) => page.url().includes(`/${name}.html`))!;
  const subWindows = new Map(SUB_PAGES.map((name) => [name, pageOf(name)]));
  for (const page of subWindows.values()) await page.evaluate(() => storePage.ready);

  return {
    bigClass: pageOf('bigClass'),
    subWindows,
    async reload(name) {
      // A reload runs the page script afresh, so there is a new `ready` to wait for.
      await pageOf(name).reload();
      await pageOf(name).evaluate(() => storePage.ready);
    },
    async close() {
      await browser.close();
      await client.close();
    },
  };
}
