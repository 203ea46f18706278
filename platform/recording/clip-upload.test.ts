/*
 * Runs a ClipUpload against a stubbed fetch and fake timers, so that pauses of seconds pass at
 * once. Each request takes the next entry of `answers`, a status or an error to throw, and a 200
 * changes `stored`. The tests add pieces, advance the clock and compare what was stored and called
 * back.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ClipUpload } from './clip-upload';

/** What the server answers next; afterwards it takes everything. */
let answers: (number | Error)[];
let stored: string;
const account = vi.fn(async () => ({ userId: 'recorder', userSig: 'signature' }));
const onRefused = vi.fn();
const onFull = vi.fn();
let upload: ClipUpload;

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  [answers, stored] = [[], ''];
  vi.stubGlobal('fetch', async (address: string, { body }: { body: Blob }) => {
    const answer = answers.shift() ?? 200;
    if (answer instanceof Error) throw answer;
    const at = Number(new URL(address).searchParams.get('at'));
    // Cutting at the offset keeps a repeated piece from being doubled: `at` 1 with 'bcdef' turns
    // 'a' into 'abcdef'.
    if (answer === 200) stored = stored.slice(0, at) + (await body.text());
    return new Response('no', { status: answer });
  });
  upload = new ClipUpload({ server: 'http://a.example', channelId: '9', account, onRefused, onFull });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('pieces arrive whole and in order through breaks, errors and an expired signature', async () => {
  answers = [200, new Error('offline'), 500, 403];
  for (const piece of ['a', 'bc', 'd', 'ef']) {
    upload.add(new Blob([piece]));
    await vi.advanceTimersByTimeAsync(300);
  }
  const whole = upload.done().then(() => stored);
  await vi.advanceTimersByTimeAsync(20_000);
  // The second account call follows from the 403, which drops the cached signature.
  expect([await whole, account.mock.calls.length]).toEqual(['abcdef', 2]);
});

test('what the server has no room for is kept until there is, and said so once', async () => {
  // After pauses of 500, 1000, 2000 and 4000 ms the fifth attempt succeeds; the thrown error in
  // between leaves the full state as it is.
  answers = [507, 507, new Error('offline'), 507];
  upload.add(new Blob(['a']));
  await vi.advanceTimersByTimeAsync(1000);
  expect(onFull.mock.calls).toEqual([[true]]);
  await vi.advanceTimersByTimeAsync(20_000);
  expect([stored, onFull.mock.calls]).toEqual(['a', [[true], [false]]]);
});

test('a clip that the server refuses ends once', async () => {
  answers = [409];
  for (const piece of ['a', 'b']) {
    upload.add(new Blob([piece]));
    await vi.advanceTimersByTimeAsync(20_000);
  }
  expect([stored, onRefused.mock.calls]).toEqual(['', [['no']]]);
});
