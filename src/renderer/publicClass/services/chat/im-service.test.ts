// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import type { PageStage } from '@foundation/testing/page-stage';
import type { ImClient, ImMessage } from '@platform/im/contract';
import { useForbidListModule, useMulTeachersModule, useRoomModule } from '../../store';
import { openLive, OWN_ID, teacher } from '../../testing/open-live';
import { discussionCommands } from '../api';
import type { RoomOptions } from '../room-options';
import { LiveImService } from './im-service';

// Vitest lifts this mock above the imports, so the service under test gets this Connector. Its
// send answers with code 500, which leaves the group client as the one channel that can take a
// message, and `last` lets a test push messages in through chat.
vi.mock('@foundation/gateway', () => {
  class Connector {
    static last: Connector;
    provesSenders = false;
    chat = (_push: { msg: object }) => {};
    quorvoPomelo = { disconnect() {} };
    constructor(readonly initData: object) {
      Connector.last = this;
    }
    onChat(callback: (push: { msg: object }) => void) {
      this.chat = callback;
    }
    send = async () => ({ code: 500 });
    closeIM() {}
  }
  return { SocketImConnector: Connector, StaticSocketImConnector: class extends Object {} };
});

/**
 * The two ids matter to the helpers below: order addresses group '1' unless told otherwise, tell
 * addresses '2'.
 */
const ROOM = {
  userId: OWN_ID,
  userType: 1,
  roomId: '1',
  groupId: '2',
  isShow: 1,
  sdkInfo: { sdkAppId: 1, userSig: 's' },
} as RoomOptions;

type Handler = (event: { data: unknown }) => void;
let stage: PageStage;
let handlers: Map<string, Handler>;
/**
 * Switches that a test flips while it runs: refuses makes sending fail, isReplaced makes the
 * creation of a message throw.
 */
let client: { sent: ImMessage[]; refuses: boolean; isReplaced: boolean };
let service: LiveImService;
const loadTeachers = vi.fn(async () => {});

beforeEach(async () => {
  stage = openLive({ room: { round_table_main_user_id: 'u_host' }, users: [teacher('u_teacher')] });
  handlers = new Map();
  client = { sent: [], refuses: false, isReplaced: false };
  // Serves as sendMessage and as resendMessage, so while refuses is set the second try in
  // LiveGroups.send fails as well.
  const send = async (message: ImMessage) => {
    if (client.refuses) throw Object.assign(new Error('Refused'), { code: 1 });
    client.sent.push(message);
  };
  // Throws synchronously rather than rejecting, which the test of a replaced client depends on.
  const create = (type: string) => (message: object) => {
    if (client.isReplaced) throw new Error('Replaced');
    return { ...message, type };
  };
  const fake = {
    // One handler is kept for a name: a second registration would take the place of the first.
    on: (name: string, handler: Handler) => handlers.set(name, handler),
    off() {},
    login: async () => {},
    joinGroup: async () => ({ data: { status: 'JOIN_STATUS_SUCCESS' } }),
    createTextMessage: create('TIMTextElem'),
    createCustomMessage: create('TIMCustomElem'),
    sendMessage: send,
    resendMessage: send,
  } as unknown as ImClient;
  // Forgets the calls but keeps the implementation, so counts start anew for each test.
  loadTeachers.mockClear();
  service = new LiveImService({ createImClient: async () => fake }, loadTeachers, async () => 'new');
  // The client exists after this, but SDK_READY hasn't been fired, so the groups aren't joined.
  // Tests that need that call enter; incoming messages are handled without it.
  await service.initTim(ROOM);
});

/**
 * Joining goes on asynchronously after SDK_READY, hence the wait for the status.
 */
const enter = async () => {
  handlers.get('SDK_READY')!({ data: undefined });
  await vi.waitFor(() => expect(service.status).toBe('joined'));
};
const receive = (message: object) => handlers.get('MESSAGE_RECEIVED')!({ data: [message] });
/**
 * `from` is the sender that the channel names, while `data` is what the sender claims about
 * himself. Tests let the two differ on purpose.
 */
const order = (from: string, kind: string, data: object, to = '1') =>
  receive({
    type: 'TIMCustomElem',
    from,
    to,
    payload: { extension: 'sync-operation', description: kind, data: JSON.stringify(data) },
  });
/**
 * Chat records and system actions travel as JSON in a text message, unlike orders, which are
 * custom messages.
 */
const tell = (from: string, record: object) =>
  receive({ type: 'TIMTextElem', from, to: '2', payload: { text: JSON.stringify(record) } });

