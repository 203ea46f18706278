/*
 * Tests the messaging client against one local cloud, started before the first test with its data
 * in a temporary folder. Members enter either in browser pages or directly in Node, and both kinds
 * can share a group. Functions given to evaluate or waitForFunction run in the page and see only
 * its globals and the arguments passed to them. Since the tests share the cloud, each has user ids
 * of its own.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { useNodeSockets } from '../../tests/support/hub-server';
import { enterGroups, type ImMember } from '../../tests/support/im-member';
import { bundleForPage, startTestPages, type TestPages } from '../../tests/support/pages';
import { startLocalCloud, type LocalCloud } from '../local-cloud/server';

declare const support: { enterGroups: typeof enterGroups };
/**
 * Lives in the page, not in this process: enterInPage sets it there, and only code that runs in
 * the page can read it.
 */
declare let member: ImMember;

const APP = '1400100001';
const ROOM = '7001';

let folder: string;
let cloud: LocalCloud;
let pages: TestPages;
let script: string;
const inNode: ImMember[] = [];

beforeAll(async () => {
  useNodeSockets();
  folder = await mkdtemp(join(tmpdir(), 'im-'));
  // Port 0 lets the system pick a free port, which is why the address is read from cloud.origin
  // later.
  [cloud, pages, script] = await Promise.all([
    startLocalCloud({ port: 0, dataFolder: folder, testMode: true }),
    startTestPages(),
    bundleForPage('tests/support/im-member.ts', 'support'),
  ]);
});
afterEach(async () => {
  // The splice empties the list as it hands it over, so the next test does not log the same
  // clients out again.
  await Promise.all(inNode.splice(0).map(({ client }) => client.logout()));
});
afterAll(async () => {
  // The folder goes last, since it holds the data of the cloud that is closed just before.
  await pages.close();
  await cloud.close();
  await rm(folder, { recursive: true });
});

function account(userId: string, appId = APP) {
  return { server: cloud.origin, appId, userId, userSig: cloud.services.signatures.sign(appId, userId) };
}

async function enterInNode(userId: string, ...groups: string[]) {
  const entered = await enterGroups(account(userId), ...groups);
  inNode.push(entered);
  return entered;
}

/** A member in a page of its own; the page's `member` is it. */
async function enterInPage(userId: string, ...groups: string[]): Promise<Page> {
  const page = await pages.open({ script });
  await page.evaluate(
    async ([account, groups]) => {
      member = await support.enterGroups(account, ...groups);
    },
    [account(userId), groups] as const,
  );
  return page;
}

async function testHook(action: object): Promise<void> {
  const response = await fetch(`${cloud.origin}/local/test/im`, {
    method: 'POST',
    body: JSON.stringify(action),
  });
  expect(await response.json()).toEqual({});
}

const numbers = (count: number) => Array.from({ length: count }, (_, index) => String(index + 1));

test('200 messages arrive once and in order although both connections break', async () => {
  const [teacher, student] = await Promise.all([enterInPage('lt_1', ROOM), enterInPage('lu_1', ROOM)]);
  // Not awaited here: the messages must still be on their way while the connections are dropped
  // below.
  const sending = teacher.evaluate(async (room) => {
    for (let number = 1; number <= 200; number++) {
      // Created once per number and passed again on each retry, so that a repeat is the same
      // message and not a second one with the same text.
      const message = member.client.createTextMessage({
        to: room,
        conversationType: 'CONV_GROUP',
        payload: { text: String(number) },
      });
      // As the rooms do: what the channel could not take is sent again.
      while (!(await member.client.resendMessage(message).catch(() => undefined))) {
        await new Promise((done) => setTimeout(done, 20));
      }
      // Spreads the 200 messages over roughly 400 ms or more, so that the drops after 30 and 90
      // arrivals fall amid the sending.
      await new Promise((done) => setTimeout(done, 2));
    }
  }, ROOM);
  const arrived = (count: number) =>
    student.waitForFunction((wanted) => member.texts().length >= wanted, count, { polling: 5 });
  await arrived(30);
  await testHook({ do: 'drop', userId: 'lu_1', seconds: 0.3 });
  await arrived(90);
  await testHook({ do: 'drop', userId: 'lt_1', seconds: 0.3 });
  await sending;
  await arrived(200);
  // Exact equality catches a doubled or swapped message, which the wait for 200 texts would let
  // pass.
  expect(await student.evaluate(() => member.texts())).toEqual(numbers(200));
  // One drop of the student's connection gives one round of events, and the client comes back
  // without a second login.
  expect(await student.evaluate(() => member.events)).toEqual([
    'logged in',
    'SDK_READY',
    'disconnected',
    'connecting',
    'connected',
  ]);
  expect(await teacher.evaluate(() => member.texts())).toEqual([]);
});

