import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { chromium, type Page } from 'playwright-core';
import { createShell, type ShellWindow } from '../../platform/shell';
import { findChromium } from './chromium';
import { bundleForPage } from './pages';
import type * as StorePage from './store-page';
import type { MirrorPage, SubPage } from './store-page';

declare const storePage: typeof StorePage;

const SUB_PAGES: SubPage[] = ['bigClassMemberList', 'bigClassInteraction', 'bigClassScreenShareStatusBar'];

export interface StoreWindows {
  bigClass: Page;
  subWindows: Map<SubPage, Page>;
  reload(name: SubPage): Promise<void>;
  close(): Promise<void>;
}

const pageText = (name: MirrorPage) =>
  `<!doctype html><title>${name}</title><script src="store.js"></script><script>storePage.start("${name}")</script>`;

/** The big class and three sub-windows that mirror its store, in the client's own shell. */
export async function openStoreWindows(): Promise<StoreWindows> {
  const folder = mkdtempSync(join(tmpdir(), 'store-windows-'));
  const pagesFolder = join(folder, 'pages');
  const pageScript = join(folder, 'shell-page.js');
  mkdirSync(pagesFolder);
  const [script] = await Promise.all([
    bundleForPage('tests/support/store-page.ts', 'storePage'),
    build({
      entryPoints: [fileURLToPath(new URL('../../platform/shell/page/script.ts', import.meta.url))],
      outfile: pageScript,
      bundle: true,
      format: 'iife',
      logLevel: 'error',
    }),
  ]);
  writeFileSync(join(pagesFolder, 'store.js'), script);

  const windows = new Map<MirrorPage, ShellWindow>();
  const contentIds = () => Object.fromEntries([...windows].map(([name, { contentId }]) => [name, contentId]));
  const shell = await createShell({
    dataFolder: join(folder, 'data'),
    pagesFolder,
    pageScript,
    chromium: findChromium(),
    headless: true,
    disableGpu: true,
    debugPort: 0,
    handlers: {
      onMessage: () => {},
      onRequest: (_sender, channel) =>
        channel === 'storeGet' ? { currentWindowIds: contentIds() } : undefined,
    },
    policy: { mayMessage: () => true, readableFolders: () => [], frameOrigins: () => [] },
  });
  for (const name of ['bigClass', ...SUB_PAGES] as MirrorPage[]) {
    writeFileSync(join(pagesFolder, `${name}.html`), pageText(name));
    windows.set(name, await shell.openWindow({ title: name, page: `${name}.html` }));
    for (const window of windows.values()) window.send('storeChanged');
  }

  const browser = await chromium.connectOverCDP(shell.devToolsAddress()!);
  const pages = browser.contexts().flatMap((context) => context.pages());
  const pageOf = (name: MirrorPage) => pages.find((page) => page.url().includes(`/${name}.html`))!;
  const subWindows = new Map(SUB_PAGES.map((name) => [name, pageOf(name)]));
  for (const page of subWindows.values()) await page.evaluate(() => storePage.ready);

  return {
    bigClass: pageOf('bigClass'),
    subWindows,
    async reload(name) {
      await pageOf(name).reload();
      await pageOf(name).evaluate(() => storePage.ready);
    },
    async close() {
      await browser.close();
      await shell.quit();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
