/*
 * Plays two teachers of one live against the local cloud's routes, while test hooks stand in for
 * the students and a mocked messenger records what is sent to the clients. The platform is started
 * once and shared by the tests, so a reset of the world and of the recorded messages goes before
 * each of them. Requests go through small helpers that fill in the live and the sender, and most
 * tests enter, join the stage and start in that order. Answers are checked first by their code or
 * data, then by the kinds of messages sent or by the world's own state.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { mockMessenger, startTestPlatform, type TestPlatform, type TestUser } from '../../test-platform';

/**
 * The spelling has to match the keys of the route tables, which use the same odd prefix.
 */
const HOME = '_live_client_sever/_live_client';
const LIVE = { alive_id: 'live_1', app_id: 'demoshop' };
const TEACHERS = '911001';
const VIEWERS = '921001';
/**
 * Has to equal the app id that the live area listens for: lost connections reported for another
 * app are ignored, and the presenter would stay on air.
 */
const APP = '1400100002';

const messenger = mockMessenger();
let platform: TestPlatform;
let host: TestUser;
let guest: TestUser;
beforeAll(async () => {
  platform = await startTestPlatform({ extraModules: [messenger.module] });
  // Promise.all keeps the order of the numbers, so the first login is the host. The cast is needed
  // because map yields a plain array, not a pair.
  [host, guest] = (await Promise.all(['13800000001', '13800000002'].map(platform.login))) as [
    TestUser,
    TestUser,
  ];
});
afterAll(() => platform.close());
beforeEach(async () => {
  await platform.hook('reset', {});
  // Empties the array in place, so a test that compares the whole list of kinds sees only its own
  // messages.
  messenger.sent.length = 0;
});

/**
 * Whoever is not the host counts as the guest here, so a student's requests must name their
 * user_id themselves.
 */
const idOf = (user: TestUser) => (user === host ? 'u_t1' : 'u_t2');
/**
 * Later fields win: a test can send another alive_id, or the user_id of a student whose devices
 * the teacher switches.
 */
const get = (user: TestUser, path: string, fields = {}) =>
  user.get(path, { ...LIVE, user_id: idOf(user), ...fields });
const room = (user = host) => get(user, `${HOME}/v2/room_info`);
/**
 * Acts as a student without a login of his own; u_s1 unless the fields name another.
 */
const act = (name: string, fields = {}) =>
  platform.hook('live', { alive_id: 'live_1', user_id: 'u_s1', act: name, ...fields });

/**
 * Names the client before entering, as stop_live and update_template later compare the client they
 * are sent with the one that counts for this teacher.
 */
async function enter(user: TestUser, client: string) {
  await get(user, `${HOME}/set_current_teacher`, { request_union_id: client });
  await get(user, `${HOME}/v2/enter_room`);
}
/**
 * Goes the whole way on air. The client ids are those that the tests pass to enter; another one
 * would make the start come from a different client.
 */
async function start(user: TestUser) {
  await get(user, `${HOME}/v2/join_live`, { camera_on: 1, mic_on: 1, user_type: 0 });
  const request_union_id = user === host ? 'pc1' : 'pc2';
  await get(user, `${HOME}/start_live`, { wy_roomid: TEACHERS, request_union_id });
  // Comes while the start is still under way. It counts already, because a pending start makes its
  // teacher the presenter.
  await get(user, '_alive/client/change_lecturer');
  // start_live only schedules the push, so its answer does not mean that the live is on air. The
  // message is sent at the end of the delayed step, when the state is set.
  await vi.waitFor(() => expect(messenger.kinds()).toContain('startLive'));
}