test('the server refuses forged signatures, foreign groups and messages that only it may send', async () => {
  const login = (userId: string, userSig: string) =>
    enterGroups({ server: cloud.origin, appId: APP, userId, userSig });
  const { sign } = cloud.services.signatures;
  // In turn: no real signature, one for another user, one for another app, one made with a third
  // argument of -1, and one made for the very name that is refused.
  for (const [userId, signature] of [
    ['lt_9', 'guess'],
    ['lt_9', sign(APP, 'lu_9')],
    ['lt_9', sign('1', 'lt_9')],
    ['lt_9', sign(APP, 'lt_9', -1)],
    ['administrator', sign(APP, 'administrator')],
  ] as const) {
    await expect(login(userId, signature)).rejects.toMatchObject({ code: 70001 });
  }

  const [{ client }, victim] = await Promise.all([enterInNode('lu_3', '1'), enterInNode('lu_4', '2')]);
  const custom = (to: string) =>
    client.createCustomMessage({
      to,
      conversationType: 'CONV_GROUP',
      payload: { data: '', description: '12', extension: 'custom-system-message' },
    });
  await expect(client.sendMessage(custom('2'))).rejects.toMatchObject({ code: 10007 });
  // Addressed to the sender's own group, so membership cannot be the cause of the refusal.
  const notice = { ...custom('1'), type: 'TIMGroupSystemNoticeElem', payload: { userDefinedField: '3' } };
  await expect(client.sendMessage(notice as never)).rejects.toMatchObject({ code: 20001 });
  // The text has 12 * 1024 + 1 = 12,289 one-byte characters, one more than 12 KiB.
  const tooLong = client.createTextMessage({
    to: '1',
    conversationType: 'CONV_GROUP',
    payload: { text: 'x'.repeat(12 * 1024 + 1) },
  });
  await expect(client.sendMessage(tooLong)).rejects.toMatchObject({ code: 80001 });
  expect(victim.received).toEqual([]);
});

test('the back end reaches everybody in a group, and a file message brings a readable file', async () => {
  const page = await enterInPage('lt_7', '77');
  const student = await enterInNode('lu_7', '77');
  const field = JSON.stringify({ stateType: 'class_over' });
  cloud.services.messenger.notice(APP, '77', field);
  await testHook({
    do: 'custom',
    groupId: '77',
    extension: 'sync-operation',
    description: 'startLive',
    data: {},
  });
  await page.evaluate(async () => {
    // Encoded twice: the content is a JSON string that itself holds JSON, so parsing it once below
    // gives the text and not an object.
    const file = new File([JSON.stringify('{"a":1}')], 'TXWhiteBoardExt', { type: 'text/plain' });
    const { client } = member;
    await client.sendMessage(
      client.createFileMessage({ to: '77', conversationType: 'CONV_GROUP', payload: { file } }),
    );
  });
  await vi.waitUntil(() => student.received.length >= 3);
  const [notice, custom, file] = student.received;
  expect(notice).toMatchObject({ type: 'TIMGroupSystemNoticeElem', payload: { userDefinedField: field } });
  expect(custom).toMatchObject({ payload: { description: 'startLive', data: '{}' } });
  expect(await page.evaluate(() => member.received.length)).toBe(3);
  // Also narrows the type, so that the file fields of the payload can be read below.
  if (file?.type !== 'TIMFileElem') throw new Error('No file message');
  expect(file.payload.fileName).toBe('TXWhiteBoardExt');
  expect(await (await fetch(file.payload.fileUrl)).json()).toBe('{"a":1}');
});

test('a login from elsewhere ends the older client; a closed page leaves at once', async () => {
  const gone: string[] = [];
  cloud.services.messenger.onGone((_app, group, user) => group === ROOM && gone.push(user));
  const older = await enterInPage('lt_2', ROOM);
  const newer = await enterInPage('lt_2', ROOM);
  await older.waitForFunction(() => member.events.includes('KICKED_OUT'));
  await expect(older.evaluate((room) => member.say(room, 'still here?'), ROOM)).rejects.toThrow();
  expect(await newer.evaluate(() => member.events)).toEqual(['logged in', 'SDK_READY']);
  // The newer client keeps the user online; the end of the older one must not take the user out of
  // the group.
  expect(cloud.services.messenger.onlineUsers(APP, ROOM)).toContain('lt_2');
  // The test calls no logout first: closing the page alone has to bring about the leave.
  await newer.context().close();
  // Well before the server would give up a silent line.
  await vi.waitUntil(() => gone.length > 0, { timeout: 10_000 });
  expect(gone).toEqual(['lt_2']);
});
