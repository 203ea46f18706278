/*
 * Checks what part uploads leave on the disk after a long pause, a crash, or too many beginnings.
 * Each test has a fresh folder, with the arriving parts in `parts` and finished files in `whole`.
 */
import { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { Readable } from 'node:stream';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { HOUR } from '../world/clock';
import { openObjects } from './objects';
import { openPartUploads } from './part-uploads';

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'parts-'));
  // Only these two are faked, so file access goes on in real time while a test moves the pause
  // clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterEach(async () => {
  vi.useRealTimers();
  await rm(folder, { recursive: true });
});

test('the parts of an upload that nobody goes on with are deleted after a time', async () => {
  const uploads = openPartUploads(join(folder, 'parts'), openObjects(join(folder, 'whole')));
  const id = uploads.begin('un_t1');
  const send = (number: number) => uploads.store(id, number, Readable.from(['film']));
  const kept = () => readdir(join(folder, 'parts'));
  await send(1);
  vi.advanceTimersByTime(0.9 * HOUR);
  await send(2);
  vi.advanceTimersByTime(0.9 * HOUR);
  expect(await kept()).toHaveLength(2);
  // Each part restarts the clock. The second came at 0.9 hours, so both are still there at 1.8; at
  // 2.0 hours the pause is 1.1 hours, above the limit of one.
  vi.advanceTimersByTime(0.2 * HOUR);
  // The timer does not wait for its deletions, so the folder is asked repeatedly.
  await vi.waitFor(async () => expect(await kept()).toEqual([]));
  expect(await send(3)).toBe(false);
});

test('an upload that a crash has cut off leaves nothing behind, and whole files stay', async () => {
  const objects = openObjects(join(folder, 'whole'));
  await objects.store('files/film', Readable.from(['film']));
  await writeFile(join(folder, 'whole', 'a1b2.part'), 'half a film');
  openPartUploads(join(folder, 'parts'), objects);
  const whole = [basename(objects.path('files/film'))];
  await vi.waitFor(async () => expect(await readdir(join(folder, 'whole'))).toEqual(whole));
});

test('of the uploads that somebody begins and never ends the last ones are kept', async () => {
  const uploads = openPartUploads(join(folder, 'parts'), openObjects(join(folder, 'whole')));
  const [paused, other, used] = ['un_s1', 'un_t1', 'un_s1'].map(uploads.begin);
  await uploads.store(paused!, 1, Readable.from(['photo']));
  await uploads.store(used!, 1, Readable.from(['photo']));
  // Storing moved `paused` and then `used` behind `other`. The 99th beginning finds 2 + 98 = 100
  // uploads of un_s1 and ends its first, `paused`; `other` has another owner and does not count.
  for (let count = 0; count < 99; count += 1) uploads.begin('un_s1');
  expect([paused, other, used].map((id) => uploads.ownerOf(id!))).toEqual([undefined, 'un_t1', 'un_s1']);
  await vi.waitFor(async () => expect(await readdir(join(folder, 'parts'))).toHaveLength(1));
});
