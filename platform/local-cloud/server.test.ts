/*
 * Checks a running local cloud from outside, through real HTTP requests and sockets. The tests up
 * to the one about test mode share one cloud with a small extra area, so a request that ended the
 * server would also break the tests after it. The later ones start a platform of their own,
 * because they use test hooks or stop the server, and close it at the end.
 */
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { get } from 'node:http';
import { connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { WebSocket } from 'ws';
import type { AreaFactory } from './contract';
import { startLocalCloud, type LocalCloud } from './server';
import { startTestPlatform } from './test-platform';

/**
 * Gives the tests a route that answers without a login and returns the fields as the server parsed
 * them, and a hub whose reply proves that the socket reached it.
 */
const echo: AreaFactory = () => ({
  routes: { 'open/echo': (request) => request.fields },
  hubs: [
    {
      path: '/sample/socket',
      connect: (socket) => socket.on('message', (text) => socket.send(`heard ${text}`)),
      close: () => {},
    },
  ],
});

let folder: string;
let cloud: LocalCloud;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'cloud-'));
  // Port 0 lets the system pick a free one; the tests read the address from `cloud`.
  cloud = await startLocalCloud({ port: 0, dataFolder: folder, extraModules: [echo], log: () => {} });
});
afterAll(async () => {
  await cloud.close();
  await rm(folder, { recursive: true });
});

const post = async (path: string, body: string, type = 'application/x-www-form-urlencoded') => {
  const response = await fetch(`${cloud.origin}/${path}`, {
    method: 'POST',
    body,
    headers: { 'content-type': type, origin: 'http://app.localhost' },
  });
  return { response, envelope: await response.json() };
};

test('nested forms and JSON reach a handler alike, body over query', async () => {
  const expected = {
    token: 'body',
    ids: ['a', 'b+c'],
    buz_data: { alive_id: 'live_1', rows: [{ id: '1' }, { id: '2' }], empty: '' },
  };
  // Brackets come both encoded and plain, and `b%2Bc` must arrive as `b+c`, not with a space.
  const form =
    'token=body&ids%5B0%5D=a&ids[1]=b%2Bc&buz_data[alive_id]=live_1&buz_data[rows][0][id]=1&buz_data[rows][1][id]=2&buz_data[empty]=';
  const asForm = await post('open/echo?token=query', form);
  expect(asForm.envelope).toEqual({ code: 0, msg: 'ok', data: expected });
  expect(asForm.response.headers.get('access-control-allow-origin')).toBe('http://app.localhost');

  // The row ids are numbers here and text in the form; both are expected to arrive as strings.
  const json = JSON.stringify({
    ...expected,
    buz_data: { ...expected.buz_data, rows: [{ id: 1 }, { id: 2 }] },
  });
  expect((await post('open/echo?token=query', json, 'application/json')).envelope.data).toEqual(expected);
});

test('an unknown address is a clear error, and a known one asks who is there', async () => {
  expect((await post('base/qv.big_class.skin_module', '')).envelope.code).toBe(401);
  // The message names the path without its query.
  const { envelope } = await post('no/such?language=en', '');
  expect(envelope).toMatchObject({ code: 404, msg: 'No such address: no/such' });
});

test.each([
  ['PUT', 'application/pdf'],
  ['POST', 'multipart/form-data; boundary=x'],
])('a file that is sent to an unknown address by %s is not taken', async (method, type) => {
  const request = { method, body: 'x', headers: { 'content-type': type } };
  expect((await fetch(`${cloud.origin}/no/such`, request)).status).toBe(404);
});

test("a picture in another site's page runs no command", async () => {
  // A browser sends these headers for an image on a foreign page, where no `Origin` goes along.
  // With the app's origin added, the same request is answered.
  const headers = { 'sec-fetch-site': 'cross-site', 'sec-fetch-mode': 'no-cors' };
  const ask = async (more = {}) =>
    (await fetch(`${cloud.origin}/open/echo`, { headers: { ...headers, ...more } })).json();
  expect((await ask()).code).toBe(403);
  expect((await ask({ origin: 'http://app.localhost' })).code).toBe(0);
});

test('a hub gets the sockets of its path', async () => {
  const socket = new WebSocket(`${cloud.origin.replace('http', 'ws')}/sample/socket`);
  const answer = await new Promise((resolve, reject) => {
    socket.on('open', () => socket.send('hello'));
    socket.on('message', (text) => resolve(String(text)));
    socket.on('error', reject);
  });
  expect(answer).toBe('heard hello');
});

test('a program that asks on and on without waiting for the answers is disconnected', async () => {
  const socket = connect(cloud.port, '127.0.0.1');
  let heard = '';
  socket.on('data', (text) => (heard += text));
  const isOver = new Promise((resolve) => socket.once('close', resolve));
  // Fifty requests go out in one write, and no answer is waited for. The await below ends when the
  // connection is closed; without that the test would time out.
  socket.write('GET /static/css/wxLogin.css HTTP/1.1\r\nHost: localhost\r\n\r\n'.repeat(50));
  await isOver;
  // Splitting gives one part more than there are 200 answers, so at most one such answer is
  // allowed.
  expect(heard.split('HTTP/1.1 200').length - 1).toBeLessThan(2);
});

test('an address that is none is refused and ends nothing', async () => {
  const socket = connect(cloud.port, '127.0.0.1');
  // `//` cannot be parsed as an address, since its host is empty, and the upgrade headers make it
  // a request for a socket instead of a plain one.
  socket.write('GET // HTTP/1.1\r\nHost: localhost\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n');
  const answer = await new Promise((resolve) => socket.once('data', (text) => resolve(String(text))));
  expect(answer).toContain('404');
});

