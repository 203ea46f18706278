/*
 * Runs the Tencent client against a messaging server started in this process, and checks error
 * codes, login limits, forced logouts, expired signatures and file messages. The server is shared
 * by the tests; members that come in through `enter` are collected in one list and logged out
 * after each test. Since `createTencentImClient` keeps one client per app id for as long as the
 * module lives, the tests use different app ids and don't inherit each other's state.
 */
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { WebSocketServer } from 'ws';
import { useNodeSockets } from '../../../tests/support/hub-server';
import { enterGroups, type ImMember } from '../../../tests/support/im-member';
import { bundleForPage, startTestPages } from '../../../tests/support/pages';
import { startTencentIm, type TencentImServer } from '../../../tests/support/tencent-im-server';
import { createTencentImClient } from '.';
import { failureOf } from './failures';

/**
 * Exists in the page, where the bundle made under this name provides it; here it gives the
 * callback of `page.evaluate` its types.
 */
declare const support: { enterGroups: typeof enterGroups };

let server: TencentImServer;
const members: ImMember[] = [];

beforeAll(async () => {
  useNodeSockets();
  server = await startTencentIm();
});
afterEach(async () => {
  // `splice(0)` empties the list while reading it, so that no member is logged out again after a
  // later test.
  await Promise.all(members.splice(0).map(({ client }) => client.logout()));
});
afterAll(() => server.close());

/**
 * The signature follows from the user id, which lets a test name it to the server, as in
 * `signature of lt_4`.
 */
const account = (userId: string, appId: string) => ({
  ...{ cloud: 'tencent' as const, server: server.origin, appId, userId },
  userSig: `signature of ${userId}`,
});

async function enter(userId: string, appId: string, ...groups: string[]): Promise<ImMember> {
  const entered = await enterGroups(account(userId, appId), ...groups);
  members.push(entered);
  return entered;
}

// 2800 and 2805 are both on the list of network failures and come out as the one code 2801; 10007
// is not on it and passes unchanged.
test.each([
  [2800, 2801],
  [2805, 2801],
  [10007, 10007],
])('the code %i reaches rooms as %i', (code, told) => {
  expect(failureOf({ code, message: '' }).code).toBe(told);
});

test('a login that nobody answers ends after 15 s, and the next one asks again', async () => {
  const silent = new WebSocketServer({ port: 0, host: '127.0.0.1' });
  // Accepts the connection and the login request but sends no answer; the event `login` tells the
  // test that the request has arrived.
  silent.on('connection', (socket) =>
    socket.on('message', (data) => String(data).includes('wslogin') && silent.emit('login')),
  );
  await once(silent, 'listening');
  const { port } = silent.address() as AddressInfo;
  const client = createTencentImClient({ SDKAppID: 21, server: `http://127.0.0.1:${port}` });
  // Faking just these two functions lets the limit in `within` pass in one call, while sockets and
  // intervals go on in real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // The second round gets a request to the server because the first failure closed its session, so
  // that `enter` makes a new one.
  for (let time = 0; time < 2; time += 1) {
    // Listens before the login starts, as `once` misses an event that was emitted earlier.
    const asked = once(silent, 'login');
    // The handler is attached at once, so that the rejection is not unhandled while the test still
    // waits for `asked`.
    const outcome = client.login({ userID: 'lu_1', userSig: 's' }).catch((error) => error);
    await asked;
    vi.advanceTimersByTime(15_000);
    expect(await outcome).toMatchObject({ code: 2801 });
  }
  vi.useRealTimers();
  silent.close();
});

test('without a server a login fails at once; what comes too early fails without an error event', async () => {
  const client = createTencentImClient({ SDKAppID: 22, server: 'http://127.0.0.1:1' });
  const events = vi.fn();
  for (const name of ['ERROR', 'NET_STATE_CHANGE'] as const) client.on(name, events);
  // Not awaited, so that the next two calls come while the login is still under way and meet
  // `notReady`.
  const login = client.login({ userID: 'lu_1', userSig: 's' });
  await expect(client.getMyProfile()).rejects.toMatchObject({ code: 2024 });
  await expect(client.joinGroup({ groupID: '1', type: 'GRP_AVCHATROOM' })).rejects.toMatchObject({
    code: 2024,
  });
  await expect(login).rejects.toMatchObject({ code: 2801 });
  // `ask` refuses before it reaches the SDK, and a first connection that fails ends the session
  // without a word to its listener.
  expect(events).not.toHaveBeenCalled();
});

