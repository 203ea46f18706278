import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { installFakeShell, type FakeShell } from '../testing/fake-shell';
import { insist } from './again';
import { FailureCodes, HttpFailure } from './http-failure';
import { InStep } from './in-step';

let shell: FakeShell;
beforeEach(() => {
  vi.useFakeTimers();
  shell = installFakeShell();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('a change during a slow answer is asked for again, and a failure is repeated', async () => {
  let [stored, shown] = ['old', ''];
  const failures = [new Error('Not now'), new Error('Failed to fetch')];
  const load = vi.fn(async () => {
    const answer = stored;
    await new Promise((resolve) => setTimeout(resolve, 100));
    if (failures.length > 0) throw failures.shift();
    shown = answer;
  });
  const state = new InStep(load);
  void state.update();
  await vi.advanceTimersByTimeAsync(10_000);
  expect([load.mock.calls.length, shown]).toEqual([3, 'old']);

  const first = state.update();
  stored = 'new';
  const second = state.update();
  await vi.advanceTimersByTimeAsync(200);
  await Promise.all([first, second]);
  expect([load.mock.calls.length, shown]).toEqual([5, 'new']);
});

test('a mistake in repeated tasks is logged each time and reported once; failed requests are in the log already', async () => {
  const reported = vi.fn(async (_address: string, _init: { body: string }) => new Response(''));
  vi.stubGlobal('fetch', reported);
  vi.stubGlobal('location', { pathname: '/bigClass.html' });
  const silence = new HttpFailure({ url: 'list', code: FailureCodes.NO_ANSWER, msg: 'Failed to fetch' });
  const failures: unknown[] = [silence, 0, { msg: 'Not now' }, 0];
  const work = async () => {
    const failure = failures.shift();
    if (failure === 0) (undefined as unknown as string[]).map(String);
    if (failure) throw failure;
  };
  void new InStep(work).update();
  await vi.advanceTimersByTimeAsync(10_000);
  void insist(work);
  await vi.advanceTimersByTimeAsync(40_000);
  const mistake = expect.stringMatching(/^TypeError: .*'map'.*\n +at /);
  expect(shell.sent.map(({ values: [line] }) => line)).toEqual([
    { cont: mistake, type: 'error' },
    { cont: { msg: 'Not now' }, type: 'warn' },
    { cont: mistake, type: 'error' },
  ]);
  expect(reported.mock.calls.map(([, { body }]) => JSON.parse(body).name)).toEqual(['TypeError']);
});
