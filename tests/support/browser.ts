import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { chromium, type Browser } from 'playwright-core';
import { findChromium } from '../../platform/shell/browser/chromium';

/** One browser for all test files of a run. */

export const SWITCHES = [
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--no-first-run',
  '--autoplay-policy=no-user-gesture-required',
  '--disable-background-timer-throttling',
  '--disable-renderer-backgrounding',
  '--disable-backgrounding-occluded-windows',
  '--disable-features=WebRtcHideLocalIpsWithMdns',
  '--use-fake-device-for-media-stream',
  '--use-fake-ui-for-media-stream',
  '--auto-select-desktop-capture-source=Entire screen',
];

const optionsWith = (switches: string[] = []) => ({
  executablePath: findChromium(),
  args: [...SWITCHES, ...switches],
});

/**
 * Connects to the shared browser; closing it only closes the caller's pages. With `switches`, even an empty
 * list, it launches another one: all pages of a browser share one GPU process, too slow for several rooms of
 * videos.
 */
export async function openBrowser(switches?: string[]): Promise<Browser> {
  const shared = process.env.TEST_BROWSER;
  if (!shared || switches) return chromium.launch(optionsWith(switches));
  const answer = await fetch(shared);
  const text = await answer.text();
  if (!answer.ok) throw new Error(text);
  return chromium.connect(text);
}

/** Global setup: a local server that launches the shared browser on demand and returns its endpoint. */
export default async function offerBrowser(): Promise<() => Promise<void>> {
  let started: ReturnType<typeof chromium.launchServer> | undefined;
  const server = createServer((_request, response) => {
    started ??= chromium.launchServer(optionsWith());
    started.then(
      (browser) => response.end(browser.wsEndpoint()),
      (error) => response.writeHead(500).end(String(error)),
    );
  });
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  process.env.TEST_BROWSER = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  return async () => {
    server.close();
    await (await started?.catch(() => undefined))?.close();
  };
}
