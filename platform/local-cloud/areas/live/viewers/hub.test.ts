/*
 * Plays teachers and students against one running platform: teachers give orders over HTTP or in
 * their group, students hold open connections. News comes after the answer to an order, so what a
 * student sees is mostly awaited with `vi.waitFor`. Before each test the connections are closed
 * and the world is reset, so that no test builds on another.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { BOARD_DATA, LIVE_SYNC } from '@common/live-messages';
import { useNodeSockets } from '../../../../../tests/support/hub-server';
import { enterGroups } from '../../../../../tests/support/im-member';
import { watchLive } from '../../../../../tests/support/live/watcher';
import { IM_PATH } from '../../../../im/wire';
import { SignallingClient } from '../../../../signalling/client';
import { PUBLIC_CLASS_APP_ID } from '../../../app-ids';
import { startTestPlatform, type TestPlatform, type TestUser } from '../../../test-platform';

const HOME = '_live_client_sever/_live_client';
const LIVE = { alive_id: 'live_1', app_id: 'demoshop', user_id: 'u_t1' };

let platform: TestPlatform;
let host: TestUser;
const clients: SignallingClient[] = [];
beforeAll(async () => {
  useNodeSockets();
  platform = await startTestPlatform();
  host = await platform.login('13800000001');
});
afterAll(() => platform.close());
beforeEach(async () => {
  // `splice(0)` empties the list while handing out its clients, so none is closed again before the
  // next test.
  clients.splice(0).forEach((client) => client.close());
  await platform.hook('reset', {});
});

const order = (path: string, fields = {}) => host.get(`${HOME}/${path}`, { ...LIVE, ...fields });

/**
 * Without a token the watcher is a new student; the token of an earlier one brings the same
 * student back.
 */
async function watch(token = '') {
  const watcher = await watchLive(platform.cloud.origin, LIVE.alive_id, token);
  clients.push(watcher.client);
  return watcher;
}

test('each browser is a student of its own and stays the same one', async () => {
  const [anna, ben] = [await watch(), await watch()];
  expect(ben.viewer.user_id).not.toBe(anna.viewer.user_id);
  anna.client.close();
  // The whole viewer is compared, so name and picture have to stay as well as the id.
  expect((await watch(anna.token)).viewer).toEqual(anna.viewer);
  const { list } = await host.get('_alive/client/online_user_list', LIVE);
  expect(list).toContainEqual(anna.viewer);
});

test('a teacher shows one thing of the shop to everybody until he hides it', async () => {
  const anna = await watch();
  const display = (resource_id: string, is_display: 0 | 1) =>
    host.ask('_alive/client/qv.user.display_package.edit', { ...LIVE, resource_id, is_display });
  const shown = () => anna.now().displayed_goods;
  await display('g_1', 1);
  await display('g_3', 1);
  // The second order replaces the first, with no order to hide 'g_1' in between.
  await vi.waitFor(() => expect(shown()).toBe('g_3'));
  // `ask` is used here to look at the code of the answer, which must report a failure for goods
  // that do not exist.
  expect((await display('g_none', 1)).code).not.toBe(0);
  // A late order about the one before.
  await display('g_1', 0);
  // Read straight from the shop list: hiding 'g_1' must not take 'g_3' away.
  const list = await host.get('_alive/client/get_goods_lists', { ...LIVE, type: 1 });
  expect(list.filter(({ is_display }: { is_display: number }) => is_display)).toMatchObject([
    { resource_id: 'g_3' },
  ]);
  await display('g_3', 0);
  // An empty text means that nothing is on display.
  await vi.waitFor(() => expect(shown()).toBe(''));
});

/** Sends custom messages to the teachers' group. */
async function openTeachersGroup() {
  // Signed with the platform's own service, so no request is needed to get the signature.
  const userSig = platform.cloud.services.signatures.sign(PUBLIC_CLASS_APP_ID, 'u_t1');
  const teacher = new SignallingClient({
    address: platform.cloud.origin.replace('http', 'ws') + IM_PATH,
    greeting: () => ({ op: 'login', data: { appId: PUBLIC_CLASS_APP_ID, userId: 'u_t1', userSig } }),
    onPush() {},
  });
  clients.push(teacher);
  await teacher.open();
  // The group is joined before the sender is handed out, so callers can write at once.
  await teacher.request('join', { groupId: '911001' });
  // `data` also serves as the message's ID, so two messages with equal data would share one.
  return (extension: string, description: string, data: string) =>
    teacher.request('send', {
      message: {
        ID: data,
        to: '911001',
        type: 'TIMCustomElem',
        conversationType: 'CONV_GROUP',
        payload: { extension, description, data },
      },
    });
}

test('nobody comes on stage without the teacher', async () => {
  const student = await watch();
  // Applications are closed after a reset, until the teacher opens them.
  await expect(student.ask('apply', { mode: 1 })).rejects.toThrow('takes no applications');
  await order('connect/set_connect_switch', { state: 1 });
  await student.ask('apply', { mode: 1 });
  // Having applied gives no right to the stage: both shortcuts fail until the teacher agrees.
  for (const op of ['connected', 'accept']) await expect(student.ask(op)).rejects.toThrow();
  await order('connect/agree-applied', { to_user_id: student.viewer.user_id });
  await student.ask('connected');
  await vi.waitFor(() =>
    expect(student.now()).toMatchObject({
      connection: { state: 3 },
      stage: [{ user_id: student.viewer.user_id, on_stage: 1, camera_on: 1 }],
    }),
  );
  student.client.close();
  // No operation was sent to leave the stage; closing the connection alone has to clear it.
  await vi.waitFor(async () => expect(await order('online_teacher_list')).toEqual([]));
});