test('orders wait until both groups are joined, and go out in their order', async () => {
  const first = service.sendStatusSyncMsg('requestJoinLive', { countdown: 30 });
  const second = service.sendStatusSyncMsg('applyCanceled', {}, 'u_host');
  // Both calls have been made, yet nothing may reach the client before the groups are joined.
  expect(client.sent).toEqual([]);
  await enter();
  await Promise.all([first, second]);
  const told = client.sent.map(({ payload }) => payload as { description: string; data: string });
  expect(told.map(({ description }) => description)).toEqual(['requestJoinLive', 'applyCanceled']);
  // The second order was given empty data, so both ids were added by the service: the own one as
  // the sender, the third argument as the target.
  expect(JSON.parse(told[1]!.data)).toMatchObject({ teacherId: OWN_ID, targetTeacherId: 'u_host' });
});

test('an order that waits too long fails, and never comes in the middle of something else', async () => {
  vi.useFakeTimers();
  const order = service.sendStatusSyncMsg('switchOthersMic', { micOn: true }, 'u_guest');
  // The expectation is attached before time moves on: otherwise the rejection would come while
  // nobody handles it.
  const outcome = expect(order).rejects.toThrow('switchOthersMic');
  await vi.advanceTimersByTimeAsync(10_000);
  vi.useRealTimers();
  await outcome;
  // Joining now would release orders that still wait; the one that has expired must not be among
  // them.
  await enter();
  expect(client.sent).toEqual([]);
});

test('an order of a client that a newer one has replaced is rejected, and throws nowhere else', async () => {
  await enter();
  client.isReplaced = true;
  // Stands outside the expectation, so a synchronous throw would fail the test here instead of
  // passing as a rejection.
  const sending = service.sendStatusSyncMsg('updateOnlineList');
  await expect(sending).rejects.toThrow('Replaced');
});

// The rank of the sender decides together with the kind of order: u_teacher may end the live but
// can't invite somebody to quit, which the host can.
test.each<[who: string, kind: string, from: string, isObeyed: boolean]>([
  ['the host', 'inviteQuitLive', 'u_host', true],
  ['another teacher', 'inviteQuitLive', 'u_teacher', false],
  ['another teacher', 'endLive', 'u_teacher', true],
  ['a viewer', 'endLive', 'u_viewer', false],
  ['a viewer', 'switchOthersMic', 'u_viewer', false],
  ['the platform', 'remove_user', 'administrator', true],
  ['another teacher', 'remove_user', 'u_teacher', false],
  ['a viewer about himself', 'reject_connect', 'u_viewer', false],
])('an order of %s: %s', (_who, kind, from, isObeyed) => {
  const heard = vi.fn();
  service.on(kind as 'endLive', heard);
  // All rows claim the host's teacherId, so an order that was judged by its data would be obeyed
  // for a viewer too.
  order(from, kind, { teacherId: 'u_host', teacherName: 'Host', from_user_id: from }, '2');
  expect(heard).toHaveBeenCalledTimes(isObeyed ? 1 : 0);
  // The claimed id must have been replaced: endLive from u_teacher says u_host in its data and is
  // heard with teacherId u_teacher. The platform's order is checked by from_user_id instead.
  const sender = from === 'administrator' ? 'from_user_id' : 'teacherId';
  if (isObeyed) expect(heard.mock.calls[0]![0]).toMatchObject({ [sender]: from });
});

test.each([
  ['a round table without a host is host', 1, true],
  ['an ordinary live has no say over a colleague', 0, false],
])('a teacher of %s', (_where, is_round_table_on, isObeyed) => {
  // The host's id is empty in both rows, so the same order from the same teacher depends on
  // is_round_table_on alone.
  useRoomModule().setRoomInfo({ is_round_table_on, round_table_main_user_id: '' });
  const heard = vi.fn();
  service.on('switchOthersMic', heard);
  order('u_teacher', 'switchOthersMic', { micOn: false });
  expect(heard).toHaveBeenCalledTimes(isObeyed ? 1 : 0);
});

test('a list that the server tells stays a list', () => {
  const heard = vi.fn();
  service.on('apply_connect', heard);
  // Adding sender fields by spreading would turn this array into an object with the key 0; the
  // exact comparison below would notice.
  order('administrator', 'apply_connect', [{ from_user_id: 'u_viewer' }]);
  expect(heard).toHaveBeenCalledExactlyOnceWith([{ from_user_id: 'u_viewer' }]);
});

test('somebody who has just entered is looked up before the order is dropped', async () => {
  const heard = vi.fn();
  service.on('pauseStreaming', heard);
  // The sender is unknown until this look adds him to the store, so the order can be heard only
  // after an asynchronous step.
  loadTeachers.mockImplementationOnce(async () => useMulTeachersModule().setOnlineUsers([teacher('u_new')]));
  order('u_new', 'pauseStreaming', {});
  await vi.waitFor(() => expect(heard).toHaveBeenCalledOnce());
});