test('one client for each app id: the SDK has only one connection for it', () => {
  const client = createTencentImClient({ SDKAppID: '23' });
  // `Number` turns '23' and 23 into the same key.
  expect(createTencentImClient({ SDKAppID: 23 })).toBe(client);
  expect(createTencentImClient({ SDKAppID: 24 })).not.toBe(client);
});

test('a login from elsewhere ends the older client', async () => {
  // The elements are evaluated in order, so the older login is complete before the newer one
  // begins. Two app ids give two clients for the same user.
  const [older, newer] = [await enter('lt_2', '31', '3'), await enter('lt_2', '32', '3')];
  await vi.waitUntil(() => older.events.includes('KICKED_OUT'));
  // Being kicked out clears `canCreate`, so creating the message throws before anything is sent.
  expect(() => older.say('3', 'still here?')).toThrow('SDK_READY');
  await newer.say('3', 'here');
  expect(older.events.at(-1)).toBe('KICKED_OUT');
  expect(newer.events).toEqual(['logged in', 'SDK_READY']);
});

test('an expired signature is a lasting error until the login with a fresh one', async () => {
  const { client, events } = await enter('lt_4', '41', '4');
  server.expire('signature of lt_4');
  // The outcome of the joining doesn't matter here, just the events that follow the expired
  // signature.
  await client.joinGroup({ groupID: '5', type: 'GRP_AVCHATROOM' }).catch(() => {});
  await vi.waitUntil(() => events.includes('SDK_NOT_READY'));
  // The rooms' second channel still needs it.
  client.createTextMessage({ to: '4', conversationType: 'CONV_GROUP', payload: { text: '' } });
  await client.login({ userID: 'lt_4', userSig: 'fresh' });
  await vi.waitUntil(() => events.at(-1) === 'SDK_READY');
  // The slice skips 'logged in' and 'SDK_READY' from entering.
  expect(events.slice(2)).toEqual(['ERROR', 'SDK_NOT_READY', 'SDK_READY']);
});

test('in a page, a file message brings a readable file, and no other server is asked', async () => {
  const pages = await startTestPages();
  const page = await pages.open({ script: await bundleForPage('tests/support/im-member.ts', 'support') });
  const asked = new Set<string>();
  page.on('request', (request) => asked.add(new URL(request.url()).origin));
  const student = await enter('lu_7', '51', '7');
  // The callback runs in the page and can't reach variables of this test, so the account is handed
  // over as an argument.
  await page.evaluate(
    async (teacher) => {
      const { client } = await support.enterGroups(teacher, '7');
      // The content is a JSON string that itself holds JSON, so `json()` below yields the text
      // '{"a":1}' and not an object.
      const file = new File([JSON.stringify('{"a":1}')], 'TXWhiteBoardExt', { type: 'text/plain' });
      await client.sendMessage(
        client.createFileMessage({ to: '7', conversationType: 'CONV_GROUP', payload: { file } }),
      );
    },
    account('lt_7', '52'),
  );
  server.notice('7', '{"stateType":"class_over"}');
  await vi.waitUntil(() => student.received.length >= 3);
  const [, file, notice] = student.received;
  // Throwing instead of expecting also narrows the type, which gives access to `payload.fileUrl`
  // below.
  if (file?.type !== 'TIMFileElem') throw new Error('No file message');
  expect(file.payload.fileName).toBe('TXWhiteBoardExt');
  expect(await (await fetch(file.payload.fileUrl)).json()).toBe('{"a":1}');
  expect(notice).toMatchObject({
    ...{ type: 'TIMGroupSystemNoticeElem', to: '7' },
    payload: { userDefinedField: '{"stateType":"class_over"}' },
  });
  expect(asked).toEqual(new Set([new URL(page.url()).origin, server.origin]));
  await pages.close();
});
