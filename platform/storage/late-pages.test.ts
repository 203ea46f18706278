/*
 * Checks when `isDrawnLater` goes on asking for a page and when it gives up, with a faked clock
 * and a `fetch` that plays back a list of statuses.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { isDrawnLater } from './late-pages';

afterEach(() => void vi.useRealTimers());

/** 0: the server can't be reached. */
test.each<[string, number[], boolean]>([
  ['appears once it has been drawn', [202, 202, 200], true],
  ['is still awaited after its server was gone for a moment', [202, 0, 0, 202, 200], true],
  ['is given up when its document can’t be drawn to the end', [202, 404], false],
  ['is given up when its server stays away', [202, 0], false],
  ['that was drawn just now is there', [200], true],
  ['whose server can’t be reached is not awaited', [0, 202, 200], false],
  ['that nobody knows of doesn’t come', [404], false],
])('a page %s', async (_what, statuses, expected) => {
  vi.useFakeTimers();
  vi.stubGlobal('fetch', async () => {
    // The last status stays in the list and is repeated for all further requests.
    const status = statuses.length > 1 ? statuses.shift()! : statuses[0]!;
    if (!status) throw new TypeError('Failed to fetch');
    return { status };
  });
  const isThere = isDrawnLater('http://a/1.jpg', new AbortController().signal);
  // Enough for the 30 s of silence after which a page is given up, as for 202, 0.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await isThere).toBe(expected);
});