test('a viewer takes back his own message and nobody else is muted, ended or silenced by him', async () => {
  const events = ['cancel_mine_msg', 'forbid_user_info', 'change_forbid_talk', 'stop_alive'] as const;
  const heard: string[] = [];
  for (const event of events) service.on(event, () => void heard.push(event));
  const attack = (system_action: string, fields = {}) =>
    tell('u_viewer', { system_type: 0, system_action, ...fields });
  // The record's user_id names the teacher whose message would vanish; a matching from_user_id
  // doesn't help the viewer.
  attack('deleteMineMsg', { user_id: 'u_teacher', from_user_id: 'u_viewer', comment_id: '1' });
  attack('forbidUserInfo', { user_id: 'u_teacher' });
  attack('forbidTalk');
  attack('stopAlive');
  // Gives handlers that were put off to a microtask their chance to run before the list is found
  // empty.
  await Promise.resolve();
  expect(heard).toEqual([]);
  // With his own user_id the same action passes, which shows that the silence above wasn't due to
  // a dead route.
  attack('deleteMineMsg', { user_id: 'u_viewer', comment_id: '2' });
  expect(heard).toEqual(['cancel_mine_msg']);
});

test('a message that comes on two channels shows once, under the name of who sent it', async () => {
  // Yields the mock from above, whose `last` is the connector that was built most recently.
  const { SocketImConnector } = (await import('@foundation/gateway')) as any;
  const rows: { user_id: string; user_type: number }[] = [];
  service.on('get_content_msg', (records) => void rows.push(...records));
  const record = { content_type: 0, msg_content: 'Hello', msg_tag: 't1', user_id: 'u_teacher', user_type: 1 };
  // This push claims to be from u_teacher and must leave no row: the match below also compares the
  // length of the list.
  SocketImConnector.last.chat({ msg: { ...record, msg_tag: 'forged' } });
  tell('u_viewer', record);
  await vi.waitFor(() => expect(rows).toMatchObject([{ user_id: 'u_viewer', user_type: 0 }]));
  // The same msg_tag t1 now comes on the other channel under the right sender, and is dropped as a
  // duplicate.
  SocketImConnector.last.chat({ msg: { ...record, user_id: 'u_viewer', user_type: 0 } });
  expect(rows).toHaveLength(1);
});

test('what a teacher says who has just entered is not taken for a viewer’s, also after a refused look', async () => {
  vi.useFakeTimers();
  const rows: object[] = [];
  service.on('get_content_msg', (records) => void rows.push(...records));
  // The first look fails and the second finds the teacher, so the message has to wait for a retry
  // instead of being shown as a viewer's.
  loadTeachers
    .mockRejectedValueOnce(new Error('Not now'))
    .mockImplementationOnce(async () => useMulTeachersModule().setOnlineUsers([teacher('u_new')]));
  tell('u_new', { content_type: 30, msg_tag: 't2', user_id: 'u_new', user_type: 1 });
  await vi.advanceTimersByTimeAsync(5000);
  expect(rows).toMatchObject([{ user_id: 'u_new', user_type: 1 }]);
  vi.useRealTimers();
});

test('a look at the teachers that is older than a message doesn’t judge it', async () => {
  vi.useFakeTimers();
  const rows: object[] = [];
  service.on('get_content_msg', (records) => void rows.push(...records));
  // The first look finds nobody and settles l1 as a viewer's. l2 comes a second later and needs a
  // look of its own, which finds u_late.
  loadTeachers
    .mockImplementationOnce(async () => {})
    .mockImplementationOnce(async () => useMulTeachersModule().setOnlineUsers([teacher('u_late')]));
  for (const msg_tag of ['l1', 'l2']) {
    tell('u_late', { content_type: 30, msg_tag, user_id: 'u_late', user_type: 1 });
    await vi.advanceTimersByTimeAsync(1000);
  }
  await vi.advanceTimersByTimeAsync(4000);
  expect(rows).toMatchObject([{ user_type: 0 }, { user_type: 1 }]);
  vi.useRealTimers();
});

test('the last words of a teacher stay a teacher’s when they arrive after he has left', async () => {
  const rows: object[] = [];
  service.on('get_content_msg', (records) => void rows.push(...records));
  // He was in the list when the service started. loadTeachers adds nobody here, so his rank must
  // come from what the service remembers.
  useMulTeachersModule().setOnlineUsers([]);
  tell('u_teacher', { content_type: 30, msg_tag: 't3', user_id: 'u_teacher', user_type: 1 });
  await vi.waitFor(() => expect(rows).toMatchObject([{ user_id: 'u_teacher', user_type: 1 }]));
});

