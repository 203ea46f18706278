/*
 * Checks what reports finally contain, by reading the form handed to a stubbed `fetch`, and when
 * analytics events leave their queue. Both report functions build the form and call `fetch` before
 * they return, so the tests look at it without waiting. The two user ids in the fake settings
 * differ, which shows where a report took its own from.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { installFakeShell, type FakeShell } from '../testing/fake-shell';
import { bigClassKpiReport } from './big-class-kpi';
import { publicClassReport } from './public-class-report';
import { SensorsLog } from './sensors-log';

let shell: FakeShell;
const fetched = vi.fn(async (_address: string, _init: { body: FormData }) => new Response(''));
/**
 * Keeps only the last value of a repeated name, so lists have to be read with `getAll`.
 */
const form = () => Object.fromEntries(fetched.mock.calls.at(-1)![1].body);

beforeEach(() => {
  vi.stubGlobal('fetch', fetched);
  vi.stubGlobal('navigator', { userAgent: 'Test browser' });
  vi.stubGlobal('location', { href: 'http://app.localhost/publicClass.html' });
  shell = installFakeShell({
    settings: {
      bigClass: '{"id":"1001","app_id":"shop","real_user_id":"u_1","role":0}',
      real_user_id: 'u_2',
    },
  });
});
afterEach(() => {
  // Clears the recorded calls but keeps the response of `fetched`, which the tests share.
  vi.clearAllMocks();
  vi.unstubAllGlobals();
});

test('a big-class report names the lesson; what the caller says comes first', () => {
  // The caller's "u_7" wins over the stored "u_1". `toEqual` also proves that `gone: null` added
  // no field.
  bigClassKpiReport({ real_user_id: 'u_7', step: { no: 1, gone: null } }, { kpi_key: 'imInit' });
  expect(form()).toEqual({
    client: '10',
    kpi_client: '3',
    user_id: 'u_7',
    app_id: 'shop',
    kpi_key: 'imInit',
    'params[app_id]': 'shop',
    'params[lesson_id]': '1001',
    'params[real_user_id]': 'u_7',
    'params[role]': '0',
    'params[step][no]': '1',
  });

  shell.settings.bigClass = 'broken';
  bigClassKpiReport({ ids: ['a', 'b'] });
  expect(fetched.mock.calls.at(-1)![1].body.getAll('params[ids][]')).toEqual(['a', 'b']);
});

test('a public-class report carries the figures of the machine only on request', () => {
  publicClassReport({ key: 'start', content: { room: 1 }, error: new Error('no camera') });
  expect(form()).toMatchObject({
    user_id: 'u_2',
    kpi_key: 'start',
    kpi_topic: 'alive:common',
    'params[report_client_type]': '4',
    'params[report_content]': '{"room":1}',
    'params[error_msg]': '{"message":"no camera"}',
    'params[mac_adress]': '02:00:00:00:00:01',
  });
  expect(form()).not.toHaveProperty('params[cpus]');

  // The caller's kind 9 must lose to 5, the number of "network_active".
  publicClassReport({ typeName: 'network_active', stasis: { loss: 1 }, params: { report_client_type: 9 } });
  expect(form()).toMatchObject({
    'params[report_client_type]': '5',
    'params[stasis]': '{"loss":1}',
    'params[totalmem]': String(16 * 2 ** 30),
    'params[cpus]': expect.stringContaining('"core_num":1'),
  });
});

test('analytics events wait until the page knows who it is, and go out in order', () => {
  let common: object | null = null;
  // `getLogOpt` is protected, hence the subclass; it reads `common` anew at each call, so the test
  // can supply the properties later.
  const log = new (class extends SensorsLog {
    protected override getLogOpt() {
      return common;
    }
  })();
  const track = vi.fn();
  log.sentLog('view_page');
  log.init({ track });
  log.sentLog('click_butt', { page_button: 'Start' });
  expect(track).not.toHaveBeenCalled();

  // Setting `common` sends nothing by itself: the next `sentLog` finds it and empties the queue,
  // oldest event first.
  common = { app_id: 'shop' };
  log.sentLog('use_whiteboard', { app_id: 'own' });
  expect(track.mock.calls).toEqual([
    ['view_page', { app_id: 'shop' }],
    ['click_butt', { app_id: 'shop', page_button: 'Start' }],
    ['use_whiteboard', { app_id: 'own' }],
  ]);
});