test('a live starts, and its own presenter alone can pause it', async () => {
  await enter(host, 'pc1');
  await enter(guest, 'pc2');
  const before = await room();
  expect(before).toMatchObject({ room_id: TEACHERS, group_id: VIEWERS, push_state: 0, main_user_id: '' });
  expect(
    platform.cloud.services.signatures.verify(before.trtc_pc_sdk_app_id, 'u_t1', before.trtc_pc_sign),
  ).toBe(true);

  await start(host);
  expect(await room(guest)).toMatchObject({
    push_state: 1,
    alive_state: 1,
    main_user_id: 'u_t1',
    main_teacher: '林晓雯',
  });
  // Without a take-over announced first, a second teacher gets the plain refusal, code 1, not the
  // 403 of a missing right.
  expect((await guest.ask(`${HOME}/start_live`, { ...LIVE, user_id: 'u_t2' })).code).toBe(1);

  // The guest's own client is current, but he doesn't present, so his stop changes nothing.
  await get(guest, `${HOME}/stop_live`, { request_union_id: 'pc2' });
  // This is the presenter, but from a client that no longer counts: the stop is answered normally
  // and ignored, while the layout below is refused with 403.
  await get(host, `${HOME}/stop_live`, { request_union_id: 'older client' });
  const layout = { ...LIVE, user_id: 'u_t1', request_union_id: 'older client' };
  expect((await host.ask(`${HOME}/v2/update_template`, layout)).code).toBe(403);
  expect((await room()).push_state).toBe(1);
  // A closing client sends both of these requests. The live is started again between them, so that
  // each has a running push to end.
  const [leaving, stopping] = [`${HOME}/v2/leave_room`, `${HOME}/stop_live`];
  // Each does it alone: the other may be lost.
  await get(host, stopping, { request_union_id: 'pc1' });
  expect(await room()).toMatchObject({ push_state: 0, main_user_id: '' });
  await start(host);
  await get(host, leaving, { request_union_id: 'pc1' });
  expect(await room()).toMatchObject({ push_state: 0, main_user_id: '' });
  // The start before has used up the earlier messages, so this pause comes from leave_room.
  expect(messenger.kinds()).toContain('pauseStreaming');
});

test('a take-over replaces the presenter without a pause; a lost presenter ends the push', async () => {
  await enter(host, 'pc1');
  await enter(guest, 'pc2');
  await start(host);
  // Marks the guest as the one taking over; without it his start_live would be refused while the
  // host presents.
  await get(guest, '_alive/client/to_rush_start_live');
  await get(guest, `${HOME}/v2/join_live`, { camera_on: 1, mic_on: 1 });
  await get(guest, `${HOME}/start_live`);
  // Reading the kinds takes them away, so each poll adds its share here. Otherwise a pause seen by
  // an early poll would be lost to the check below.
  const kinds: string[] = [];
  await vi.waitFor(() => {
    kinds.push(...messenger.kinds());
    expect(kinds).toContain('startLive');
  });
  expect(kinds).not.toContain('pauseStreaming');
  // The guest has not sent change_lecturer yet: the start itself makes him the main teacher.
  expect((await room()).main_user_id).toBe('u_t2');
  // The former presenter's line may be dead: he can't leave the stage himself.
  expect(Object.keys(platform.cloud.services.world.data.lives.live_1!.studio!.stage)).toEqual(['u_t2']);
  // The host's request comes last and late. It must not win the live back, since it counts only
  // for the teacher who presents.
  for (const user of [guest, host]) await get(user, '_alive/client/change_lecturer');
  expect((await room()).main_user_id).toBe('u_t2');

  const { media } = platform.cloud.services;
  media.enter(APP, TEACHERS, 'u_t2');
  // Only the messages are lost, and the guest is still in the media room, so the push goes on.
  messenger.gone(APP, TEACHERS, 'u_t2');
  expect((await room()).push_state).toBe(1);
  // Now both lines are gone, which ends his part.
  media.leave(APP, TEACHERS, 'u_t2');
  // The order is fixed: ending the push sends the pause, and only then the changed list of
  // teachers goes out.
  expect(messenger.kinds()).toEqual(['pauseStreaming', 'updateOnlineList']);
  expect((await room()).push_state).toBe(0);
});

test.each([false, true])(
  'the presenter’s next client is not live yet (break before the start: %s)',
  async (hasBreak) => {
    await enter(host, 'pc1');
    const { studio } = platform.cloud.services.world.data.lives.live_1!;
    // Imitates a break that has lost the presence. start_live has to record the client again, or
    // the later entry of pc2 would find no former client to end.
    if (hasBreak) delete studio!.presences.u_t1;
    await start(host);
    // The same client entering again is no change of device, so the push survives it.
    if (!hasBreak) await enter(host, 'pc1');
    expect((await room()).push_state).toBe(1);
    // Another client of the same teacher has entered but not started, so nothing is on air any
    // more.
    await enter(host, 'pc2');
    expect((await room()).push_state).toBe(0);
  },
);

