import { randomBytes } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import type { DesktopShell, ShellStartOptions } from './contract';
import { MessageHub } from './hub';
import { startBrowser } from './launch';
import { PageServer } from './page-server';
import { ChromiumShell } from './shell';
import type { BrowserWindow } from './window';
import { openX11Tool } from './x11/desktop-tool';

export async function createShell(options: ShellStartOptions): Promise<DesktopShell> {
  const windows = new Map<number, BrowserWindow>();
  const hub = new MessageHub(windows, options.handlers, options.policy);
  const fileKey = randomBytes(32).toString('hex');
  const server = new PageServer({
    pagesFolder: options.pagesFolder,
    fileKey,
    policy: options.policy,
    call: (token, body) => hub.call(token, body),
  });
  try {
    const opened = server
      .listen()
      .then((port) => startBrowser(options, { port, startAddress: server.start.address }));
    const desktop = options.headless ? undefined : openX11Tool();
    const [pageScript, browser, tool, startToolWindow] = await Promise.all([
      readFile(options.pageScript, 'utf8'),
      opened,
      desktop,
      desktop?.then((found) => found?.catchWindow(server.mark, opened)),
    ]);
    const shell = new ChromiumShell({
      options,
      windows,
      hub,
      server,
      browser,
      pageScript,
      tool,
      startToolWindow,
      fileKey,
    });
    await shell.start();
    return shell;
  } catch (error) {
    server.close();
    throw error;
  }
}