test('teachers turn a student’s devices off, and can only ask for them to be on, each by itself', async () => {
  const student = await watch();
  const { user_id: targetTeacherId } = student.viewer;
  const send = await openTeachersGroup();
  // Camera and microphone travel as separate messages, since each must be handled by itself.
  const turn = async (isOn: boolean) => {
    await send(LIVE_SYNC, 'switchOthersCamera', JSON.stringify({ targetTeacherId, cameraOn: isOn }));
    await send(LIVE_SYNC, 'switchOthersMic', JSON.stringify({ targetTeacherId, micOn: isOn }));
  };
  await order('connect/set_connect_switch', { state: 1 });
  await student.ask('apply', { mode: 1 });
  await order('connect/agree-applied', { to_user_id: targetTeacherId });
  await student.ask('connected');
  const expectSeen = (camera_on: number, mic_on: number, ...asked_for: string[]) =>
    vi.waitFor(() => {
      const { connection, stage } = student.now();
      // Without a connection, or with nothing asked for, the list reads as empty, so one
      // comparison serves every step.
      expect({ asked_for: connection?.asked_for ?? [], stage }).toMatchObject({
        asked_for,
        stage: [{ camera_on, mic_on }],
      });
    });
  await expectSeen(1, 1);
  await turn(false);
  await expectSeen(0, 0);
  await turn(true);
  // The order to turn on leaves both devices at 0 and only adds two requests.
  await expectSeen(0, 0, 'camera_on', 'mic_on');
  await student.ask('switch_device', { camera_on: 1 });
  // Switching the camera on settles the request for the camera; the microphone stays off and is
  // still asked for.
  await expectSeen(1, 0, 'mic_on');
});

test('what a viewer says is kept under the own name, as long as the viewer may speak', async () => {
  const student = await watch();
  const { account, viewer } = student;
  // Chat goes through the group and not through the viewers' connection, with the signature that
  // the student got on entering.
  const { client, say } = await enterGroups(
    { server: platform.cloud.origin, appId: account.app_id, userId: viewer.user_id, userSig: account.sign },
    account.group_id,
  );
  const ask = (comment_id: string) =>
    say(
      account.group_id,
      JSON.stringify({ comment_id, content_type: 0, msg_content: 'Hello', type: 1, user_type: 1 }),
    );
  await ask('one');
  await host.get('_alive/client/forbid_user', {
    app_id: LIVE.app_id,
    buz_data: { user_id: student.viewer.user_id, room_id: '921001' },
  });
  await expect(ask('two')).rejects.toThrow('may not write');
  await vi.waitFor(() => expect(student.now().silenced).toBe(true));
  const kept = await student.ask('history');
  // Being the last one kept, 'one' also shows that the refused 'two' left nothing behind. The
  // claimed user type has become 0, and the name is the viewer's own.
  expect(kept.at(-1)).toMatchObject({
    comment_id: 'one',
    org_msg_content: 'Hello',
    user_type: 0,
    type: 1,
    wx_nickname: viewer.nickname,
  });
  await client.logout();
});

test('viewers see layout, quality and sign-ins as they change', async () => {
  const student = await watch();
  await order('set_current_teacher');
  await order('v2/join_live', { camera_on: 1, mic_on: 1, user_type: 0 });
  await order('v2/update_template', { append_stream: 1, append_stream_id: 'board', camera_x: 1440 });
  await order('update_quality', { video_width: 1920, video_height: 1080 });
  await host.get('_signin/publish', { buz_data: { alive_id: LIVE.alive_id, type: 60 } });
  // Succeeds only while a sign-in is running, so it has to follow the publishing.
  await student.ask('sign');
  await vi.waitFor(() =>
    expect(student.now()).toMatchObject({
      template: { append_stream: '1', camera_x: '1440' },
      quality: { width: 1920, height: 1080 },
      sign_in: { signed: true },
    }),
  );
});

test('a page that the teacher turned to just before the board is on show reaches viewers with the board', async () => {
  const student = await watch();
  await order('set_current_teacher');
  const send = await openTeachersGroup();
  const draw = (data: string) => send(BOARD_DATA, '', data);
  // The board is now part of the layout, but nothing is being broadcast yet.
  await order('v2/update_template', { append_stream: 1, append_stream_id: 'board' });
  await draw('page 2');
  // The answer to one more request gives an earlier push the time to arrive, so the empty list
  // below is not merely looked at too soon.
  await student.ask('history');
  expect(student.drawn).toEqual([]);

  const { world } = platform.cloud.services;
  // The broadcast is started by writing to the world directly, so the change has to be announced
  // by hand.
  world.data.lives.live_1!.studio!.push = { state: 1, user_id: 'u_t1', since: 0 };
  await world.changed();
  // The page drawn before the start was held back and is delivered now.
  await vi.waitFor(() => expect(student.drawn).toEqual(['page 2']));
  await draw('line');
  // Later drawings follow directly, and the held page does not come a second time.
  await vi.waitFor(() => expect(student.drawn).toEqual(['page 2', 'line']));
});
