import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { installFakeShell, type FakeShell } from '../testing/fake-shell';
import { HttpClient } from './http-client';
import { failureText, HttpFailure } from './http-failure';

const reportError = vi.hoisted(() => vi.fn());
vi.mock('../reports/error-queue', async (original) => ({ ...(await original<object>()), reportError }));

const PATH = 'course/qv.big_class.lesson_timer.get_timer';
let shell: FakeShell;
let answer: () => Promise<Response>;
const fetched = vi.fn((_address: string, _init: RequestInit) => answer());

const answerWith = (body: unknown) => {
  answer = async () => new Response(typeof body === 'string' ? body : JSON.stringify(body));
};
const logged = () =>
  shell.sent.filter(({ channel }) => channel === 'consoleLog').map(({ values }) => values[0]);

beforeEach(() => {
  shell = installFakeShell({
    settings: { token: 'a&b', role: 0, sv: 'Linux-6', dn: '', language: 'zh', public_class_app_id: 'shop' },
  });
  vi.stubGlobal('fetch', fetched);
  vi.stubGlobal('location', { pathname: '/bigClass.html' });
  answerWith({ code: 0, msg: '', data: { timer_id: 1 } });
});
afterEach(() => {
  vi.clearAllMocks();
  vi.unstubAllGlobals();
});

test('a POST sends its fields in the body and who asks in the address', async () => {
  const fields = { ids: [1, 2], conf: { key: 'ä b' }, app_id: 'own', none: undefined, empty: null };
  await expect(new HttpClient('bigClass').post(PATH, fields)).resolves.toEqual({ timer_id: 1 });
  const [address, init] = fetched.mock.calls[0]!;
  expect(address).toBe(
    `https://class-test.velmora.example/${PATH}?app_id=shop&token=a%26b&role=0&sv=Linux-6&dn=&language=zh`,
  );
  expect(decodeURIComponent(String(init.body))).toBe('ids[0]=1&ids[1]=2&conf[key]=ä b&app_id=own&empty=');
});

test('a GET gives the common fields back in the record of the caller', async () => {
  const fields = { app_id: 'own', page: 2 };
  await new HttpClient('bigClass').get(PATH, fields);
  expect(fetched.mock.calls[0]![0]).toContain(`${PATH}?app_id=shop&page=2&token=a%26b`);
  expect(fields).toMatchObject({ app_id: 'shop', page: 2, sv: 'Linux-6', language: 'zh' });
});

test.each([
  ['a gray shop', { isGray: true }, undefined, /^https:\/\/class-test\.velmora\.example\/x\/y\?app_id=gray&/],
  ['a host of its own', {}, 'words.example', /^https:\/\/words\.example\/x\/y\?app_id=shop&/],
  ['a path with its host', { isAutoAddDomain: false }, undefined, /^https:\/\/x\/y\?app_id=shop&/],
])('%s', async (_name, options, host, expected) => {
  shell.config.entranceGrayId = 'gray';
  await new HttpClient('bigClass', options).post('x/y', {}, host);
  expect(fetched.mock.calls[0]![0]).toMatch(expected);
});

test.each([
  [
    'a refusal',
    { code: 5, msg: 'Full', data: { seats: 1 }, bizCode: 7 },
    { code: 5, msg: 'Full', bizCode: 7 },
    [],
  ],
  ['a server fault', { code: 199, msg: 'Oops' }, { code: 199, data: '', bizCode: '' }, [2000]],
  ['an unreadable answer', '<html>', { code: -10 }, [2000]],
  ['an empty answer', 'null', { code: -10 }, [2000]],
  ['an answer without a code', { msg: 'Hm' }, { code: undefined, msg: 'Hm' }, []],
])('%s rejects with its record', async (_name, body, failure, reports) => {
  answerWith(body);
  await expect(new HttpClient('bigClass').post(PATH)).rejects.toMatchObject({ url: PATH, ...failure });
  expect(reportError.mock.calls.map(([type]) => type)).toEqual(reports);
  expect(logged()).toMatchObject([{ type: 'error', cont: expect.stringContaining(PATH) }]);
});

test('a refusal can be an answer', async () => {
  const refusal = { code: 33, msg: 'Running already', data: null };
  answerWith(refusal);
  await expect(new HttpClient('aliveClient').postForEnvelope('_signin/publish')).resolves.toEqual(refusal);
  answerWith('<html>');
  await expect(new HttpClient('aliveClient').postForEnvelope(PATH)).rejects.toMatchObject({ code: -10 });
});

test('no answer rejects with -11 and is reported', async () => {
  answer = () => Promise.reject(new TypeError('Failed to fetch'));
  const failure = { url: PATH, code: -11, msg: 'Failed to fetch', bizCode: '' };
  await expect(new HttpClient('bigClass').post(PATH)).rejects.toMatchObject(failure);
  expect(reportError).toHaveBeenCalledExactlyOnceWith(1000, failure);
});

test('successes are logged on request, secrets and the login never', async () => {
  const http = new HttpClient('bigClass');
  await http.post(PATH);
  expect(logged()).toEqual([]);

  shell.config.isOpenLog = true;
  await http.post('open/login', { phone: '138', password: 'demo' });
  await http.post('open/qv.big_class.wechat.training_login');
  expect(logged()).toHaveLength(1);
  expect(logged()[0]).toMatchObject({ type: 'info', cont: expect.stringContaining('"password":"***"') });
});

test('a request through the main process waits for its own answer', async () => {
  const answered = new HttpClient('bigClass', { isMainNet: true }).post(PATH, { page: 1 });
  const { channel, values } = shell.sent[0]!;
  expect([channel, ...values.slice(0, 4)]).toEqual([
    'httpPost',
    'class-test.velmora.example',
    '80',
    PATH,
    { page: 1 },
  ]);
  shell.receive(`${values[4]}Finished`, ['{"code":0,"data":7}']);
  await expect(answered).resolves.toBe(7);

  const failed = new HttpClient('bigClass', { isMainNet: true }).postForEnvelope(PATH);
  shell.receive(`${shell.sent[1]!.values[4]}Finished`, ['{"code":-11,"msg":"Error: timeout","data":""}']);
  await expect(failed).rejects.toMatchObject({ code: -11 });
  expect(reportError.mock.calls).toMatchObject([[1000, { url: PATH, msg: 'Error: timeout' }]]);
});

test.each<[string, unknown, string]>([
  ['the server’s own', new HttpFailure({ url: PATH, code: 5, msg: 'Full' }), 'Full'],
  ['those of a plain refusal', { msg: 'Not now' }, 'Not now'],
  ['none of a plain refusal', { operation_flag: 0 }, '操作失败，请重试'],
  ['none', new HttpFailure({ url: PATH, code: 5, msg: '' }), '操作失败，请重试'],
  ['a broken connection’s', new HttpFailure({ url: PATH, code: -11, msg: 'Failed to fetch' }), '请稍候'],
  ['a broken answer’s', new HttpFailure({ url: PATH, code: -10, msg: 'Unexpected token' }), '请稍候'],
  ['a fault’s', new TypeError("Cannot read properties of null (reading 'map')"), '操作失败，请重试'],
])('users read words that they understand: %s', (_whose, error, words) => {
  expect(failureText(error, '请稍候')).toBe(words);
});
