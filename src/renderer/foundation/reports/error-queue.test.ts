/*
 * Drives `ErrorReportQueue` with fake timers and a replaced `fetch`, so that its intervals pass at
 * once. `answer` decides how requests end, and a test can change it between two steps of the
 * clock. The tests cover what a request holds, which repeats are dropped, how fast and how many
 * requests go out, and what ends the sending. Each test gets a new queue and fresh settings.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { installFakeShell, type FakeShell } from '../testing/fake-shell';
import { ErrorReportQueue, ErrorTypes } from './error-queue';

const { NO_ANSWER, AUDIO_VIDEO, IM } = ErrorTypes;
let shell: FakeShell;
let queue: ErrorReportQueue;
let answer: () => Promise<Response>;
/**
 * Looks up `answer` at each call, so a new assignment applies to the requests that follow.
 */
const fetched = vi.fn((_address: string, _init: RequestInit) => answer());
const delivered = async () => new Response('{"code":0}');
const lost = () => Promise.reject(new Error('offline'));

const messages = () =>
  fetched.mock.calls.map(([, init]) => JSON.parse(new URLSearchParams(String(init.body)).get('error_msg')!));

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'log').mockReturnValue();
  vi.stubGlobal('fetch', fetched);
  shell = installFakeShell({ settings: { token: 't1', role: 0 } });
  queue = new ErrorReportQueue();
  answer = delivered;
});
afterEach(() => {
  vi.useRealTimers();
  // `fetched` is shared by the tests, and the counts need it without earlier calls.
  vi.clearAllMocks();
  vi.unstubAllGlobals();
});

test('a report goes out with its fields and who sends it now', async () => {
  queue.reportError(NO_ANSWER, { url: 'a', data: { user_sign: 'secret' } });
  // Changed while the report waits: the address must carry `t2`, the token at the time of sending.
  shell.settings.token = 't2';
  await vi.advanceTimersByTimeAsync(300);
  const [address, init] = fetched.mock.calls[0]!;
  expect(address).toBe(
    'https://class-test.velmora.example/log/qv.big_class.log.error_report?token=t2&role=0',
  );
  const body = new URLSearchParams(String(init.body));
  expect([...body.keys()]).toEqual(['error_type', 'error_msg', 'is_front']);
  expect(messages()).toEqual([{ errTime: expect.any(String), url: 'a', data: { user_sign: '***' } }]);
});

// A report is compared with the one just before it: the same kind and address is dropped up to
// 3000 ms later and sent at 3001. Another kind between two equal reports lets all three through.
test.each<
  [string, [type: typeof NO_ANSWER | typeof AUDIO_VIDEO, url: string | undefined, afterMs: number][], number]
>([
  [
    'the same at once',
    [
      [NO_ANSWER, 'a', 0],
      [NO_ANSWER, 'a', 3000],
    ],
    1,
  ],
  [
    'the same later',
    [
      [NO_ANSWER, 'a', 0],
      [NO_ANSWER, 'a', 3001],
    ],
    2,
  ],
  [
    'another address',
    [
      [NO_ANSWER, 'a', 0],
      [NO_ANSWER, 'b', 0],
    ],
    2,
  ],
  [
    'no address',
    [
      [AUDIO_VIDEO, undefined, 0],
      [AUDIO_VIDEO, undefined, 10],
    ],
    1,
  ],
  [
    'another kind between',
    [
      [NO_ANSWER, 'a', 0],
      [AUDIO_VIDEO, undefined, 0],
      [NO_ANSWER, 'a', 0],
    ],
    3,
  ],
])('repeats are dropped, also when the clock is set back: %s', async (_name, reports, expected) => {
  for (const [type, url, afterMs] of reports) {
    await vi.advanceTimersByTimeAsync(afterMs);
    // The wall clock jumps back an hour before each report, so the 3000 ms can't be measured by
    // the date.
    vi.setSystemTime(Date.now() - 3_600_000);
    queue.reportError(type, { url });
  }
  await vi.advanceTimersByTimeAsync(3000);
  expect(fetched).toHaveBeenCalledTimes(expected);
});

test('one request every 300 ms, five at once, a hundred waiting', async () => {
  answer = () => new Promise(() => undefined);
  for (let index = 0; index < 120; index += 1) queue.reportError(NO_ANSWER, { url: String(index) });
  await vi.advanceTimersByTimeAsync(600);
  expect(fetched).toHaveBeenCalledTimes(2);
  // By now, 3600 ms in, the pace alone would allow twelve requests; it stays at five because none
  // of them ends.
  await vi.advanceTimersByTimeAsync(3000);
  expect(fetched).toHaveBeenCalledTimes(5);
});

test('a lost report is sent again first; the third loss in a row ends it', async () => {
  for (const url of ['a', 'b']) queue.reportError(NO_ANSWER, { url });
  answer = lost;
  await vi.advanceTimersByTimeAsync(600);
  answer = delivered;
  await vi.advanceTimersByTimeAsync(300);
  // Two losses and then a delivery, all of `a`; `b` waits behind it.
  expect(messages().map(({ url }) => url)).toEqual(['a', 'a', 'a']);

  answer = lost;
  await vi.advanceTimersByTimeAsync(3000);
  queue.reportError(IM, {});
  await vi.advanceTimersByTimeAsync(3000);
  // The delivery of `a` started the count anew, so `b` is lost three times before sending ends: 3
  // + 3 = 6. The later report adds none.
  expect(fetched).toHaveBeenCalledTimes(6);
});

test('the server can end it', async () => {
  answer = async () => new Response('{"code":-10000}');
  for (const url of ['a', 'b']) queue.reportError(NO_ANSWER, { url });
  await vi.advanceTimersByTimeAsync(3000);
  // The first answer ends it: `b` stays unsent, though 3000 ms have room for ten requests.
  expect(fetched).toHaveBeenCalledTimes(1);
});
