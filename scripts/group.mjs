import { spawn } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { endWithNpm, prepare } from './build.mjs';
import { watch } from './watch.mjs';

/** A platform and several people on one machine, for `npm run classroom` and `npm run live`. */

const PROGRAM = fileURLToPath(new URL('program.mjs', import.meta.url));
const LONGEST_LOGIN_MS = 30_000;
const LOOK_MS = 100;

/** Arguments that both commands take. */
export const GROUP_OPTIONS = {
  platform: { type: 'string' },
  headless: { type: 'boolean', default: false },
  'test-screen': { type: 'boolean', default: false },
  built: { type: 'boolean', default: false },
  watch: { type: 'boolean', default: false },
  'debug-port': { type: 'string', default: '0' },
  chromium: { type: 'string' },
};

/** Starts a program as a child process; its warnings and errors are printed with `title`. */
function start(command, title, name, args) {
  const child = spawn(process.execPath, [PROGRAM, name, ...args], {
    stdio: ['ignore', 'pipe', 'pipe'],
    env: { ...process.env, npm_lifecycle_event: command },
  });
  const lines = createInterface(child.stdout);
  createInterface(child.stderr).on('line', (line) => {
    if (!/\[(silly|info)\]/.test(line)) console.error(`[${title}] ${line}`);
  });
  const ended = new Promise((done) => child.on('exit', done));
  const rest = (beginning) =>
    new Promise((done, fail) => {
      lines.on('line', (line) => line.startsWith(beginning) && done(line.slice(beginning.length)));
      void ended.then(() => fail(new Error(`The ${title} ended before it was ready`)));
    });
  return { child, ended, rest };
}

export async function ask(platform, path, fields) {
  const response = await fetch(`${platform}/${path}`, { method: 'POST', body: new URLSearchParams(fields) });
  const { code, msg, data } = await response.json();
  if (code !== 0) throw new Error(`${path}: ${msg}`);
  return data;
}

/** Token of a demo account, as its login gives it. */
export async function logIn(platform, phone) {
  const login = { phone: String(phone), type: '1', phone_code: '123456' };
  const { token } = await ask(platform, 'open/qv.big_class.login', login);
  // Without `sw` the client discards the token as one of an old version.
  return { token, sw: '1.10.15', loginType: 1 };
}

/** Waits for the login, then opens the room's window as the course home does. */
async function enterRoom(devTools, room) {
  const { chromium } = await import('playwright-core');
  // By default Playwright takes the browser's downloads over, and the client would report its own as failed.
  const browser = await chromium.connectOverCDP(devTools, { noDefaults: true });
  const limit = Date.now() + LONGEST_LOGIN_MS;
  async function look(failure) {
    if (Date.now() > limit || !browser.isConnected()) throw new Error(failure);
    await wait(LOOK_MS);
  }
  const pageOf = (name) =>
    browser
      .contexts()
      .flatMap((context) => context.pages())
      .find((page) => page.url().endsWith(`/${name}.html`));
  const isLoggedIn = () => globalThis.shell?.sendSync('storeGet').unionid !== undefined;
  try {
    while (
      !(await pageOf('entrance')
        ?.evaluate(isLoggedIn)
        .catch(() => false))
    )
      await look('The login was not accepted');
    await pageOf('entrance').evaluate(
      (channel) => globalThis.shell.send(channel, 'entrance'),
      `create${room[0].toUpperCase()}${room.slice(1)}`,
    );
    while (!pageOf(room)) await look('The room did not open');
  } finally {
    await browser.close();
  }
}

/**
 * Starts a platform, unless one is given, and everybody around it. `openMembers` gives a promise of each member's
 * program; all programs end together.
 */
export async function openGroup(command, given, openMembers) {
  if (!given.built) await prepare({ isWatched: given.watch });
  if (given.watch) await watch();
  if (process.env.npm_lifecycle_event) endWithNpm();
  const folder = mkdtempSync(join(tmpdir(), `${command}-`));
  const started = [];
  let isEnding = false;
  function end() {
    isEnding = true;
    started.forEach(({ child }) => child.kill());
  }
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, end);

  async function openPlatform() {
    const dataFolder = join(folder, 'platform');
    const program = start(command, 'platform', 'platform', [
      `--data-dir=${dataFolder}`,
      '--test',
      '--demo-data',
    ]);
    started.push(program);
    return program.rest('Platform: ');
  }

  let platform;
  /** A client whose settings hold a login and a chosen lesson or live, with the window of its room. */
  async function openClient(member, index, settings, room) {
    // Another member has failed to start, so all are being ended.
    if (isEnding) throw new Error(`The ${member} comes too late`);
    const dataFolder = join(folder, member);
    mkdirSync(dataFolder);
    writeFileSync(join(dataFolder, 'settings.json'), JSON.stringify(settings), { mode: 0o600 });
    const debugPort = Number(given['debug-port']);
    const client = start(command, member, 'main', [
      `--data-dir=${dataFolder}`,
      `--platform=${platform}`,
      `--debug-port=${debugPort && debugPort + index}`,
      ...['headless', 'test-screen'].filter((name) => given[name]).map((name) => `--${name}`),
      ...(given.chromium ? [`--chromium=${given.chromium}`] : []),
    ]);
    started.push(client);
    const devTools = await client.rest('DevTools: ');
    await enterRoom(devTools, room);
    console.log(`${member}: process ${client.child.pid}, DevTools: ${devTools}`);
    return client;
  }

  try {
    platform = given.platform ?? (await openPlatform());
    console.log(`Platform: ${platform}`);
    const members = await Promise.all(await openMembers({ platform, openClient, started }));
    console.log('Ready');
    await Promise.all(members.map(({ ended }) => ended));
  } finally {
    end();
    await Promise.all(started.map(({ ended }) => ended));
    rmSync(folder, { recursive: true, force: true });
  }
}