test('a start under way keeps others from starting, and ends with its presenter', async () => {
  await enter(host, 'pc1');
  await enter(guest, 'pc2');
  // Not waited for: push.state is still 0, and only the pending start holds the live for the host.
  await get(host, `${HOME}/start_live`);
  await get(host, '_alive/client/change_lecturer');
  const startOther = () => guest.ask(`${HOME}/start_live`, { ...LIVE, user_id: 'u_t2' });
  expect((await startOther()).code).toBe(1);

  // Calls the pending start off. If it stayed, the guest would be refused below and the host would
  // go on air after he has left.
  await get(host, `${HOME}/v2/leave_room`, { request_union_id: 'pc1' });
  messenger.gone(APP, TEACHERS, 'u_t1');
  expect((await room(guest)).main_user_id).toBe('');
  expect((await startOther()).code).toBe(0);

  // The guest's start is pending here. A reset has to forget it, or the host's start would be
  // refused as if the guest were live.
  await platform.hook('reset', {});
  await get(host, `${HOME}/start_live`);
});

test('the layout brings the streams of whiteboard and screen on stage', async () => {
  await enter(host, 'pc1');
  // Drops the messages of the entry, so the list at the end holds those of the layouts alone.
  messenger.kinds();
  const streams = async (append_stream: number, append_stream_id = '') => {
    await get(host, `${HOME}/v2/update_template`, { append_stream, append_stream_id, camera_x: 0 });
    const list = await get(host, `${HOME}/online_teacher_list`);
    // Teachers have user_type 0 and fall out; what stays are the added streams.
    return list.filter((entry: any) => entry.user_type).map(({ user_id }: any) => user_id);
  };
  // No id was sent: the stream's id is built from the app and the teachers' room.
  expect(await streams(1)).toEqual([`tic_record_user_${APP}_${TEACHERS}`]);
  expect(await streams(2, 'u_t2')).toEqual(['u_t2']);
  // Again without an id, and sent by the host: the screen that is already shared stays, and does
  // not become his.
  expect(await streams(2)).toEqual(['u_t2']);
  expect(await streams(0)).toEqual([]);
  // Four layouts, three messages: the third one left the list as it was.
  expect(messenger.kinds()).toEqual(['updateOnlineList', 'updateOnlineList', 'updateOnlineList']);
});

test('who is on stage lays out the picture, or takes the live over; devices can be switched before', async () => {
  const layout = async (user: TestUser) => {
    const fields = { ...LIVE, user_id: idOf(user), append_stream: 0 };
    return (await user.ask(`${HOME}/v2/update_template`, fields)).code;
  };
  // He has not entered the live yet.
  expect(await layout(host)).toBe(403);
  await enter(host, 'pc1');
  await enter(guest, 'pc2');
  // While the stage is empty, any teacher who has entered may lay out the picture.
  expect([await layout(host), await layout(guest)]).toEqual([0, 0]);
  await get(host, `${HOME}/v2/switch_device`, { camera_on: 1, mic_on: 0 });
  // The device setting is kept for a teacher who is present but not on stage.
  expect((await get(host, `${HOME}/online_teacher_list`))[0]).toMatchObject({ on_stage: 0, camera_on: 1 });
  await get(host, `${HOME}/v2/join_live`, { camera_on: 1, mic_on: 1, user_type: 0 });
  // With the host on stage, the guest beside it loses the right: 403.
  expect([await layout(host), await layout(guest)]).toEqual([0, 403]);
  await get(host, `${HOME}/start_live`);
  await get(guest, `${HOME}/v2/join_live`);
  // Being on stage gives the guest the right back, but the host's pending start holds the live, so
  // the refusal is now 1.
  expect([await layout(host), await layout(guest)]).toEqual([0, 1]);
  await get(guest, '_alive/client/to_rush_start_live');
  expect(await layout(guest)).toBe(0);
});

test('viewers keep the presenter’s layout until a take-over has begun', async () => {
  for (const [user, client] of [
    [host, 'pc1'],
    [guest, 'pc2'],
  ] as const)
    await enter(user, client);
  await start(host);
  await get(host, `${HOME}/v2/update_template`, { append_stream: 1, append_stream_id: 'board' });
  await get(guest, '_alive/client/to_rush_start_live');
  await get(guest, `${HOME}/v2/join_live`, { camera_on: 1, mic_on: 1 });
  await get(guest, `${HOME}/v2/update_template`, { append_stream: 2 });
  // Reads the state itself, which is the picture the viewers get. The layout the guest prepares
  // must not show up here before his start.
  const stream = () => platform.cloud.services.world.data.lives.live_1!.studio!.template.append_stream_id;
  expect(stream()).toBe('board');
  // The prepared layout comes in with the request, before the delayed push begins. He sent no id
  // for his screen, so it gets his own.
  await get(guest, `${HOME}/start_live`);
  expect(stream()).toBe('u_t2');
});

