/*
 * Checks, against a running test platform with real group and gateway members, what the server
 * does with messages it merely overhears. The first test follows chat into the history, the second
 * a presenter's announcement into the right to change the layout. Both use the same platform and
 * live, so what one leaves behind is there for the other.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { useNodeSockets } from '../../../../tests/support/hub-server';
import { enterGroups } from '../../../../tests/support/im-member';
import { enterGateway } from '../../../../tests/support/signalling-members';
import { PUBLIC_CLASS_APP_ID } from '../../app-ids';
import { startTestPlatform, type TestPlatform, type TestUser } from '../../test-platform';

const VIEWERS = '921001';
const LIVE = { alive_id: 'live_1', app_id: 'demoshop', user_id: 'u_t1' };

let platform: TestPlatform;
beforeAll(async () => {
  useNodeSockets();
  platform = await startTestPlatform();
});
afterAll(() => platform.close());

/**
 * Signs in with a signature from the platform's own service, for groups and gateway alike.
 */
const account = (userId: string) => ({
  server: platform.cloud.origin,
  appId: PUBLIC_CLASS_APP_ID,
  userId,
  userSig: platform.cloud.services.signatures.sign(PUBLIC_CLASS_APP_ID, userId),
});
const enter = (userId: string) => enterGroups(account(userId), VIEWERS);

test('what group or gateway has passed on is kept once, saved or not, and never again once taken back', async () => {
  const host = await platform.login('13800000001');
  const ask = (command: string, buz_data: object = {}) =>
    host.get(`_alive/client/${command}`, { ...LIVE, buz_data: { ...LIVE, ...buz_data } });
  const texts = async () =>
    (await ask('get_history_msg', { loadOrder: 1, size: 50 })).msgs.map(
      ({ org_msg_content }: { org_msg_content: string }) => org_msg_content,
    );
  // Messages may be there already, so only what comes after these is compared at the end.
  const before = await texts();
  const members = await Promise.all(['u_t1', 'u_s1'].map(enter));
  // The comment_id doubles as the text, which lets the expected history be read as a list of ids.
  const say = (member: number, comment_id: string, fields: object = {}) =>
    members[member]!.say(
      VIEWERS,
      JSON.stringify({ comment_id, content_type: 0, msg_content: comment_id, ...fields }),
    );
  await say(0, 'a', { more_info: {}, is_show: 1 });
  // Nobody saves this viewer's message by request, so it can reach the history only by being
  // overheard.
  await say(1, 'b');
  await say(0, 'bubble', { content_type: 21 });
  await say(0, 'c');
  const gateway = await enterGateway(account('u_t1'), VIEWERS);
  // Here 'a' comes a second time and must not double, while 'd' is known from the gateway alone.
  for (const comment_id of ['a', 'd'])
    await gateway.send({ user_id: 'u_t1', comment_id, content_type: 0, msg_content: comment_id });
  gateway.close();
  await ask('save_msg', { comment_id: 'a', content_type: 0, msg_content: 'a' });
  await ask('recall_msg', { comment_id: 'c', user_id: 'u_t1' });
  // Saving after the recall must not bring 'c' back.
  await ask('save_msg', { comment_id: 'c', content_type: 0, msg_content: 'c' });
  expect((await texts()).slice(before.length)).toEqual(['a', 'b', 'd']);
  await Promise.all(members.map(({ client }) => client.logout()));
});

test('whoever tells that he presents lays out the picture before the other has gone', async () => {
  const [host, guest] = await Promise.all(['13800000001', '13800000002'].map(platform.login));
  // Gives back the answer's code alone, so that a refusal can be compared as a number.
  const ask = async (user: TestUser, user_id: string, command: string) =>
    (await user.ask(`_live_client_sever/_live_client/${command}`, { ...LIVE, user_id })).code;
  for (const command of ['v2/enter_room', 'v2/join_live', 'start_live']) await ask(host!, 'u_t1', command);
  for (const command of ['v2/enter_room', 'v2/join_live']) await ask(guest!, 'u_t2', command);
  // Refused with 1, as the first teacher is still presenting.
  expect(await ask(guest!, 'u_t2', 'v2/update_template')).toBe(1);
  const member = await enter('u_t2');
  // This message alone makes the difference: the same request is accepted next, though the first
  // teacher has neither left nor stopped.
  await member.say(VIEWERS, JSON.stringify({ system_type: 0, system_action: 'tickTeacher' }));
  expect(await ask(guest!, 'u_t2', 'v2/update_template')).toBe(0);
  await member.client.logout();
});
