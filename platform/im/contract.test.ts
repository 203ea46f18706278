/*
 * Runs the same scenarios against each cloud in `IM_CLOUDS`, after checking the size rule for
 * board data. The tests of one round share a cloud, so they use different users and groups to stay
 * out of each other's way. Members that come in through `enter` are logged out after each test,
 * and the cloud closes at the end of the round. Expectations about arrival wait for received
 * messages or events first, because delivery is asynchronous.
 */
import { afterAll, afterEach, beforeAll, describe, expect, test, vi } from 'vitest';
import { useNodeSockets } from '../../tests/support/hub-server';
import { IM_CLOUDS, type ImCloud } from '../../tests/support/im-clouds';
import { clientOf, enterGroups, type ImMember } from '../../tests/support/im-member';
import { GroupTip, needsFileMessage, type ImMessage } from './contract';

// The limits are 7,000 characters and 12,288 - 1,024 = 11,264 bytes. The last case has only 4,000
// characters, but at three UTF-8 bytes each they make 12,000 bytes.
test.each([
  ['7,000 letters', 'x'.repeat(7000), false],
  ['one letter more', 'x'.repeat(7001), true],
  ['fewer characters with too many bytes', '板'.repeat(4000), true],
])('board data of %s', (_name, record, isFile) => {
  expect(needsFileMessage(record)).toBe(isFile);
});

/**
 * The third part is the only one comparable between sender and receiver. The split works because
 * the user ids used here contain no "-".
 */
const identityOf = ({ ID }: ImMessage) => ID.split('-')[2];

describe.each(Object.entries(IM_CLOUDS))('messages over the cloud "%s"', (_name, start) => {
  let cloud: ImCloud;
  const members: ImMember[] = [];
  beforeAll(async () => {
    useNodeSockets();
    cloud = await start();
  });
  afterEach(async () => {
    // `splice(0)` empties the shared list while handing over its members, so the next test starts
    // with none.
    await Promise.all(members.splice(0).map(({ client }) => client.logout()));
  });
  afterAll(() => cloud.close());

  async function enter(userId: string, ...groups: string[]): Promise<ImMember> {
    const member = await enterGroups(cloud.account(userId), ...groups);
    members.push(member);
    return member;
  }

  test('a message arrives once, in the name of its real sender, with the identity it was made with', async () => {
    const receiver = await enter('lu_5', '5', '6');
    const sender = await enter('lu_6', '5', '6');
    const { client } = sender;
    await client.updateMyProfile({ nick: 'Mia' });
    await client.updateMyProfile({ avatar: 'mia.png' });
    // 3,600 characters of three bytes plus 11 bytes of JSON make 10,811 bytes, close below the
    // limit for a payload.
    const data = JSON.stringify({ text: '板书'.repeat(1800) });
    const message = client.createCustomMessage({
      to: '5',
      conversationType: 'CONV_GROUP',
      priority: 'MSG_PRIORITY_HIGH',
      payload: { data, description: '', extension: 'TXWhiteBoardExt' },
    });
    expect(message.ID).toMatch(/^lu_6-\d+-[a-z0-9]+$/);
    // `toBe` demands the very same object, not an equal copy.
    expect(message.elements[0]!.content).toBe(message.payload);
    // Sends a copy under a false name. The receiver must still see `lu_6` and "Mia", which the
    // comparison with the original message checks below.
    expect(await client.sendMessage({ ...message, from: 'lt_1', nick: 'Teacher' })).toMatchObject({
      code: 0,
    });
    // Carries the same ID as the copy above, so the receiver must not get a second custom message.
    await client.resendMessage(message);
    await sender.say('6', 'in the other group');
    await client.sendMessage(
      client.createTextMessage({ to: 'lu_5', conversationType: 'CONV_C2C', payload: { text: 'psst' } }),
    );
    // Five are two join tips, one custom message despite two sends, and two texts.
    await vi.waitUntil(() => receiver.received.length >= 5);
    const tips = receiver.received.filter(({ type }) => type === 'TIMGroupTipElem');
    expect(tips.map(({ to, payload }) => ({ to, payload }))).toMatchObject([
      { to: '5', payload: { operationType: GroupTip.joined, userIDList: ['lu_6'] } },
      { to: '6', payload: { operationType: GroupTip.joined, userIDList: ['lu_6'] } },
    ]);
    const [custom, ...others] = receiver.received.filter(({ type }) => type === 'TIMCustomElem');
    expect(others).toEqual([]);
    expect(identityOf(custom!)).toBe(identityOf(message));
    // Later keys win in the spread, so ID and time are checked only by type; the identity within
    // the ID was compared above.
    expect(custom).toEqual({
      ...{ ...message, nick: 'Mia', avatar: 'mia.png' },
      ...{ ID: expect.any(String), time: expect.any(Number) },
    });
    // Sorted, because the two texts belong to different conversations and their order of arrival
    // is not part of the test.
    expect(receiver.texts().sort()).toEqual(['in the other group', 'psst']);
    expect(receiver.received).toContainEqual(
      expect.objectContaining({ conversationType: 'CONV_C2C', from: 'lu_6', to: 'lu_5' }),
    );
    expect(sender.received).toEqual([]);
  });

  test('after a long absence a member is told so, and can come back to its groups', async () => {
    const [lost, other] = [await enter('lu_10', '10'), await enter('lu_11', '10')];
    await cloud.drop('lu_10', 10.5);
    await vi.waitUntil(() => lost.events.at(-1) === 'connected');
    // The first two events precede the break. SDK_NOT_READY must come before SDK_READY, and
    // "connected" must come last.
    expect(lost.events.slice(2)).toEqual([
      'disconnected',
      'connecting',
      'SDK_NOT_READY',
      'SDK_READY',
      'connected',
    ]);
    await lost.client.joinGroup({ groupID: '10', type: 'GRP_AVCHATROOM' });
    await other.say('10', 'welcome back');
    await vi.waitUntil(() => lost.texts().length > 0);
  });

  test('messages can be created from the first "ready" on, also while the connection is down, until the logout', async () => {
    const account = cloud.account('lu_12');
    const client = await clientOf(account);
    // A function, so that each call makes a new message and tests the permission at that moment.
    const create = () =>
      client.createTextMessage({ to: '12', conversationType: 'CONV_GROUP', payload: { text: 'class over' } });
    // Registered before the login, so the event cannot be missed.
    const ready = new Promise<void>((resolve) => client.on('SDK_READY', () => resolve()));
    await client.login({ userID: account.userId, userSig: account.userSig });
    // The login has resolved, but SDK_READY is still to come in a later turn.
    expect(create).toThrow('SDK_READY');
    await ready;
    await client.joinGroup({ groupID: '12', type: 'GRP_AVCHATROOM' });
    const other = await enter('lu_13', '12');

    const states: string[] = [];
    client.on('NET_STATE_CHANGE', ({ data }) => states.push(data.state));
    await cloud.drop('lu_12', 0.5);
    await vi.waitUntil(() => states.includes('disconnected'));
    // Creation succeeds while the connection is down; only the sending is rejected.
    await expect(client.sendMessage(create())).rejects.toMatchObject({ code: 2801 });
    await vi.waitUntil(() => states.includes('connected'));
    // The different text tells this message from the refused one if that should still arrive.
    await client.sendMessage({ ...create(), payload: { text: 'back' } } as ImMessage);
    await vi.waitUntil(() => other.texts().length > 0);
    // What was refused must not arrive later.
    expect(other.texts()).toEqual(['back']);

    await client.logout();
    expect(create).toThrow('SDK_READY');
  });
});