test('at a round table only the host takes others off the stage, all of them when he leaves', async () => {
  // Spread after the defaults, this leads every request of the test to the second live.
  const table = { alive_id: 'live_2' };
  const onStage = async () =>
    (await get(guest, `${HOME}/online_teacher_list`, table))
      .filter((entry: any) => entry.on_stage)
      .map(({ user_id }: any) => user_id);
  const takeOff = async (user: TestUser, target_user_id: string) =>
    (await user.ask(`${HOME}/v2/quit_live`, { ...LIVE, ...table, user_id: idOf(user), target_user_id })).code;
  for (const user of [host, guest]) {
    await get(user, `${HOME}/v2/enter_room`, table);
    await get(user, `${HOME}/v2/join_live`, { ...table, camera_on: 1, mic_on: 1 });
  }
  // The array is evaluated from left to right, so the stage is read after the attempt.
  expect([await takeOff(guest, 'u_t1'), await onStage()]).toEqual([403, ['u_t1', 'u_t2']]);
  expect([await takeOff(host, 'u_t2'), await onStage()]).toEqual([0, ['u_t1']]);
  await get(guest, `${HOME}/v2/join_live`, { ...table, camera_on: 1, mic_on: 1 });
  // The guest has joined again and does nothing himself; he goes because the host leaves.
  await get(host, `${HOME}/v2/leave_room`, table);
  expect(await onStage()).toEqual([]);
});

test('a student applies, is agreed on, comes on stage and is muted', async () => {
  await act('enter');
  // Applications are closed until a teacher opens them, and the hook hands the refusal back as an
  // error.
  expect(await act('apply')).toHaveProperty('error');
  await get(host, `${HOME}/connect/set_connect_switch`, { state: 1 });
  await act('apply', { connect_mode: 'voice' });
  const { list } = await get(host, `${HOME}/connect/user_list`, { page: 1, page_size: 200 });
  // The mode was sent as the word voice and is listed as the number 2.
  expect(list).toMatchObject([{ user_id: 'u_s1', user_name: '王子涵', connect_mode: 2 }]);

  await get(host, `${HOME}/connect/agree-applied`, { to_user_id: 'u_s1' });
  await act('connected');
  const onStage = async () =>
    (await get(host, `${HOME}/online_teacher_list`)).filter((entry: any) => entry.role_type === 2);
  expect(await onStage()).toMatchObject([{ user_id: 'u_s1', on_stage: 1, connect_state: 3 }]);
  await get(host, `${HOME}/update_sort`, { user_ids: ['u_s1', 'u_t1'] });
  // Places count from 1, so the first id in the list gets 1.
  expect(await onStage()).toMatchObject([{ sort: 1 }]);

  const applicants = async () =>
    (await get(host, `${HOME}/connect/user_list`, { page: 1, page_size: 9 })).list;
  // These requests name the live by the viewers' group, not by its alive_id.
  const muted = { app_id: 'demoshop', buz_data: { user_id: 'u_s1', room_id: VIEWERS } };
  await host.get('_alive/client/forbid_user', muted);
  // Muting a student also ends his connection.
  expect(await onStage()).toEqual([]);
  const invitation = { ...LIVE, invite_user_id: 'u_s1', connect_mode: 1 };
  const invite = async () => (await host.ask(`${HOME}/connect/invite_connect`, invitation)).code;
  expect(await invite()).toBe(1);
  // The refused application and the refused invitation have left no message in this list.
  expect(messenger.kinds()).toEqual([
    'joined',
    'connect_switch',
    'apply_connect',
    'agree_apply',
    'updateOnlineList',
    'updateOnlineList',
    'updateOnlineList',
    'text',
  ]);

  await host.get('_alive/client/allowUserInfo', muted);
  await act('apply');
  expect(await applicants()).toHaveLength(1);
  // He has applied just before he is invited.
  expect([await invite(), await applicants()]).toEqual([0, []]);
  // Nobody presents, and in that case any teacher of the live may end it.
  await get(host, '_alive/client/manual_stop');
  expect(await applicants()).toHaveLength(0);
  await act('leave');
  // A student who has left gives 3, while a muted one gave 1.
  expect(await invite()).toBe(3);
});

