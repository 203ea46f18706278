import type { DesktopShell, ShellStartOptions } from './contract';
import { startBrowser } from './browser/launch';
import { openPagePort } from './browser/page-port';

/** The browser starts first; all else that the shell needs is loaded meanwhile. */
export async function createShell(options: ShellStartOptions): Promise<DesktopShell> {
  const pages = await openPagePort();
  const opened = startBrowser(options, pages);
  // `connectShell` tells of its failure.
  opened.catch(() => {});
  const { connectShell } = await import('./connect-shell');
  return connectShell(options, pages, opened);
}
