/*
 * Runs the connectors in real browser pages against a local cloud that is started once for all
 * tests. The callbacks given to `evaluate` run in the page, where the bundles provide `gateway`
 * and `support`; they can't see variables of this process, so values go in as arguments and
 * results come back serialised. State of a page, such as `heard` and `steps`, lives in its
 * globals.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { BIG_CLASS_APP_ID, PUBLIC_CLASS_APP_ID } from '@platform/local-cloud/app-ids';
import { startLocalCloud, type LocalCloud } from '@platform/local-cloud/server';
import type { enterGroups, ImMember } from '../../../../tests/support/im-member';
import { bundleForPage, startTestPages, type TestPages } from '../../../../tests/support/pages';
import type { EntryStep, SocketImConnector, StaticSocketImConnector } from './connectors';

/**
 * These declarations only inform the type checker; the values exist in the page.
 */
declare const gateway: typeof import('./index');
declare let connector: SocketImConnector;
declare let silent: StaticSocketImConnector;
declare let heard: any[];
declare let steps: EntryStep[];
declare const support: { enterGroups: typeof enterGroups };
declare let member: ImMember;

/** Neither a class's nor a live's, so nobody needs a signature. */
const ROOM = '5001';

let folder: string;
let cloud: LocalCloud;
let pages: TestPages;
let script: string;
let imScript: string;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'gateway-'));
  // Port 0 lets the system pick a free one, which the tests then read from `cloud.port`.
  [cloud, pages, script, imScript] = await Promise.all([
    startLocalCloud({ port: 0, dataFolder: folder, testMode: true }),
    startTestPages(),
    bundleForPage('src/renderer/foundation/gateway/index.ts', 'gateway'),
    bundleForPage('tests/support/im-member.ts', 'support'),
  ]);
});
afterAll(async () => {
  await pages.close();
  await cloud.close();
  await rm(folder, { recursive: true });
});

/** A page with both connections of a live; `heard` is what it gets pushed. */
async function enterLive(userId: string): Promise<Page> {
  const page = await pages.open({ script });
  await page.evaluate(
    ([userId, room_id, port]) => {
      // The delay before a reconnection is random.
      Math.random = () => 0;
      const data = { user_id: userId, room_id, wx_nickname: userId, user_type: 1 };
      const address = { host: '127.0.0.1', port };
      heard = [];
      steps = [];
      // The replaced `Math.random` must be in place by now, because a connector draws its delay
      // when it is made: floor(0 × 10000) + 1 = 1 ms.
      connector = new gateway.SocketImConnector(data, address, (step) => steps.push(step));
      // Added in the same turn as the connector is made, so no push can arrive before it.
      connector.onChat(({ msg }) => heard.push(msg));
      silent = new gateway.StaticSocketImConnector(data, address);
    },
    [userId, ROOM, cloud.port] as const,
  );
  // Both ids are "" until their rooms are entered, so a page is returned only once it can send and
  // receive on either connection.
  await page.waitForFunction(() => connector.connectorId && silent.connectorId);
  return page;
}

/**
 * Resolves in both cases, with "sent" or with the code of the refusal, so that a test can compare
 * the outcome.
 */
const send = (page: Page, record: object) =>
  page.evaluate(
    (record) =>
      new Promise((resolve) =>
        connector.sendMsg(
          record,
          () => resolve('sent'),
          (error: any) => resolve(error.code),
        ),
      ),
    record,
  );

const testHook = (action: object) =>
  fetch(`${cloud.origin}/local/test/gateway`, { method: 'POST', body: JSON.stringify(action) });

test('a chat record reaches every client of the room once, the sender too, also after a reconnection', async () => {
  const [teacher, student] = await Promise.all([enterLive('u_1'), enterLive('u_2')]);
  const first = { user_id: 'u_1', msg_tag: 'a', msg_content: '你好 😀' };
  expect(await send(teacher, first)).toBe('sent');

  // Emptied first, or the wait below would end at once on the id of the old connection.
  await student.evaluate(() => (connector.connectorId = ''));
  await testHook({ do: 'drop', userId: 'u_2', seconds: 0 });
  await student.waitForFunction(() => connector.connectorId);
  const second = { user_id: 'u_1', msg_tag: 'b' };
  expect(await send(teacher, second)).toBe('sent');
  // The gate is asked only once: after the drop, the connection to the entry server comes back by
  // itself and the room is entered again.
  expect(await student.evaluate(() => steps)).toEqual([
    'gateConnected',
    'serverConnected',
    'entered',
    'serverConnected',
    'entered',
  ]);
  for (const page of [teacher, student]) {
    // Waits for at least two, so a copy too many that has already arrived fails the comparison
    // instead of the wait.
    await page.waitForFunction(() => heard.length >= 2);
    expect(await page.evaluate(() => heard)).toEqual([first, second]);
  }
});

