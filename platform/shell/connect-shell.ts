/*
 * Starts the page server and the message hub while the browser is still coming up, then waits for
 * the browser, the page script and the desktop tool together and hands them all to one
 * `ChromiumShell`. A failure on the way closes the server and reaches the caller.
 */
import { randomBytes } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import type { DesktopShell, ShellStartOptions } from './contract';
import { MessageHub } from './hub';
import type { RunningBrowser } from './browser/launch';
import type { PagePort } from './browser/page-port';
import { PageServer } from './page-server';
import { ChromiumShell } from './shell';
import type { BrowserWindow } from './window/window';
import { openX11Tool } from './x11/desktop-tool';

/** Puts the shell around a browser that is still starting. */
export async function connectShell(
  options: ShellStartOptions,
  pages: PagePort,
  opened: Promise<RunningBrowser>,
): Promise<DesktopShell> {
  // Hub and shell share this one map, so a window entered by either is known to both.
  const windows = new Map<number, BrowserWindow>();
  const hub = new MessageHub(windows, options.handlers, options.policy);
  const fileKey = randomBytes(32).toString('hex');
  const server = new PageServer(pages, {
    pagesFolder: options.pagesFolder,
    fileKey,
    policy: options.policy,
    call: (token, body) => hub.call(token, body),
  });
  try {
    // Headless, `desktop` stays undefined, and with it `tool` and `startToolWindow`; `Promise.all`
    // lets such plain values through.
    const desktop = options.headless ? undefined : openX11Tool();
    const [pageScript, browser, tool, startToolWindow] = await Promise.all([
      readFile(options.pageScript, 'utf8'),
      opened,
      desktop,
      desktop?.then((found) => found?.catchWindow(server.mark, opened)),
    ]);
    return new ChromiumShell({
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
  } catch (error) {
    server.close();
    throw error;
  }
}
