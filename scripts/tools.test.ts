/*
 * Tries the lock of `alone` with real processes that share one temporary project. Each writes to a
 * common log when its turn begins and ends, so overlapping turns would show in the order of the
 * words.
 */
import { execFile } from 'node:child_process';
import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { expect, test } from 'vitest';

/**
 * The pause inside the turn gives the other processes time to break in if the lock doesn't hold.
 */
const START = `
  import { appendFileSync } from 'node:fs';
  import { setTimeout as wait } from 'node:timers/promises';
  import { alone } from './tools.mjs';
  await alone(async () => {
    appendFileSync('log', 'begin ');
    await wait(20);
    appendFileSync('log', 'end ');
  });`;

test('starts at the same time set up one after another, whatever killed ones have left', async () => {
  const project = mkdtempSync(join(tmpdir(), 'set-up-'));
  const scripts = join(project, 'scripts');
  // `root` follows from the module's own place, so the copy keeps its locks inside this project.
  cpSync('scripts/tools.mjs', join(scripts, 'tools.mjs'));
  writeFileSync(join(scripts, 'start.mjs'), START);

  const claims = join(project, '.cache', 'setup');
  mkdirSync(claims, { recursive: true });
  writeFileSync(join(claims, '4194305-1'), '');
  // The number of a killed start can belong to another program after a while.
  const silent = join(claims, `${process.pid}-1`);
  writeFileSync(silent, '');
  // Its owner, this test, is running, so only the old file time marks the lock as stale.
  utimesSync(silent, 0, 0);

  const start = () => promisify(execFile)(process.execPath, ['scripts/start.mjs'], { cwd: project });
  await Promise.all(Array.from({ length: 5 }, start));
  expect(readFileSync(join(project, 'log'), 'utf8')).toBe('begin end '.repeat(5));
  rmSync(project, { recursive: true });
});
