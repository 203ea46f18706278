/*
 * Starts a headless browser with an empty profile and times how long its windows take to become
 * usable. A page requests `/ready` from a local server after its first frame, and that request
 * ends the wait made last. So a wait has to exist before its window opens, and windows must be
 * opened one after another. Commands travel over the DevTools pipe to the first page, which also
 * opens the further windows.
 */
import { spawn } from 'node:child_process';
import { mkdtemp, rm } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { findChromium } from '../../platform/shell';
import { DevToolsPipe, DevToolsSession } from '../../platform/shell/browser/devtools';

/** Baseline of the benches: a plain app window of the browser. */

const PAGE = `<!doctype html><title>bare</title><script>
  requestAnimationFrame(() => setTimeout(() => fetch('/ready')));
  const others = new BroadcastChannel('others');
  if (location.pathname === '/other') others.onmessage = ({ data }) => data > 0 && others.postMessage(-data);
</script>`;

export interface BareBrowser {
  folder: string;
  /** From the start of the process to the first usable page. */
  startMs: number;
  openWindow(): Promise<number>;
  /**
   * Evaluates in the first page. Its `others` channel reaches the further windows: posting 3 there
   * brings back -3 from each, and they ignore one another's negative answers.
   */
  run(expression: string): Promise<any>;
  close(): Promise<void>;
}

export async function startBareBrowser(): Promise<BareBrowser> {
  const folder = await mkdtemp(join(tmpdir(), 'bare-'));
  let ready = () => {};
  const server = createServer((request, response) => {
    if (request.url === '/ready') ready();
    response.setHeader('content-type', 'text/html');
    response.end(request.method === 'POST' || request.url === '/ready' ? '' : PAGE);
  });
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const nextReady = () => new Promise<void>((done) => (ready = done));

  const begin = performance.now();
  const loaded = nextReady();
  // With the debugging pipe, the browser reads commands from descriptor 3 and writes answers to 4,
  // hence the two extra pipes in `stdio`.
  const switches = ['--headless', '--no-first-run', '--remote-debugging-pipe', `--user-data-dir=${folder}`];
  // Chromium refuses to start as root with its sandbox; on Windows there is no `getuid`.
  if (process.getuid?.() === 0) switches.push('--no-sandbox');
  const browser = spawn(findChromium(), [...switches, `--app=${origin}/first`], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
  });
  const ended = new Promise((done) => browser.once('exit', done));
  await loaded;
  const startMs = performance.now() - begin;

  const pipe = new DevToolsPipe(browser.stdio[3] as Writable, browser.stdio[4] as Readable);
  const { targetInfos } = await pipe.send('Target.getTargets');
  const first = targetInfos.find(({ url }: { url: string }) => url.endsWith('/first'));
  const session = await DevToolsSession.attach(pipe, first.targetId);

  return {
    folder,
    startMs,
    async openWindow() {
      const start = performance.now();
      const opened = nextReady();
      const expression = `void open('/other', '', 'popup,noopener,width=400,height=300')`;
      // Without the user gesture, the popup blocker could stop `open`.
      await session.send('Runtime.evaluate', { expression, userGesture: true });
      await opened;
      return performance.now() - start;
    },
    run: (expression) => session.evaluate(expression),
    async close() {
      // The pipe may close before an answer comes, so the exit of the process is awaited instead;
      // until then the profile folder is in use.
      pipe.send('Browser.close').catch(() => {});
      await ended;
      server.close();
      server.closeAllConnections();
      await rm(folder, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}
