/*
 * Bundles TypeScript entries into one script text and serves real browser pages to run it in.
 * `startTestPages` starts a local server and a browser; each `open` loads the server's page in a
 * context of its own and then adds the script. Paths below `PROJECT_PATH` are read from the
 * project's root, where the `?url` imports of a bundle point.
 */
import { createReadStream } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join, normalize } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import type { Browser, Page } from 'playwright-core';
import { openBrowser } from './browser';
import { PROJECT_PATH, pageAssets } from './page-assets';

/** Real pages for layers that need a browser but not the whole client. */

const root = fileURLToPath(new URL('../..', import.meta.url));

/** One script text from a TypeScript entry; its exports stand under `globalName` in the page. */
export async function bundleForPage(entry: string, globalName: string): Promise<string> {
  const result = await build({
    entryPoints: [entry],
    absWorkingDir: root,
    bundle: true,
    write: false,
    format: 'iife',
    globalName,
    platform: 'browser',
    target: 'chrome120',
    tsconfig: `${root}/tsconfig.json`,
    loader: { '.wasm': 'binary', '.svg': 'text' },
    plugins: [pageAssets(root)],
    logLevel: 'error',
  });
  return result.outputFiles[0]!.text;
}

export interface TestPages {
  browser: Browser;
  /** A page of its own browser context, so that several users can sit in one browser. */
  open(options?: { script?: string; html?: string }): Promise<Page>;
  close(): Promise<void>;
}

export async function startTestPages(switches?: string[]): Promise<TestPages> {
  // Shared by all pages: the server answers with what the latest `open` has set, so await one
  // `open` before the next.
  let html = '';
  const server = createServer((request, response) => {
    const path = new URL(request.url ?? '/', 'http://localhost').pathname;
    if (path.startsWith(PROJECT_PATH)) {
      if (path.endsWith('.wasm')) response.setHeader('content-type', 'application/wasm');
      createReadStream(join(root, normalize(path.slice(PROJECT_PATH.length))))
        .on('error', () => response.writeHead(404).end())
        .pipe(response);
      return;
    }
    response.setHeader('content-type', 'text/html; charset=utf-8');
    response.end(html || '<!doctype html><title>test</title><body></body>');
  });
  // Port 0 lets the system choose a free port, which is known only once the server listens.
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  const address = `http://localhost:${(server.address() as AddressInfo).port}/`;
  const browser = await openBrowser(switches);

  return {
    browser,
    async open(options = {}) {
      const context = await browser.newContext({ permissions: ['camera', 'microphone'] });
      const page = await context.newPage();
      html = options.html ?? '';
      await page.goto(address);
      // Added after the navigation, since loading a new document would drop it.
      if (options.script) await page.addScriptTag({ content: options.script });
      return page;
    },
    async close() {
      // The browser goes first, because the server's `close` calls back only when its connections
      // have ended.
      await browser.close();
      await new Promise((done) => server.close(done));
    },
  };
}
