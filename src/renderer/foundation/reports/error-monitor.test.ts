import { afterEach, expect, test, vi } from 'vitest';
import { installFakeShell } from '../testing/fake-shell';
import { captureException } from './error-monitor';

afterEach(() => {
  vi.unstubAllGlobals();
});

test('an endless row of errors is cut off, and stores are sent as their sizes', () => {
  installFakeShell();
  vi.stubGlobal('location', { pathname: '/bigClass.html' });
  const fetched = vi.fn(async (_address: string, _init: { body: string }) => new Response(''));
  vi.stubGlobal('fetch', fetched);
  for (let index = 0; index < 50; index += 1) {
    captureException({ code: 7 }, { extra: { token: 'abc', users: { a: 1, b: 2 }, list: [1] } });
  }
  expect(fetched).toHaveBeenCalledTimes(20);
  expect(JSON.parse(fetched.mock.calls[0]![1].body)).toMatchObject({
    message: '{"code":7}',
    page: '/bigClass.html',
    extra: { token: '***', users: 'record of 2', list: 'list of 1' },
  });
});
