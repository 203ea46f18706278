/*
 * Checks on a running test platform that class messages cross between IM and the gateway without
 * reaching anybody twice. One member is on IM alone, another on the gateway alone, and a third on
 * both. The third shows that copies go just to those who lack the other channel.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { useNodeSockets } from '../../../tests/support/hub-server';
import { enterGroups } from '../../../tests/support/im-member';
import { enterGateway } from '../../../tests/support/signalling-members';
import { BIG_CLASS_APP_ID } from '../app-ids';
import { startTestPlatform, type TestPlatform } from '../test-platform';

const ROOM = '901001';

let platform: TestPlatform;
beforeAll(async () => {
  useNodeSockets();
  platform = await startTestPlatform();
});
afterAll(() => platform.close());

/**
 * Logs in by phone and returns the credentials in the one form that both channels' helpers accept.
 */
async function accountOf(phone: string) {
  const user = await platform.login(phone);
  const { self } = await user.get('base/qv.big_class.initialize', { lesson_id: '1001' });
  const { user_id: userId, sign: userSig } = self;
  return { server: platform.cloud.origin, appId: BIG_CLASS_APP_ID, userId, userSig };
}

test('members of a class who have lost different channels hear each other, and nobody hears more than before', async () => {
  const [one, other, both] = await Promise.all(['13800000001', '13800000011', '13800000012'].map(accountOf));
  const im = await enterGroups(one!, ROOM);
  const gateway = await enterGateway(other!, ROOM);
  const full = { im: await enterGroups(both!, ROOM), gateway: await enterGateway(both!, ROOM) };

  await im.say(ROOM, 'by IM');
  const { userId } = other!;
  const id = `${userId}-1-abc`;
  await gateway.send({ id, userId, toId: ROOM, type: 1, content: 'by the gateway' });
  // A board record is for IM alone, whose server knows who may draw.
  const payload = { data: '{}', description: '27', extension: 'TXWhiteBoardExt' };
  // Type 20 goes out with the board's extension and description 27. The copy must carry its own
  // extension and description 20, so that IM doesn't take it for a board record.
  await gateway.send({ id: `${userId}-1-def`, userId, toId: ROOM, type: 20, payload });
  const heardByIm = () => im.received.filter(({ from }) => from === userId);
  // IM hears the two messages from the gateway. The gateway's member hears three: the copy from IM
  // and the two that it sent itself.
  await vi.waitFor(() => expect([heardByIm(), gateway.heard]).toMatchObject([{ length: 2 }, { length: 3 }]));

  expect(heardByIm()).toMatchObject([
    { ID: id, from: userId, payload: { text: 'by the gateway' } },
    { from: userId, payload: { description: '20', extension: 'custom-system-message' } },
  ]);
  expect(gateway.heard[0]).toMatchObject({ userId: one!.userId, toId: ROOM, type: 1, content: 'by IM' });
  // Whoever has both channels gets each message on its own channel alone. The undefined entry is
  // the message of type 20, which has a payload but no content.
  expect([full.im.texts(), full.gateway.heard.map(({ content }) => content)]).toEqual([
    ['by IM'],
    ['by the gateway', undefined],
  ]);
  [gateway, full.gateway].forEach(({ close }) => close());
  await Promise.all([im, full.im].map(({ client }) => client.logout()));
});
