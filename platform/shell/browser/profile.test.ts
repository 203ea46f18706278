/*
 * Runs `prepareProfile` on a real temporary folder, new for each test and deleted after it, and
 * reads the outcome back from disk: first the lock link, then the merged preferences.
 */
import { lstatSync, mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { hostname, tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { prepareProfile } from './profile';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'profile-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

test.skipIf(process.platform === 'win32').each([
  ['this computer', hostname(), true],
  ['this computer under its former name', `${hostname()}-2`, false],
])('the lock of a browser on %s: %s', (_where, name, isKept) => {
  const lock = join(folder, 'SingletonLock');
  // The link's target does not exist, so only `lstatSync` can see the link itself. The name is cut
  // at the last hyphen: "pc-2-4242" gives "pc-2", which is not "pc", and the lock goes.
  symlinkSync(`${name}-4242`, lock);
  prepareProfile(folder);
  expect(lstatSync(lock, { throwIfNoEntry: false }) !== undefined).toBe(isKept);
});

test('pages that were zoomed are shown in their size again, and the rest of the preferences stays', () => {
  const file = join(folder, 'Default', 'Preferences');
  mkdirSync(join(folder, 'Default'));
  const zoomed = { x: { 'app.localhost': { zoom_level: 1.2 } } };
  writeFileSync(file, JSON.stringify({ partition: { per_host_zoom_levels: zoomed, other: 1 }, own: true }));
  prepareProfile(folder);
  const { partition, own } = JSON.parse(readFileSync(file, 'utf8'));
  expect([partition, own]).toEqual([{ per_host_zoom_levels: null, other: 1 }, true]);
});
