import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import { createConnection } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { claimInstance } from './instance';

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
  expect(heard).toHaveLength(2);
  expect((await start('late')).first).toBe(false);
  expect(heard.at(-1)).toEqual(['late']);
  await claims.find(({ first }) => first)!.release();
});

test('a start while the client ends becomes the next client', async () => {
  const ending = await claimInstance(folder, []);
  const next = claimInstance(folder, []);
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
  await ending.release();
  await refused;
});

test('what a killed client has left is taken over', async () => {
  await mkdir(folder, { recursive: true });
  const endedProcess = '4194305';
  await writeFile(join(folder, 'instance.lock'), endedProcess);
  await writeFile(join(folder, 'instance.sock'), '');
  const claim = await claimInstance(folder, []);
  expect(claim.first).toBe(true);
  await claim.release();
  expect(existsSync(join(folder, 'instance.lock'))).toBe(false);
});
