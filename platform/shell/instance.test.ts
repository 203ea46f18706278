/*
 * Runs claimInstance on real files and sockets in a temporary folder, with several claims in one
 * process acting as separate clients. Each test releases the claim it ends up with, so that the
 * folder can be removed afterwards.
 */
import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, readdir, rm, utimes, writeFile } from 'node:fs/promises';
import { createConnection } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { claimInstance } from './instance';

// With spy the real functions still run, except where a test overrides a call.
vi.mock('node:fs/promises', { spy: true });

let folder: string;

beforeEach(async () => {
  // Longer than the address of a socket may be.
  folder = join(await mkdtemp(join(tmpdir(), 'instance-')), 'folder'.repeat(20));
});
afterEach(() => rm(join(folder, '..'), { recursive: true }));

test('the first start of several at once gets the arguments of the others', async () => {
  const heard: string[][] = [];
  async function start(...args: string[]) {
    const claim = await claimInstance(folder, args);
    if (claim.first) claim.onSecond((others) => heard.push(others));
    return claim;
  }
  const claims = await Promise.all(['one', 'two', 'three'].map((name) => start(name, '课')));
  expect(claims.filter(({ first }) => first)).toHaveLength(1);
  // The first client calls its listener in the same step as it answers, so both others are heard
  // once their claims resolve.
  expect(heard).toHaveLength(2);
  expect((await start('late')).first).toBe(false);
  expect(heard.at(-1)).toEqual(['late']);
  await claims.find(({ first }) => first)!.release();
});

test('a start while the client ends becomes the next client', async () => {
  const ending = await claimInstance(folder, []);
  const next = claimInstance(folder, []);
  // Time for the second claim to connect. Nobody listens through onSecond, so it stays unanswered
  // until the release closes its socket.
  await wait(50);
  await ending.release();
  expect((await next).first).toBe(true);
  expect((await readdir(folder)).sort()).toEqual(['instance.sock']);
  await (await next).release();
});

test('a start that has not handed over its arguments yet holds nobody up', async () => {
  const ending = await claimInstance(folder, []);
  const before = process.cwd();
  process.chdir(folder);
  const next = createConnection('instance.sock');
  process.chdir(before);
  const refused = new Promise((done) => next.on('close', done));
  await wait(50);
  // A server closes only when its connections have ended, so release has to destroy this silent
  // one.
  await ending.release();
  await refused;
});

test('a full disk keeps no client from its start', async () => {
  // The next write is the one that creates the lock.
  vi.mocked(writeFile).mockRejectedValueOnce(Object.assign(new Error('write'), { code: 'ENOSPC' }));
  const claim = await claimInstance(folder, []);
  expect(claim.first).toBe(true);
  await claim.release();
});

const ENDED_PROCESS = '4194305';
// The first holder is not running, so its lock goes at once. The second is this very process, so
// only 6 × 500 ms of silence frees the lock; that exceeds the 1000 ms before telling, hence one
// call.
test.each([
  ['', ENDED_PROCESS, 0],
  [' though its number is another program’s and the clock was set back', String(process.pid), 1],
])('what a killed client has left is taken over%s', async (_case, holder, told) => {
  await mkdir(folder, { recursive: true });
  const lock = join(folder, 'instance.lock');
  await writeFile(lock, holder);
  const tomorrow = new Date(Date.now() + 86_400_000);
  await utimes(lock, tomorrow, tomorrow);
  // Nobody listens behind a plain file: connecting fails, and the claim removes it.
  await writeFile(join(folder, 'instance.sock'), '');
  const tell = vi.fn();
  const claim = await claimInstance(folder, [], tell);
  expect([claim.first, tell.mock.calls.length]).toEqual([true, told]);
  await claim.release();
  expect(existsSync(join(folder, 'instance.lock'))).toBe(false);
});
