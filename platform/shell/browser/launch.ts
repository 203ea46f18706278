import { spawn, type ChildProcess } from 'node:child_process';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import type { ShellStartOptions } from '../contract';
import { DevToolsPipe, type DevToolsSession } from './devtools';
import { PAGE_ORIGIN, type PagePort } from './page-port';
import { prepareProfile } from './profile';
import { languageVariables, NO_WARNINGS, switchesOf, systemSwitches } from './switches';
import { Targets } from './targets';

/** Retries while the profile is locked by the browser of a client that was just killed. */
const TRIES = 10;
const NEXT_TRY_MS = 300;
const ERROR_LENGTH = 2000;
/** A browser that has opened no window by then never will. */
const LONGEST_START_MS = 30_000;

export interface RunningBrowser {
  pipe: DevToolsPipe;
  targets: Targets;
  /** The window that every browser opens at its start. */
  startSession: DevToolsSession;
  devToolsAddress: string | undefined;
  /** With a reason when it has crashed. */
  ended: Promise<string | undefined>;
  /** Without the help of a page. */
  openWindow(address: string): Promise<void>;
  kill(): void;
}

export async function startBrowser(options: ShellStartOptions, pages: PagePort): Promise<RunningBrowser> {
  const profile = join(options.dataFolder, 'browser');
  prepareProfile(profile);
  const switches = switchesOf(options, profile, pages);
  for (let attempt = 1; ; attempt++) {
    const child = await spawnBrowser(options, switches);
    const errors = new ErrorText(child.stderr!);
    const browser = await connect(child, PAGE_ORIGIN + pages.startPath);
    if (browser) {
      const openWindow = (address: string) => openBeside(browser.pipe, options, profile, address);
      if (options.debugPort === undefined) return { ...browser, openWindow, devToolsAddress: undefined };
      const devToolsAddress = await errors.devToolsAddress;
      if (devToolsAddress) return { ...browser, openWindow, devToolsAddress };
      browser.kill();
      throw new Error(`The DevTools port ${options.debugPort} cannot be opened; is it in use?`);
    }
    // A start that only speaks to a running browser of the same profile ends with 0.
    const mayTryAgain = child.exitCode === 0 || child.killed;
    if (!mayTryAgain || attempt === TRIES) {
      throw new Error(
        `The browser ended at its start (${child.exitCode ?? child.signalCode}). ${errors.text}`,
      );
    }
    await wait(NEXT_TRY_MS);
  }
}

function spawnBrowser(
  { chromium: program, language }: ShellStartOptions,
  switches: string[],
): Promise<ChildProcess> {
  // The browser reads commands from 3 and writes to 4; it ends when they close, so it never outlives us.
  const child = spawn(program, switches, {
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    env: { ...process.env, ...languageVariables(language) },
  });
  return new Promise((done, fail) => {
    child.once('spawn', () => done(child));
    child.once('error', (error) => fail(new Error(`Cannot start ${program}: ${error.message}`)));
  });
}

async function connect(
  child: ChildProcess,
  startAddress: string,
): Promise<Omit<RunningBrowser, 'devToolsAddress' | 'openWindow'> | undefined> {
  const ended = new Promise<string | undefined>((done) => {
    child.once('exit', (code, signal) => done(code === 0 ? undefined : (signal ?? `exit code ${code}`)));
  });
  const pipe = new DevToolsPipe(child.stdio[3] as Writable, child.stdio[4] as Readable);
  const targets = new Targets(pipe);
  const start = targets.order(startAddress);
  pipe.listen('', (method, params) => targets.handle(method, params));
  const attached = pipe.send('Target.setDiscoverTargets', { discover: true }).then(() => start);
  const over = ended.then(() => undefined);
  const limit = setTimeout(() => child.kill('SIGKILL'), LONGEST_START_MS);
  const startSession = await Promise.race([attached, over]).catch(() => over);
  clearTimeout(limit);
  if (!startSession) return undefined;
  targets.holdNew();
  return {
    pipe,
    targets,
    startSession,
    ended,
    kill: () => void child.kill('SIGKILL'),
  };
}

/**
 * A second start in the same profile makes the running browser open a window without a browser's controls.
 */
async function openBeside(
  pipe: DevToolsPipe,
  options: ShellStartOptions,
  profile: string,
  address: string,
): Promise<void> {
  if (options.headless) {
    await pipe.send('Target.createTarget', { url: address, newWindow: true });
    return;
  }
  const switches = [
    `--user-data-dir=${profile}`,
    `--app=${address}`,
    NO_WARNINGS,
    ...systemSwitches(options),
  ];
  const child = spawn(options.chromium, switches, { stdio: 'ignore' });
  await new Promise((done, fail) => child.once('spawn', done as () => void).once('error', fail));
}

/** Tail of the browser's stderr, for error messages; it also names the debug port. */
class ErrorText {
  text = '';
  /** Undefined when the browser cannot open the port. */
  readonly devToolsAddress: Promise<string | undefined>;

  constructor(stream: Readable) {
    stream.setEncoding('utf8');
    this.devToolsAddress = new Promise((done) => {
      stream.on('data', (piece: string) => {
        this.text = (this.text + piece).slice(-ERROR_LENGTH);
        const address = /DevTools listening on (ws:\S+)\s/.exec(this.text)?.[1];
        if (address || this.text.includes('Cannot start http server for devtools')) done(address);
      });
      stream.on('end', () => done(undefined));
    });
  }
}
