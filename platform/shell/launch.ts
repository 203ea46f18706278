import { spawn, type ChildProcess } from 'node:child_process';
import type { Readable, Writable } from 'node:stream';
import type { ShellStartOptions } from './contract';
import { DevToolsPipe } from './devtools';
import { PAGE_HOST, PAGE_ORIGIN, START_PATH } from './page-server';

export interface RunningBrowser {
  process: ChildProcess;
  pipe: DevToolsPipe;
  ended: Promise<void>;
}

function switchesOf(options: ShellStartOptions, profile: string, pagePort: number): string[] {
  return [
    '--remote-debugging-pipe',
    `--user-data-dir=${profile}`,
    `--host-resolver-rules=MAP ${PAGE_HOST}:80 127.0.0.1:${pagePort}`,
    // Without it a warning about the rule above stands in every window.
    '--test-type',
    '--no-first-run',
    '--no-default-browser-check',
    '--js-flags=--expose-gc',
    '--max-active-webgl-contexts=32',
    '--autoplay-policy=no-user-gesture-required',
    // A live goes on in minimised and covered windows.
    '--disable-background-timer-throttling',
    '--disable-renderer-backgrounding',
    '--disable-backgrounding-occluded-windows',
    '--disable-features=WebRtcHideLocalIpsWithMdns',
    // The browser refuses to run as root with its sandbox.
    ...(process.platform === 'linux' && process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ...(options.disableGpu ? ['--disable-gpu'] : []),
    ...(options.headless ? ['--headless'] : []),
    ...(options.debugPort === undefined ? [] : [`--remote-debugging-port=${options.debugPort}`]),
    ...(options.switches ?? []),
    `--app=${PAGE_ORIGIN}${START_PATH}`,
  ];
}

export function launchBrowser(
  options: ShellStartOptions,
  profile: string,
  pagePort: number,
): Promise<RunningBrowser> {
  const child = spawn(options.chromium, switchesOf(options, profile, pagePort), {
    // The browser reads commands from 3 and writes to 4; it ends when they close, so it never outlives us.
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
  });
  return new Promise((done, fail) => {
    child.once('error', (error) => fail(new Error(`Cannot start ${options.chromium}: ${error.message}`)));
    child.once('spawn', () => {
      const pipe = new DevToolsPipe(child.stdio[3] as Writable, child.stdio[4] as Readable);
      const ended = new Promise<void>((settle) => child.once('exit', () => settle()));
      done({ process: child, pipe, ended });
    });
  });
}
