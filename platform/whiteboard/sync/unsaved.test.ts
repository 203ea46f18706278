// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { BoardCore } from '../core';
import type { BoardAction, StoredRecord, SyncRecord } from '../wire';

// Departures and records are compared by `performance.now()`, so the seconds below have to pass on
// the fake clock.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * Both parts share this element id. START unpacks to 10, 10 and END to 10, 10, 15, 15, so the
 * joined stroke has 2 + 4 = 6 numbers.
 */
const STROKE = { el: 'crashed1.1', x: 10, y: 10, p: [10, 10] };
const sent = (number: number, action: BoardAction): SyncRecord => ({
  seq: ['crashed1', number],
  value: { operator: 'lu_1', boardId: '#DEFAULT', actions: [action], clock: number },
});
const START = sent(1, { action: 2, ...STROKE, w: 50, c: '#ff0000' });
const END = sent(2, { action: 2, ...STROKE, p: [10, 10, 5, 5], end: 1 });

/**
 * Gives two separate ways for a record: `core.take` delivers it straight from its sender, `save`
 * only puts it where reads of the history find it. A record that is taken but not saved is thus
 * one whose owner never stored it.
 */
async function watch() {
  const history: StoredRecord[] = [];
  const save = (record: SyncRecord) => history.push({ ...record, n: history.length + 1, at: 0 });
  // Answers like the history server: only records numbered above `after`.
  vi.stubGlobal('fetch', async (address: string) => {
    const after = Number(new URL(address).searchParams.get('after'));
    return Response.json({ records: history.filter(({ n }) => n > after), last: history.length, now: 0 });
  });
  const access = { server: 'http://cloud', classId: '1', appId: '1', userId: 'lt_1', signature: '' };
  const core = new BoardCore(access, { onChanges() {}, onRecord() {}, onRefused() {} });
  await core.join();
  // One number for each visible element: the length of a stroke's points, or 0 for other kinds.
  const drawn = () =>
    core.state.drawings.visible('#DEFAULT').map((one) => (one.kind === 'stroke' ? one.points.length : 0));
  return { core, save, drawn };
}

test('a stroke whose owner has crashed goes, until he comes back and stores it', async () => {
  const { core, save, drawn } = await watch();
  for (const record of [START, END]) core.take(record);
  // As long as the owner has not left, time alone doesn't make his stroke lost.
  await vi.advanceTimersByTimeAsync(20_000);
  expect(drawn()).toHaveLength(1);

  core.memberLeft('lu_1');
  // 7 seconds are still below the 8 of `SAVING_MS`; the next 7 exceed them.
  await vi.advanceTimersByTimeAsync(7000);
  expect(drawn()).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(7000);
  expect(drawn()).toEqual([]);

  // The same sequence numbers 1 and 2 arrive again, now from the history. They must not be dropped
  // as duplicates, or the stroke would stay away.
  for (const record of [START, END]) save(record);
  await vi.advanceTimersByTimeAsync(6000);
  expect(drawn()).toHaveLength(1);
  core.close();
});

test('who leaves with everything stored leaves his drawings; of a torn stroke the stored part stays', async () => {
  const { core, save, drawn } = await watch();
  core.take(
    sent(1, { action: 3, el: 'crashed1.9', shape: 4, from: STROKE, endPoint: STROKE, w: 50, c: '#000' }),
  );
  save(sent(1, { action: 3, el: 'crashed1.9', shape: 4, from: STROKE, endPoint: STROKE, w: 50, c: '#000' }));
  // The shape already has number 1, so the stroke's parts move on to 2 and 3.
  const [start, end] = [START, END].map(
    ({ seq, value }) => ({ seq: [seq[0], seq[1] + 1], value }) as SyncRecord,
  );
  core.take(start);
  core.take(end);
  save(start!);
  const whole = drawn();
  core.memberLeft('lu_1');
  await vi.advanceTimersByTimeAsync(15_000);
  // Only part 2 of the stroke was saved, so its 6 numbers shrink to the 2 of START, while the
  // stored shape stays.
  expect([whole, drawn()]).toEqual([
    [0, 6],
    [0, 2],
  ]);
  core.close();
});
