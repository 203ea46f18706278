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
    const [pageScript, tool, browser] = await Promise.all([
      readFile(options.pageScript, 'utf8'),
      options.headless ? undefined : openX11Tool(),
      server.listen().then((port) => startBrowser(options, port)),
    ]);
    const shell = new ChromiumShell({ options, windows, hub, server, browser, pageScript, tool, fileKey });
    await shell.start();
    return shell;
  } catch (error) {
    server.close();
    throw error;
  }
}