test('of two teachers who answer one student at once, neither undoes what the other has agreed on', async () => {
  const answer = async (user: TestUser, command: string, fields: object) =>
    (await user.ask(`${HOME}/${command}`, { ...LIVE, user_id: idOf(user), ...fields })).code;
  await act('enter');
  await get(host, `${HOME}/connect/set_connect_switch`, { state: 1 });
  await act('apply');
  expect(await answer(host, 'connect/agree-applied', { to_user_id: 'u_s1' })).toBe(0);
  // Agreeing a second time succeeds and changes nothing, but a refusal after that comes too late
  // and gets 1.
  expect(await answer(guest, 'connect/agree-applied', { to_user_id: 'u_s1' })).toBe(0);
  expect(await answer(guest, 'connect/refuse_apply_connect', { refuse_userid: 'u_s1' })).toBe(1);
  await act('connected');
  const devices = async () => {
    const list = await get(host, `${HOME}/online_teacher_list`);
    return list.map(({ camera_on, mic_on }: any) => [camera_on, mic_on]);
  };
  // His camera is off when the teacher, who doesn't know it yet, turns off his microphone.
  await get(host, `${HOME}/v2/switch_device`, { user_id: 'u_s1', camera_on: 0, mic_on: 1 });
  // The 1 for the camera is only what this teacher last knew. It must not turn the camera on
  // again, so both devices end up off.
  await get(host, `${HOME}/v2/switch_device`, { user_id: 'u_s1', camera_on: 1, mic_on: 0 });
  expect(await devices()).toEqual([[0, 0]]);
});

test('nobody is let onto a full stage, however quickly, but who takes the live over', async () => {
  await get(host, `${HOME}/v2/join_live`, { camera_on: 1, mic_on: 1 });
  await get(host, `${HOME}/connect/set_connect_switch`, { state: 1 });
  // The students never connect here: an agreement alone has to take up a place, or quick answers
  // could overfill the stage.
  const codes = [];
  for (let number = 1; number <= 7; number += 1) {
    const user_id = `u_s${number}`;
    await act('enter', { user_id });
    await act('apply', { user_id });
    const agreement = { ...LIVE, user_id: 'u_t1', to_user_id: user_id };
    codes.push((await host.ask(`${HOME}/connect/agree-applied`, agreement)).code);
  }
  // The host and five students make six, which is full; the sixth and seventh student are refused.
  expect(codes).toEqual([0, 0, 0, 0, 0, 1, 1]);
  const join = async () =>
    (await guest.ask(`${HOME}/v2/join_live`, { ...LIVE, user_id: 'u_t2', camera_on: 1, mic_on: 1 })).code;
  expect(await join()).toBe(1);
  await get(guest, '_alive/client/to_rush_start_live');
  expect(await join()).toBe(0);
});

test.each<[how: string, end: () => Promise<unknown>]>([
  ['is refused', () => get(guest, `${HOME}/connect/refuse_apply_connect`, { refuse_userid: 'u_s1' })],
  ['leaves the live', () => act('leave')],
  ['is ignored', () => get(guest, `${HOME}/connect/set_connect_switch`, { state: 0 })],
])('every teacher learns that an applicant %s', async (_how, end) => {
  await act('enter');
  await get(host, `${HOME}/connect/set_connect_switch`, { state: 1 });
  await act('apply');
  // Only messages caused by the ending itself may count below.
  messenger.sent.length = 0;
  await end();
  // Looks at the first message alone, since some of these ways may send others after it.
  expect(messenger.kinds()[0]).toBe('cancel_apply');
  expect((await get(host, `${HOME}/connect/user_list`)).list).toEqual([]);
});

