import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { claimInstance } from './instance';

let folder: string;

beforeEach(async () => {
  // Longer than the address of a socket may be.
  folder = join(await mkdtemp(join(tmpdir(), 'instance-')), 'folder'.repeat(20));
});
afterEach(() => rm(join(folder, '..'), { recursive: true }));

test('the first start of several at once gets the arguments of the others', async () => {
  const claims = await Promise.all(
    ['one', 'two', 'three'].map((name) => claimInstance(folder, [name, '课'])),
  );
  expect(claims.filter(({ first }) => first)).toHaveLength(1);
  const first = claims.find((claim) => claim.first)!;
  const heard: string[][] = [];
  first.onSecond((args) => heard.push(args));
  expect(heard).toHaveLength(2);
  expect((await claimInstance(folder, ['late'])).first).toBe(false);
  expect(heard.at(-1)).toEqual(['late']);

  await first.release();
  const next = await claimInstance(folder, []);
  expect(next.first).toBe(true);
  await next.release();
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
