// @vitest-environment happy-dom
import { createApp } from 'vue';
import { beforeEach, expect, test, vi } from 'vitest';
import { installFakeShell, type FakeShell } from '../testing/fake-shell';
import { answerOf } from '../ui/overlays/answer-of';
import { captureCause, captureException, startErrorMonitor } from './error-monitor';

/**
 * Makes a new Response for each call, since a body can be read just once.
 */
const fetched = vi.fn(async (_address: string, _init: { body: string }) => new Response(''));
let shell: FakeShell;
const report = () => JSON.parse(fetched.mock.calls[0]![1].body);

beforeEach(() => {
  shell = installFakeShell();
  fetched.mockClear();
  vi.stubGlobal('location', { pathname: '/bigClass.html' });
  vi.stubGlobal('fetch', fetched);
});

test('an endless row of errors is cut off, and stores are sent as their sizes', () => {
  for (let index = 0; index < 50; index += 1) {
    captureException({ code: 7 }, { extra: { token: 'abc', users: { a: 1, b: 2 }, list: [1] } });
  }
  // `send` reaches `fetch` before its first pause, so the calls can be counted without waiting.
  expect(fetched).toHaveBeenCalledTimes(20);
  expect(report()).toMatchObject({
    message: '{"code":7}',
    page: '/bigClass.html',
    extra: { token: '***', users: 'record of 2', list: 'list of 1' },
  });
});

test('a fault of a repeated task is always logged, and reported once the error monitoring takes it', async () => {
  const fault = new TypeError('No list');
  // The times of sent errors live in the module, and the test above used up the limit. A minute on
  // they expire, and the loop below fills the limit again.
  const now = vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 60_000);
  for (let index = 0; index < 20; index += 1) captureException(new Error('loop'));
  fetched.mockClear();
  shell.sent.length = 0;
  captureCause(fault);
  // `captureCause` writes the log before it looks at the limit: one log entry, no request.
  expect([shell.sent.length, fetched.mock.calls.length]).toEqual([1, 0]);

  // Not to the millisecond: a sum of fractions can come out too small.
  now.mockReturnValue(performance.now() + 61_000);
  fetched.mockRejectedValueOnce(new TypeError('Failed to fetch'));
  for (let index = 0; index < 3; index += 1) {
    captureCause(fault);
    // Lets the promises of `send` settle, so that a failed cause is forgotten before the next
    // round.
    await new Promise((done) => setTimeout(done));
  }
  // Three log entries join the first. The first request fails and frees the cause, the second gets
  // through, and the third round finds the cause known: two requests.
  expect([shell.sent.length, fetched.mock.calls.length]).toEqual([4, 2]);
});

test('a minute later errors are reported again, those of dialogs like those of the page', () => {
  vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 60_000);
  vi.spyOn(console, 'error').mockReturnValue();
  // This app is never mounted: its handler has to reach the app of the dialog.
  startErrorMonitor(createApp({}));
  const Dialog = {
    name: 'ChooseRole',
    render() {
      throw new Error('No roles');
    },
  };
  void answerOf(Dialog, () => ({}));
  expect(report()).toMatchObject({ message: 'No roles', extra: { component: 'ChooseRole' } });
  // `toMatchObject` also compares the length of arrays, so a second log entry would fail here.
  expect(shell.sent).toMatchObject([
    { channel: 'consoleLog', values: [{ cont: expect.stringContaining('No roles') }] },
  ]);
});