test('chat history pages both ways and keeps cards whole', async () => {
  const history = (loadOrder: number, comment_id = '') =>
    get(host, '_alive/client/get_history_msg', {
      buz_data: { alive_id: 'live_1', room_id: VIEWERS, loadOrder, comment_id, size: 20 },
    });
  const newest = await history(1);
  // Pages run from old to new, so the first message of a page is the mark for the one before it.
  const older = await history(0, newest.msgs[0].comment_id);
  const oldest = await history(0, older.msgs[0].comment_id);
  // 20 + 20 + 5 are the 45 messages of the prepared chat; finish is true once nothing older is
  // left.
  expect([newest, older, oldest].map(({ msgs, finish }) => [msgs.length, finish])).toEqual([
    [20, false],
    [20, false],
    [5, true],
  ]);

  await get(host, '_alive/client/save_msg', {
    buz_data: {
      alive_id: 'live_1',
      comment_id: 'card',
      content_type: 10,
      msg_content: [{ DownUrl: 'http://a/1.png' }],
      more_info: { price: '19900', resource_id: '007' },
    },
  });
  // Asks for what follows the last known message, which is the card alone.
  const { msgs, finish } = await history(1, newest.msgs.at(-1).comment_id);
  expect(finish).toBe(true);
  // The price becomes a number, but 007 has to stay text or it would lose its zeros. The content
  // comes back as a JSON string.
  expect(msgs).toMatchObject([
    { org_msg_content: '[{"DownUrl":"http://a/1.png"}]', more_info: { price: 19900, resource_id: '007' } },
  ]);
});

test('an answer turns its question into an answered one', async () => {
  const questions = (type: number) =>
    get(host, '_alive/client/get_questions', {
      buz_data: { alive_id: 'live_1', type, comment_id: '', size: 6 },
    });
  const open = await questions(1);
  expect(open).toMatchObject({ finish: true, questions: [{ type: 1 }, { type: 1 }] });
  await get(host, '_alive/client/save_msg', {
    buz_data: {
      alive_id: 'live_1',
      comment_id: 'a1',
      src_comment_id: open.questions[0].comment_id,
      src_type: 1,
    },
  });
  expect((await questions(1)).questions).toHaveLength(1);
  // The answered entry goes by the id of the answer, not by that of the question.
  expect((await questions(2)).questions).toMatchObject([{ comment_id: 'a1' }]);
});

test.each([1, 2])(
  'a stored file comes into a library once, however often it is sent (%i)',
  async (function_type) => {
    const file = {
      file_url: 'http://files/1/notes.pdf',
      file_name: 'notes.pdf',
      file_size: 1,
      function_type,
    };
    // The two kinds of library wrap the same fields under different names.
    const [kind, fields] = [function_type === 1 ? 'bizData' : 'buz_data', { alive_id: 'live_1', ...file }];
    const send = () => get(host, '_alive/client/upload_file', { [kind]: fields });
    expect((await send()).file_id).toBe((await send()).file_id);
  },
);

test('one sign-in at a time, with its own codes', async () => {
  const ask = (name: string, fields = {}) =>
    host.ask(`_signin/${name}`, { buz_data: { alive_id: 'live_1', ...fields } });
  expect(await ask('last')).toMatchObject({ code: 0, data: { state: 0 } });
  // The data of a publish is the bare id, which the count and the finish need.
  const { data: sign_id } = await ask('publish', { type: 60 });
  // Refused with a code of its own, as the first sign-in is still open.
  expect((await ask('publish', { type: 60 })).code).toBe(33);
  await act('sign');
  expect((await ask('users_count', { sign_id })).data).toEqual({ users_count: 1 });
  await ask('finish', { sign_id });
  expect((await ask('last')).data.state).toBe(0);
});

test('only lecturers of a live, and only for themselves', async () => {
  const student = await platform.login('13800000011');
  // The user_id is his own, yet a student has no right to the teachers' routes.
  expect((await student.ask(`${HOME}/v2/room_info`, { ...LIVE, user_id: 'u_s1' })).code).toBe(403);
  // A teacher's login doesn't let him act under another teacher's id.
  expect((await guest.ask(`${HOME}/start_live`, { ...LIVE, user_id: 'u_t1' })).code).toBe(403);
});

test('a pause takes students off the stage; who has applied goes on waiting', async () => {
  await enter(host, 'pc1');
  await start(host);
  await get(host, `${HOME}/connect/set_connect_switch`, { state: 1 });
  for (const user_id of ['u_s1', 'u_s2']) {
    await act('enter', { user_id });
    await act('apply', { user_id });
  }
  await get(host, `${HOME}/connect/agree-applied`, { to_user_id: 'u_s1' });
  await act('connected');
  // Comes from the presenter's current client; from another one it would be ignored and nobody
  // would be taken off.
  await get(host, `${HOME}/stop_live`, { request_union_id: 'pc1' });
  const { studio } = platform.cloud.services.world.data.lives.live_1!;
  // u_s1 was linked and is gone, while u_s2 had only applied and keeps his place in the queue.
  expect(Object.keys(studio!.connections)).toEqual(['u_s2']);
});