test('what the gateway refuses counts as a failure', async () => {
  const page = await enterLive('u_3');
  // The record names u_1 but goes over the connection of u_3.
  expect(await send(page, { user_id: 'u_1', msg_content: 'I am the teacher' })).toBe(403);
  await testHook({ do: 'refuse', userId: 'u_3' });
  // The hook spoils one record only: this one gets 500 and the next is accepted.
  expect(await send(page, { user_id: 'u_3' })).toBe(500);
  expect(await send(page, { user_id: 'u_3' })).toBe('sent');
});

test('the rooms of classes and lives are for people who prove who they are', async () => {
  const { signatures, world } = cloud.services;
  const page = await pages.open({ script });
  const enter = (room_id: string, user_id: string, sign?: string) =>
    page.evaluate(
      ([data, port]) =>
        new Promise((resolve) => {
          // The steps on the way are passed over; the promise settles with the first "entered" or
          // "refused".
          const follow = (step: EntryStep) => ['entered', 'refused'].includes(step) && resolve(step);
          new gateway.SocketImConnector(data, { host: '127.0.0.1', port }, follow);
        }),
      [{ user_id, room_id, sign }, cloud.port] as const,
    );
  const rooms = [
    [BIG_CLASS_APP_ID, world.data.lessons['1001']!.room_id, 'lt_1001_t1', 'lu_1001_s1'],
    [PUBLIC_CLASS_APP_ID, world.data.lives.live_1!.group_id, 'u_t1', 'u_s1'],
  ] as const;
  // Each room is tried with the teacher's own signature, with one made for the student, and with
  // none. No `renewSign` is given, so a refusal is final.
  for (const [app, room, teacher, student] of rooms) {
    expect(await enter(room, teacher, signatures.sign(app, teacher))).toBe('entered');
    expect(await enter(room, teacher, signatures.sign(app, student))).toBe('refused');
    expect(await enter(room, teacher)).toBe('refused');
  }
});

test('both channels carry one message once, under one identity', async () => {
  const [teacher, student] = await Promise.all([enterLive('u_4'), enterLive('u_5')]);
  for (const [page, userId] of [
    [teacher, 'u_4'],
    [student, 'u_5'],
  ] as const) {
    // The second bundle adds `support` beside the connectors that are already running in the page.
    await page.addScriptTag({ content: imScript });
    const userSig = cloud.services.signatures.sign('1', userId);
    await page.evaluate(
      async ([account, room]) => {
        member = await support.enterGroups(account, room);
      },
      [{ server: cloud.origin, appId: '1', userId, userSig }, ROOM] as const,
    );
  }
  const id = await teacher.evaluate(async (room) => {
    const message = member.client.createTextMessage({
      to: room,
      conversationType: 'CONV_GROUP',
      payload: { text: 'hello' },
    });
    // The record carries the IM message's own id and sender, by which the two copies can be
    // matched.
    const record = { id: message.ID, userId: message.from, content: 'hello' };
    const overGateway = new Promise<void>((done, fail) => connector.sendMsg(record, done, fail));
    await Promise.all([overGateway, member.client.sendMessage(message)]);
    return message.ID;
  }, ROOM);
  await student.waitForFunction(() => member.texts().length && heard.length);
  // One id from each channel: two equal ids mean that neither delivered it twice.
  const copies = () => [...member.received.map(({ ID }) => ID), ...heard.map((record) => record.id)];
  expect(await student.evaluate(copies)).toEqual([id, id]);
  // The gateway returns the sender's own record too, once.
  expect(await teacher.evaluate(() => heard.length)).toBe(1);
});
