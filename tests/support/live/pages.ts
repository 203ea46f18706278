import { once } from 'node:events';
import { createServer, type AddressInfo } from 'node:net';
import { chromium, type Browser, type Page } from 'playwright-core';
import { findChromium } from '../../../platform/shell/browser/chromium';
import { SWITCHES } from '../browser';
import { bundleForPage } from '../pages';

/** People of a live as pages of one browser, each with an identity of its own. */

declare const live: typeof import('./teacher-page');

export interface LivePages {
  browser: Browser;
  /** Address of the browser's DevTools. */
  devTools: string;
  close(): void;
  ended: Promise<unknown>;
  /** `teacher` is a global of the page. */
  openTeacher(token: string, record: { alive_id: string; app_id: string; user_id: string }): Promise<Page>;
  openViewer(aliveId: string): Promise<Page>;
}

async function freePort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  server.close();
  return port;
}

export async function openLivePages(
  platform: string,
  options: { headless?: boolean; chromium?: string; debugPort?: number } = {},
): Promise<LivePages> {
  const port = options.debugPort || (await freePort());
  const browser = await chromium.launch({
    executablePath: findChromium(options.chromium),
    headless: options.headless ?? true,
    args: [...SWITCHES, '--window-size=1366,768', `--remote-debugging-port=${port}`],
    // Whoever opens the pages ends them.
    handleSIGINT: false,
    handleSIGTERM: false,
    handleSIGHUP: false,
  });
  const script = bundleForPage('tests/support/live/teacher-page.ts', 'live');

  async function open(): Promise<Page> {
    const context = await browser.newContext({
      permissions: ['camera', 'microphone'],
      viewport: null,
      bypassCSP: true,
    });
    return context.newPage();
  }

  return {
    browser,
    devTools: `http://127.0.0.1:${port}`,
    close: () => void browser.close(),
    ended: new Promise((done) => browser.on('disconnected', done)),
    async openTeacher(token, record) {
      const page = await open();
      // Any page of the platform's will do: only its own may speak to it.
      await page.goto(`${platform}/local/help`);
      await page.addScriptTag({ content: await script });
      await page.evaluate(
        async (given) => {
          Object.assign(globalThis, { teacher: await live.openTeacher(...given) });
        },
        [token, record] as const,
      );
      return page;
    },
    async openViewer(aliveId) {
      const page = await open();
      await page.goto(`${platform}/v2/course/alive/${aliveId}`);
      await page.locator('h1').waitFor();
      return page;
    },
  };
}
