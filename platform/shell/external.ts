import { spawn } from 'node:child_process';
import { setTimeout as wait } from 'node:timers/promises';

/** Timeout for an error exit: an opener that still runs by then has started the browser. */
const FAILURE_LIMIT_MS = 5000;

/** Panes of the macOS settings that pages send the user to. */
const MAC_SETTINGS =
  /^x-apple\.systempreferences:com\.apple\.preference\.security\?Privacy_(ScreenCapture|Camera)$/;

function isOpenable(address: string): boolean {
  if (process.platform === 'darwin' && MAC_SETTINGS.test(address)) return true;
  return /^https?:$/.test(URL.canParse(address) ? new URL(address).protocol : '');
}

/** Opens an address in the system's browser, without a shell: the address is one argument. */
export async function openExternal(address: string): Promise<void> {
  if (!isOpenable(address)) throw new Error('Only web addresses can be opened outside the client');
  const openers: Partial<Record<NodeJS.Platform, [string, ...string[]]>> = {
    darwin: ['open'],
    win32: ['rundll32', 'url.dll,FileProtocolHandler'],
  };
  const [program, ...options] = openers[process.platform] ?? ['xdg-open'];
  const child = spawn(program, [...options, address], { stdio: 'ignore', detached: true });
  const failure = new Promise<string | undefined>((done) => {
    child.once('error', (error) => done(error.message));
    child.once('exit', (code) => done(code ? `${program} ended with ${code}` : undefined));
  });
  child.unref();
  const reason = await Promise.race([failure, wait(FAILURE_LIMIT_MS, undefined, { ref: false })]);
  if (reason) throw new Error(`The system cannot open addresses: ${reason}`);
}
