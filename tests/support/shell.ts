import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { WebSocket } from 'ws';
import {
  createShell,
  findChromium,
  type DesktopShell,
  type ShellStartOptions,
  type ShellWindow,
} from '../../platform/shell';
import { bundleForPage } from './pages';
import { until } from './until';

/** The real shell, headless, with pages written by the test. */

export interface TestShell {
  shell: DesktopShell;
  folder: string;
  /** What pages sent to main: [content id, channel, …values]. */
  messages: unknown[][];
  /** Opens a page and waits for its first picture. */
  open(page: string, options?: Partial<Parameters<DesktopShell['openWindow']>[0]>): Promise<ShellWindow>;
  /** The first values that any page has sent or will send on a channel. */
  heard(channel: string): Promise<unknown[]>;
  /** Runs a DevTools command in a page, over a connection of its own. */
  command(page: string, method: string, params?: object): Promise<any>;
  /** Evaluates an expression in a page, with a user gesture. */
  run(page: string, expression: string): Promise<any>;
  close(): Promise<void>;
}

type Changes = Partial<ShellStartOptions> & {
  onRequest?: ShellStartOptions['handlers']['onRequest'];
};

export async function startTestShell(pages: Record<string, string>, changes?: Changes): Promise<TestShell> {
  const start = await prepareTestShell(pages, { debugPort: 0, ...changes });
  return start();
}

/** Prepares everything, so that the time of the start alone can be measured. */
export async function prepareTestShell(
  pages: Record<string, string>,
  { onRequest = () => undefined, ...options }: Changes = {},
): Promise<() => Promise<TestShell>> {
  const folder = await mkdtemp(join(tmpdir(), 'shell-'));
  const pageScript = join(folder, 'shell-page.js');
  await writeFile(pageScript, await bundleForPage('platform/shell/page/script.ts', 'shellScript'));
  for (const [name, html] of Object.entries(pages)) {
    await writeFile(join(folder, `${name}.html`), `<!doctype html><title>${name}</title>${html}`);
  }
  const messages: unknown[][] = [];
  return async () => {
    const shell = await createShell({
      dataFolder: folder,
      pagesFolder: folder,
      pageScript,
      chromium: findChromium(),
      headless: true,
      disableGpu: false,
      downloadsFolder: join(folder, 'downloads'),
      handlers: {
        onMessage: ({ contentId }, channel, values) => void messages.push([contentId, channel, ...values]),
        onRequest,
      },
      // Test pages hold their scripts in their HTML.
      policy: { mayMessage: () => true, readableFolders: () => [folder], contentPolicy: () => '' },
      ...options,
    });
    return testShell(shell, folder, messages);
  };
}

function testShell(shell: DesktopShell, folder: string, messages: unknown[][]): TestShell {
  async function command(page: string, method: string, params = {}): Promise<any> {
    const { host } = new URL(shell.devToolsAddress()!);
    const { webSocketDebuggerUrl } = await until(async () => {
      const list: { url: string; webSocketDebuggerUrl: string }[] = await fetch(
        `http://${host}/json/list`,
      ).then((answer) => answer.json());
      return list.find(({ url }) => url.endsWith(`/${page}.html`) || url.endsWith(`/${page}`));
    });
    const socket = new WebSocket(webSocketDebuggerUrl);
    await new Promise((done) => socket.once('open', done));
    socket.send(JSON.stringify({ id: 1, method, params }));
    const answer = await new Promise<string>((done) => {
      socket.once('message', (data) => done(String(data)));
      socket.once('close', () => done('{}'));
    });
    socket.close();
    const { result, error } = JSON.parse(answer);
    if (error) throw new Error(`${method}: ${error.message}`);
    return result;
  }

  async function run(page: string, expression: string): Promise<any> {
    const options = { expression, userGesture: true, returnByValue: true, awaitPromise: true };
    const { result, exceptionDetails } = await command(page, 'Runtime.evaluate', options);
    if (exceptionDetails) throw new Error(exceptionDetails.exception.description);
    return result.value;
  }

  return {
    shell,
    folder,
    messages,
    command,
    run,
    async open(page, more) {
      const window = await shell.openWindow({ title: page, page: `${page}.html`, ...more });
      await new Promise<void>((done) => window.on('ready', done));
      return window;
    },
    heard: async (channel) =>
      (await until(() => messages.find((message) => message[1] === channel))).slice(2),
    async close() {
      await shell.quit();
      await rm(folder, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}
