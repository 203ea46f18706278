import { spawn } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { endWithNpm, prepare } from './build.mjs';
import { main } from './tools.mjs';

/**
 * `npm run classroom`: starts a local platform and a client for each member, logs them in and opens the
 * classroom. Arguments: see the README.
 */

const PROGRAM = fileURLToPath(new URL('program.mjs', import.meta.url));
const LONGEST_LOGIN_MS = 30_000;
const LOOK_MS = 100;
const PHONES = { teacher: 13800000001, assistant: 13800000003, student: 13800000011 };
/** Phone numbers of the large class's further students. */
const LATER_STUDENTS = { from: 9, phone: 13800000109 };

function readArguments() {
  const { values } = parseArgs({
    options: {
      lesson: { type: 'string', default: '1001' },
      members: { type: 'string', default: 'teacher,assistant,student' },
      platform: { type: 'string' },
      headless: { type: 'boolean', default: false },
      'test-screen': { type: 'boolean', default: false },
      built: { type: 'boolean', default: false },
      'debug-port': { type: 'string', default: '0' },
      chromium: { type: 'string' },
    },
  });
  const members = values.members.split(',');
  const unknown = members.find((name) => !/^(teacher|assistant|student\d*)$/.test(name));
  if (unknown !== undefined) {
    throw new Error(
      `--members=${values.members}: "${unknown}" is none of teacher, assistant, student, student2 …`,
    );
  }
  return { ...values, members, debugPort: Number(values['debug-port']) };
}

function phoneOf(member) {
  const [, role, number = ''] = /^(\D+)(\d*)$/.exec(member);
  const index = Number(number || 1);
  const { from, phone } = LATER_STUDENTS;
  return String(index < from ? PHONES[role] + index - 1 : phone + index - from);
}

/** Starts a program as a child process; its warnings and errors are printed with `title`. */
function start(title, name, args) {
  const child = spawn(process.execPath, [PROGRAM, name, ...args], {
    stdio: ['ignore', 'pipe', 'pipe'],
    env: { ...process.env, npm_lifecycle_event: 'classroom' },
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

async function ask(platform, path, fields) {
  const response = await fetch(`${platform}/${path}`, { method: 'POST', body: new URLSearchParams(fields) });
  const { code, msg, data } = await response.json();
  if (code !== 0) throw new Error(`${path}: ${msg}`);
  return data;
}

/** Settings as the entrance stores them after a login and the choice of a lesson. */
async function settingsOf(platform, member, lessonId) {
  const login = { phone: phoneOf(member), type: '1', phone_code: '123456' };
  const { token } = await ask(platform, 'open/qv.big_class.login', login);
  const filter = { role_state: '2', lesson_state: '0', page: '1', pagesize: '999', token };
  const { list } = await ask(platform, 'course/qv.big_class.lesson.user.list', filter);
  const role = { t: 0, s: 1, a: 2 }[member[0]];
  const lesson = list.find((record) => record.id === lessonId && record.role === role);
  if (!lesson) throw new Error(`There is no ${member} in lesson ${lessonId}`);
  // Without `sw` the client discards the token as one of an old version.
  return { token, sw: '1.10.15', loginType: 1, role, bigClass: JSON.stringify({ ...lesson, roles: [role] }) };
}

/** Waits for the login, then opens the classroom window as the course home does. */
async function enterRoom(devTools) {
  const { chromium } = await import('playwright-core');
  const browser = await chromium.connectOverCDP(devTools);
  const limit = Date.now() + LONGEST_LOGIN_MS;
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
    ) {
      if (Date.now() > limit) throw new Error('The login was not accepted');
      await wait(LOOK_MS);
    }
    await pageOf('entrance').evaluate(() => globalThis.shell.send('createBigClass', 'entrance'));
    while (!pageOf('bigClass')) {
      if (Date.now() > limit) throw new Error('The room did not open');
      await wait(LOOK_MS);
    }
  } finally {
    await browser.close();
  }
}

await main(async () => {
  const { lesson, members, debugPort, ...given } = readArguments();
  if (!given.built) await prepare();
  if (process.env.npm_lifecycle_event) endWithNpm();
  const folder = mkdtempSync(join(tmpdir(), 'classroom-'));
  const started = [];
  const end = () => started.forEach(({ child }) => child.kill());
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, end);

  async function openPlatform() {
    const dataFolder = join(folder, 'platform');
    const program = start('platform', 'platform', [`--data-dir=${dataFolder}`, '--test', '--demo-data']);
    started.push(program);
    return program.rest('Platform: ');
  }

  async function openClient(member, index, platform) {
    const dataFolder = join(folder, member);
    mkdirSync(dataFolder);
    const settings = await settingsOf(platform, member, lesson);
    writeFileSync(join(dataFolder, 'settings.json'), JSON.stringify(settings), { mode: 0o600 });
    const client = start(member, 'main', [
      `--data-dir=${dataFolder}`,
      `--platform=${platform}`,
      `--debug-port=${debugPort && debugPort + index}`,
      ...['headless', 'test-screen'].filter((name) => given[name]).map((name) => `--${name}`),
      ...(given.chromium ? [`--chromium=${given.chromium}`] : []),
    ]);
    started.push(client);
    const devTools = await client.rest('DevTools: ');
    await enterRoom(devTools);
    console.log(`${member}: process ${client.child.pid}, DevTools: ${devTools}`);
    return client;
  }

  try {
    const platform = given.platform ?? (await openPlatform());
    console.log(`Platform: ${platform}`);
    const clients = await Promise.all(members.map((member, index) => openClient(member, index, platform)));
    console.log('Ready');
    await Promise.all(clients.map(({ ended }) => ended));
  } finally {
    end();
    await Promise.all(started.map(({ ended }) => ended));
    rmSync(folder, { recursive: true, force: true });
  }
});
