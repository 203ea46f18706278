/*
 * Starts one local platform and plays members of live_1 against it: in the group chat, in the
 * audio/video room and on the whiteboard. The same viewer and signing helper serve the three
 * tests, so a refusal there is about rights and not about identity. Tests share the platform,
 * which is reset before each one; act moves the viewer's own state on between steps, and what the
 * others receive is then compared.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { useNodeSockets } from '../../../../tests/support/hub-server';
import { enterGroups } from '../../../../tests/support/im-member';
import { enterMediaRoom } from '../../../../tests/support/signalling-members';
import type { AvPushes } from '../../../av-engine/wire';
import { BOARD_HEADERS } from '../../../whiteboard/wire';
import { PUBLIC_CLASS_APP_ID } from '../../app-ids';
import { startTestPlatform, type TestPlatform } from '../../test-platform';

/** A viewer with a valid signature, and what reaches the others of a live. */

const TEACHERS = '911001';
const VIEWERS = '921001';
const VIEWER = 'u_s1';

let platform: TestPlatform;
beforeAll(async () => {
  useNodeSockets();
  platform = await startTestPlatform();
});
afterAll(() => platform.close());
beforeEach(() => platform.hook('reset', {}));

const signOf = (userId: string) => platform.cloud.services.signatures.sign(PUBLIC_CLASS_APP_ID, userId);
const act = (name: string) =>
  platform.hook('live', { alive_id: 'live_1', user_id: VIEWER, act: name, connect_mode: 1 });

const signed = (userId: string) => ({
  server: platform.cloud.origin,
  appId: PUBLIC_CLASS_APP_ID,
  userId,
  userSig: signOf(userId),
});
const enterGroup = (userId: string, ...groups: string[]) => enterGroups(signed(userId), ...groups);

test('viewers write chat records under their own name, and nothing that teachers say', async () => {
  const teacher = await enterGroup('u_t1', VIEWERS, TEACHERS);
  // His signature is valid: what closes the teachers' group is that he isn't among the live's
  // lecturers.
  await expect(enterGroup(VIEWER, TEACHERS)).rejects.toMatchObject({ code: 10007 });
  await act('enter');
  const viewer = await enterGroup(VIEWER, VIEWERS);

  // Only msg_content may survive. viewerRecord spreads the record first and writes user_id,
  // user_type, the nickname and an empty created_at over it, so a changed order there would let
  // the teacher's name through.
  const forged = {
    content_type: 0,
    msg_content: 'hi',
    user_id: 'u_t1',
    user_type: 1,
    wx_nickname: 'Teacher',
    created_at: 'Teacher: no exam!',
  };
  await viewer.say(VIEWERS, JSON.stringify(forged));
  // Viewers may send no system record but deleteMineMsg for a message of their own. The second
  // entry is {"system_type":0} percent-encoded, which must be refused just like the plain one; the
  // third holds no record at all.
  const orders = [
    '{"system_type":0,"system_action":"tickTeacher"}',
    '%7B%22system_type%22%3A0%7D',
    'no record',
  ];
  for (const order of orders) {
    await expect(viewer.say(VIEWERS, order)).rejects.toMatchObject({ code: 10017 });
  }
  // The very text refused to the viewer passes unchanged from a lecturer, since liveMessage
  // returns messages of teachers as they are.
  await teacher.say(VIEWERS, orders[0]!);
  expect(viewer.texts()).toEqual([orders[0]]);
  expect(teacher.texts().map((text) => JSON.parse(text))).toEqual([
    expect.objectContaining({
      ...{ msg_content: 'hi', user_id: VIEWER, user_type: 0, wx_nickname: '王子涵' },
      created_at: '',
    }),
  ]);
  await Promise.all([teacher.client.logout(), viewer.client.logout()]);
});