test('a viewer who claims to teach in every message doesn’t have the teachers loaded for each', async () => {
  vi.useFakeTimers();
  // Drops calls made during the setup, so that the count below belongs to these three messages.
  loadTeachers.mockClear();
  const rows: object[] = [];
  service.on('get_content_msg', (records) => void rows.push(...records));
  for (const msg_tag of ['c1', 'c2', 'c3']) {
    tell('u_viewer', { content_type: 0, msg_tag, user_id: 'u_viewer', user_type: 1 });
  }
  await vi.advanceTimersByTimeAsync(4000);
  // Three claims cost two looks, and all three messages are still shown.
  expect([rows.length, loadTeachers.mock.calls.length]).toEqual([3, 2]);
  vi.useRealTimers();
});

test('a flood is read at a pace, and at once when too many wait', () => {
  vi.useFakeTimers();
  const shown: number[] = [];
  service.on('get_content_msg', (records) => void shown.push(records.length));
  const flood = (count: number) => {
    for (let index = 0; index < count; index += 1) {
      // The random tags keep the records distinct, or they would be dropped as duplicates.
      tell('u_viewer', { content_type: 0, msg_tag: `${Math.random()}` });
    }
  };
  flood(12);
  vi.advanceTimersByTime(2000);
  // One record passes at once, then the ticks at 500, 1000 and 1500 ms take 5, 5 and 1. The tick
  // at 2000 ms finds nothing and stops the timer, so the next burst begins with a single record
  // again.
  expect(shown).toEqual([1, 5, 5, 1]);
  flood(100);
  vi.advanceTimersByTime(500);
  // After the first record 99 wait, more than the limit of 50, so one tick takes them all.
  expect(shown.slice(4)).toEqual([1, 99]);
  flood(30);
  vi.advanceTimersByTime(500);
  // The timer still runs, so none passes at once. The gate is still in flood, where more than 5
  // waiting is enough to take all 30.
  expect(shown.slice(6)).toEqual([30]);
  vi.useRealTimers();
});

test('what somebody said before he was muted is shown, and nothing later', () => {
  const shown: string[] = [];
  service.on('get_content_msg', (records) => void shown.push(...records.map(({ msg_tag }) => msg_tag!)));
  const say = (msg_tag: string) => tell('u_viewer', { content_type: 0, msg_tag });
  // The listener does the muting, so what waits must have been let through before m4 is judged.
  service.on('forbid_user_info', ({ user_id }) => useForbidListModule().setForbid(user_id));
  for (const tag of ['m1', 'm2', 'm3']) say(tag);
  tell('u_teacher', { system_type: 0, system_action: 'forbidUserInfo', user_id: 'u_viewer' });
  say('m4');
  // No tick has passed yet: m1 went through at once, and m2 and m3 are here because the muting
  // released them.
  expect(shown).toEqual(['m1', 'm2', 'm3']);
});

test('texts go out in their order, however long the check of each takes', async () => {
  const checked: (() => void)[] = [];
  const check = vi.spyOn(discussionCommands, 'sensitiveCheck');
  // Each check stays open until the test calls its resolver, which lets the answers come in any
  // order.
  check.mockImplementation(() => new Promise((resolve) => checked.push(() => resolve({ code: 0 } as never))));
  const texts = ['a', 'b'].map((content) => service.sendNormalIm({ content, content_type: 0 }, true));
  // The second check is already running here, so checks aren't held back by one another. It is
  // answered first, yet b must wait for a.
  checked[1]!();
  await Promise.resolve();
  checked[0]!();
  await Promise.all(texts);
  const said = client.sent.map(({ payload }) => JSON.parse((payload as { text: string }).text).msg_content);
  expect(said).toEqual(['a', 'b']);
  // The spy sits on a shared object and would otherwise last beyond this test.
  check.mockRestore();
});

test('a message has failed when every channel refused it, and is kept once when one took it', async () => {
  const message = { content: 'Hello', content_type: 0 };
  // The group client refuses both tries and the mocked connector answers 500, so no channel is
  // left.
  client.refuses = true;
  await expect(service.sendNormalIm(message)).rejects.toThrow();
  client.refuses = false;
  const shown = vi.fn();
  service.on('get_content_msg', shown);
  await service.sendNormalIm(message);
  expect(shown).toHaveBeenCalledOnce();
  // The request to save may follow after sendNormalIm has settled. A length of one also shows that
  // the refused try wasn't saved.
  await vi.waitFor(() => expect(stage.asked('/_alive/client/save_msg')).toHaveLength(1));
});