// The first two have a local origin, the next two a foreign or hidden one. The last sends no
// origin, so its host name alone must get it refused.
test.each([
  ['the client', { origin: 'http://app.localhost' }, true],
  ['the own pages', { origin: 'http://127.0.0.1:8787', host: 'localhost:8787' }, true],
  ['another web site', { origin: 'https://localhost.example' }, false],
  ['a frame that hides its site', { origin: 'null' }, false],
  ['a site whose name was made to lead here', { host: 'site.example:8787' }, false],
])('%s: answered or not, also over sockets', async (_who, headers, isAnswered) => {
  const status = await new Promise((resolve, reject) =>
    get(`${cloud.origin}/local/help`, { headers }, (response) => resolve(response.statusCode)).on(
      'error',
      reject,
    ),
  );
  expect(status).toBe(isAnswered ? 200 : 403);
  const socket = new WebSocket(`${cloud.origin.replace('http', 'ws')}/sample/socket`, { headers });
  // A refused handshake shows up as `error`, so this settles either way.
  const isOpen = await new Promise((resolve) => {
    socket.on('open', () => resolve(true));
    socket.on('error', () => resolve(false));
  });
  socket.terminate();
  expect(isOpen).toBe(isAnswered);
});

test('test hooks answer in test mode only', async () => {
  // The shared cloud was started without test mode, so the hook's address must look unknown.
  const reset = await fetch(`${cloud.origin}/local/test/reset`, { method: 'POST' });
  expect(reset.status).toBe(404);
});

test('outside tests prepare answers and read what was asked', async () => {
  const platform = await startTestPlatform();
  try {
    const path = 'open/qv.big_class.login';
    const fields = { phone: '13800000001', type: 2, password: 'demo1234' };
    // `times: 2` replaces two answers; the third login gets through and is answered with 0.
    await platform.hook('next', { path, code: 5, msg: '稍后再试', times: 2 });
    const codes = [];
    for (let count = 0; count < 3; count++) codes.push((await platform.guest.ask(path, fields)).code);
    expect(codes).toEqual([5, 5, 0]);

    // For storage addresses the code becomes the HTTP status and the data the whole body, with no
    // envelope around it.
    await platform.hook('next', { path: 'local/storage/*', code: 403, data: { Code: 'AccessDenied' } });
    const upload = await fetch(`${platform.cloud.origin}/local/storage/a/b.txt`, {
      method: 'PUT',
      body: 'x',
    });
    expect([upload.status, await upload.json()]).toEqual([403, { Code: 'AccessDenied' }]);

    const journal = await platform.hook('journal');
    // Three logins and one upload; the calls of the hooks themselves are not in the journal.
    expect(journal).toHaveLength(4);
    expect(journal[0]).toMatchObject({
      path,
      fields: { phone: '13800000001', password: '***' },
      answer: { code: 5 },
    });
  } finally {
    await platform.close();
  }
});

test('what was answered is stored already, and there after a restart, under the new address', async () => {
  const platform = await startTestPlatform();
  try {
    const teacher = await platform.login('13800000001');
    const rename = { material_id: 'm_demo1', title: '新名字.pdf' };
    await teacher.get('user/qv.big_class.user.edit_courseware', rename);
    // Read straight after the answer, with no wait, so a change that is written later would fail
    // here.
    const stored = await readFile(join(platform.cloud.services.dataFolder, 'state.json'), 'utf8');
    expect(stored).toContain(rename.title);
    // Somebody else has taken the old port meanwhile.
    const { port } = platform.cloud;
    await platform.cloud.close();
    // Takes the old port, so the restart has to use another one, and the address of the file must
    // follow it.
    const other = createServer().listen(port, '127.0.0.1');
    await platform.restart();
    other.close();
    expect(platform.cloud.port).not.toBe(port);
    const { list } = await teacher.get('user/qv.big_class.user.courseware_list', { page: 1, page_size: 8 });
    const file = list.find(({ id }: { id: string }) => id === 'm_demo1');
    expect(file.file_name).toBe('新名字.pdf');
    expect((await fetch(file.file_url)).status).toBe(200);
  } finally {
    await platform.close();
  }
});

test('rooms that are open during a restart come back with the signatures that they have', async () => {
  const platform = await startTestPlatform();
  try {
    // Signed before the restart and verified after it, so what the signatures depend on must
    // outlast the running server. The check for another user shows that not everything is
    // accepted.
    const signature = platform.cloud.services.signatures.sign('app', 'user');
    await platform.restart();
    const { signatures } = platform.cloud.services;
    expect(signatures.verify('app', 'user', signature)).toBe(true);
    expect(signatures.verify('app', 'other', signature)).toBe(false);
  } finally {
    await platform.close();
  }
});

test('the server ends though a WebSocket is still opening', async () => {
  let asked = () => {};
  const hasAsked = new Promise<void>((resolve) => (asked = resolve));
  // `upgrade` reports the request but never completes the handshake, so the client is still
  // connecting when the platform is closed.
  const slow: AreaFactory = () => ({ hubs: [{ path: '/slow', upgrade: () => asked(), close: () => {} }] });
  const platform = await startTestPlatform({ extraModules: [slow] });
  const socket = new WebSocket(`${platform.cloud.origin.replace('http', 'ws')}/slow`);
  const isOver = new Promise((resolve) => socket.on('error', resolve));
  await hasAsked;
  await platform.close();
  await isOver;
});