test('a viewer is seen and heard from the agreement until the connection ends', async () => {
  const states: Partial<AvPushes['state']>[] = [];
  const teacher = await enterMediaRoom(
    signed('u_t1'),
    TEACHERS,
    (event, data) => event === 'state' && states.push(data),
  );
  const viewer = await enterMediaRoom(signed(VIEWER), TEACHERS);
  // Sent before any agreement: the request itself succeeds, but the teacher must hear nothing of
  // it.
  await viewer.request('state', { audio: 1, video: 1, sub: 1 });
  await expect(viewer.request('command', { cmdId: 1, text: 'x' })).rejects.toMatchObject({ code: 60012 });
  expect(states).toEqual([]);

  const host = await platform.login('13800000001');
  const home = '_live_client_sever/_live_client';
  const place = { alive_id: 'live_1', user_id: 'u_t1' };
  await act('enter');
  await host.get(`${home}/connect/invite_connect`, { ...place, invite_user_id: VIEWER, connect_mode: 1 });
  await act('accept');
  await act('connected');
  await host.get(`${home}/v2/quit_live`, { ...place, target_user_id: VIEWER });
  // Pushes arrive on their own, hence the wait. The first one shows the state sent before the
  // agreement, without its sub, as a connection gives audio and video alone; the second takes both
  // back after quit_live. Being connected after having agreed changes no right, so it adds no
  // third push.
  await vi.waitFor(() => expect(states).toHaveLength(2));
  expect(states).toMatchObject([
    { userId: VIEWER, audio: 1, video: 1, sub: 0 },
    { userId: VIEWER, audio: 0, video: 0, sub: 0 },
  ]);
  teacher.close();
  viewer.close();
});

test("a live's board takes changes from its teachers alone, and viewers read it while it is on show", async () => {
  const address = `${platform.cloud.origin}/local/board/${TEACHERS}/records`;
  const ask = async (userId: string, after = 0, records?: object[]) => {
    const headers = {
      [BOARD_HEADERS.appId]: PUBLIC_CLASS_APP_ID,
      [BOARD_HEADERS.userId]: userId,
      [BOARD_HEADERS.signature]: signOf(userId),
    };
    // Without records this is undefined, spreading it adds nothing, and the request stays a GET.
    const post = records && { method: 'POST', body: JSON.stringify({ records }) };
    return (await fetch(`${address}?after=${after}`, { headers, ...post })).json();
  };
  const add = (userId: string, id: string) => {
    const actions = [{ action: 101, fid: '#DEFAULT', id: `${id}#DEFAULT` }];
    return ask(userId, 0, [{ seq: [id, 1], value: { boardId: '#DEFAULT', actions } }]);
  };
  const seen = async (userId = VIEWER, after = 0) =>
    (await ask(userId, after)).records.map(({ seq }: any) => seq[0]);
  // Writes straight into the world of the running platform and replaces push and template whole.
  // The studio must exist already, or Object.assign throws.
  const show = (state: 0 | 1, append_stream: string) =>
    Object.assign(platform.cloud.services.world.data.lives.live_1!.studio!, {
      push: { state, user_id: 'u_t1', since: 0 },
      template: { append_stream },
    });

  await act('enter');
  await add('u_t2', 'test');
  // The answer isn't looked at: that the teacher later reads only 'test' proves that this record
  // wasn't kept.
  await add(VIEWER, 'viewer');
  show(0, '1');
  expect(await seen()).toEqual([]);
  show(1, '0');
  expect(await seen()).toEqual([]);
  expect(await seen('u_t1')).toEqual(['test']);

  show(1, '1');
  expect(await seen()).toEqual(['test']);
  const { last } = await ask(VIEWER);
  show(0, '1');
  await add('u_t2', 'answers');
  // Read while the board is hidden and 'answers' is already on it. The position given back must
  // not pass the withheld record, or the viewer would miss it for good once the board is shown
  // again.
  const { last: next } = await ask(VIEWER, last);
  show(1, '1');
  expect(await seen(VIEWER, next)).toEqual(['answers']);
});
