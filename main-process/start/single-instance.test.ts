/*
 * Exercises the instance lock against real sockets in a fresh temporary folder per test: the
 * handover of arguments and release first, then the takeover of a dead socket.
 */
import { spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { takeInstanceLock } from './single-instance';

let folder: string;
beforeEach(() => {
  // The 120 letters make the full path longer than a socket path may be, so the lock works here
  // only if it binds by the short name from within the folder.
  folder = join(mkdtempSync(join(tmpdir(), 'velmora-')), 'a'.repeat(120));
  mkdirSync(folder);
});
afterEach(() => rmSync(join(folder, '..'), { recursive: true }));

test('a second start hands its arguments over, also before the first listens for them', async () => {
  const lock = await takeInstanceLock(folder, []);
  expect(await takeInstanceLock(folder, ['--headless', 'velmora:///?privateKey=钥匙'])).toBeUndefined();
  const arrived: string[][] = [];
  lock!.onSecondStart((given) => arrived.push(given));
  expect(await takeInstanceLock(folder, [])).toBeUndefined();
  // The first list came before the listener and was queued; the second went straight to it.
  expect(arrived).toEqual([['--headless', 'velmora:///?privateKey=钥匙'], []]);

  lock!.release();
  const next = await takeInstanceLock(folder, []);
  expect(next).toBeDefined();
  next!.release();
});

test('only one of several starts takes over what a killed client left', async () => {
  // SIGKILL leaves the process no chance to remove its socket, so the file stays with nobody
  // listening.
  const leaveSocket = `require('net').createServer().listen('client.sock', () => process.kill(process.pid, 'SIGKILL'))`;
  spawnSync(process.execPath, ['-e', leaveSocket], { cwd: folder });
  expect(existsSync(join(folder, 'client.sock'))).toBe(true);

  const locks = await Promise.all([1, 2, 3].map(() => takeInstanceLock(folder, [])));
  const holders = locks.filter((lock) => lock !== undefined);
  expect(holders).toHaveLength(1);
  holders[0]!.release();
});
