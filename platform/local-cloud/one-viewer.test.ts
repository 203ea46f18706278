/*
 * Checks, against a platform started once and reset before each test, that one viewer's program
 * can't disturb a live. `openLive` builds the cast: the program's viewer, an honest viewer and the
 * teacher, some of them connected by two roads. The table tests take their rows from
 * `SILENT_RECORDS` and `HARMLESS`; a row acts through the object that `openLive` returns and then
 * looks at what the others received. Several rows also reach into the platform's services to
 * change the world's data or use up a budget, which would take too long over the network. The last
 * three tests open viewers in numbers and look at waiting, forgetting and coming back.
 */
import { request } from 'node:http';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { ChatKind } from '@common/live-messages';
import { FILE_HEADERS, GroupTip, IM_FILES_PATH } from '../im/wire';
import { LONGEST_TEXT, VIEWER_PICTURES_PATH, VIEWER_TOKEN_HEADER } from '../viewer/wire';
import { boardAddress, boardHeaders } from '../whiteboard/sync/history';
import { useNodeSockets } from '../../tests/support/hub-server';
import { enterGroups } from '../../tests/support/im-member';
import { watchLive } from '../../tests/support/live/watcher';
import { enterGateway, enterMediaRoom } from '../../tests/support/signalling-members';
import { PUBLIC_CLASS_APP_ID } from './app-ids';
import { createGuestList } from './areas/live/viewers/guests';
import { startTestPlatform, type TestPlatform } from './test-platform';

/** What a viewer's own program can do to a live: nothing that the teacher or the other viewers notice. */

const GROUP = '921001';
const ROOM = '911001';
const TEACHER = 'u_t1';

let platform: TestPlatform;
beforeAll(async () => {
  useNodeSockets();
  platform = await startTestPlatform();
});
afterAll(() => platform.close());
// Tests change the world's data and the budgets in place, so without this reset one row would
// inherit the chat, stage and spent budgets of the row before it.
beforeEach(() => platform.hook('reset', {}));

/**
 * Signs with the platform's own service, so a test can enter as any user id, the teacher's
 * included, without logging in.
 */
const signed = (userId: string) => ({
  server: platform.cloud.origin,
  appId: PUBLIC_CLASS_APP_ID,
  userId,
  userSig: platform.cloud.services.signatures.sign(PUBLIC_CLASS_APP_ID, userId),
});

const watch = () => watchLive(platform.cloud.origin, 'live_1');

/**
 * The text is the id unless another is given, so a test can recognise a message by either: a quote
 * of `lesson` must read "lesson".
 */
const chatRecord = (comment_id: string, msg_content: unknown = comment_id) => ({
  comment_id,
  content_type: ChatKind.text as number,
  msg_content,
  type: 0,
});
type ChatRecord = ReturnType<typeof chatRecord>;

/**
 * `page` belongs to the program and `others[0]` is the honest viewer. The program is in the group
 * twice under the same user id, through `im` and through `gateway`. The teacher is, too, through
 * `teacher` and `listener`, so that both roads are watched at the receiving end.
 */
async function openLive() {
  const [page, ...others] = await Promise.all([watch(), watch()]);
  const program = signed(page.viewer.user_id);
  const teacher = await enterGroups(signed(TEACHER), GROUP, ROOM);
  const honest = await enterGroups(signed(others[0]!.viewer.user_id), GROUP);
  const im = await enterGroups(program, GROUP);
  const gateway = await enterGateway(program, GROUP);
  const listener = await enterGateway(signed(TEACHER), GROUP);

  const records = (texts: string[]) => texts.map((text) => JSON.parse(text));
  return {
    user_id: page.viewer.user_id,
    token: page.token,
    /** Whatever a viewer's page may ask. */
    ask: page.ask,
    im: im.client,
    honest: others[0]!,
    teacher,
    /** On both roads; a refusal is as good as silence. */
    async say(record: object): Promise<void> {
      // The fields of the record come after `user_id` on the second road, so a record that has its
      // own `user_id` would replace the viewer's.
      await im.say(GROUP, JSON.stringify(record)).catch(() => {});
      await gateway.send({ user_id: page.viewer.user_id, ...record });
    },
    /** What the others have got of the program, in the order in which it was sent. */
    async heard(): Promise<Record<string, unknown>[]> {
      // The teacher's `last` marks the end: once the honest viewer shows it as the newest text,
      // what was sent before counts as delivered. That makes an empty result meaningful, where a
      // mere look could come too early.
      await teacher.say(GROUP, JSON.stringify(chatRecord('last')));
      await expect.poll(() => records(honest.texts()).at(-1)?.comment_id).toBe('last');
      // The lists of the two listeners are joined, so a message that gets through counts twice,
      // once for each, although it was sent on two roads. Both lists go on growing, so a second
      // call gives the earlier records again.
      return [...records(teacher.texts()), ...listener.heard].filter(
        ({ comment_id }) => comment_id !== 'last',
      );
    },
    teacherSays: (comment_id: string) => teacher.say(GROUP, JSON.stringify(chatRecord(comment_id))),
    // Read by the honest viewer, so it shows what the server kept and not what the program's own
    // page believes.
    async history(): Promise<string[]> {
      const kept: ChatRecord[] = await others[0]!.client.request('history');
      return kept.map(({ comment_id }) => comment_id);
    },
    close() {
      for (const { client } of [page, ...others]) client.close();
      for (const { client } of [teacher, honest, im]) void client.logout();
      for (const socket of [gateway, listener]) socket.close();
    },
  };
}
type OpenLive = Awaited<ReturnType<typeof openLive>>;

/**
 * The path ends in `.SVG` while the whole address ends in `.png`: a check of the last letters
 * alone, or one that minds capitals, would take it for a picture.
 */
const drawing = [1, 2, 3].map(() => ({ DownUrl: 'http://a/b.SVG?c=.png' }));

/**
 * Each title completes the test's name. `lesson` is the id of the message that the teacher has
 * sent beforehand; the other ids are new.
 */
const SILENT_RECORDS: [what: string, record: object][] = [
  ['takes back a teacher’s message', { system_action: 'deleteMineMsg', comment_id: 'lesson' }],
  [
    'does the same with a system record',
    { system_type: 0, system_action: 'deleteMineMsg', comment_id: 'lesson' },
  ],
  ['makes it a question', { system_action: 'updateMsgType', comment_id: 'lesson', type: 1 }],
  ['sends another text under its number', chatRecord('lesson', 'forged')],
  ...(
    ['goods', 'card', 'coupon', 'vote', 'reward', 'redPacket', 'lottery', 'tip', 'livePreview'] as const
  ).map((kind): [string, object] => [
    `forges a message of the kind ${kind}`,
    { ...chatRecord('forged'), content_type: ChatKind[kind] },
  ]),
  [
    'sends a message with a number that nobody can write down',
    { ...chatRecord('odd'), comment_id: { toString: 'odd' } },
  ],
  ['sends a drawing as a picture', { ...chatRecord('drawn', drawing), content_type: ChatKind.picture }],
  ['writes a text that is one once it is quoted', chatRecord('drawn', JSON.stringify(drawing))],
  ['forges a notice of a red packet', { ...chatRecord('forged'), content_type: 99 }],
];

// The teacher speaks first, so that the records aimed at `lesson` find something to change. His
// own message is not among what his connections hear, hence the empty list.
test.each(SILENT_RECORDS)('nobody hears of it when a viewer %s', async (_what, record) => {
  const live = await openLive();
  await live.teacherSays('lesson');
  await live.say(record);
  expect(await live.heard()).toEqual([]);
  expect(await live.history()).toContain('lesson');
  live.close();
});

const HARMLESS: [what: string, check: (live: OpenLive) => Promise<void>][] = [
  [
    'takes back his own message',
    async (live) => {
      await live.say(chatRecord('own'));
      // Must follow the message itself, as there would be nothing to take back otherwise. The
      // expected record has a `system_type` that the program didn't send.
      await live.say({ system_action: 'deleteMineMsg', comment_id: 'own' });
      const { user_id } = live;
      expect(await live.heard()).toContainEqual({
        system_type: 0,
        system_action: 'deleteMineMsg',
        comment_id: 'own',
        user_id,
      });
      expect(await live.history()).not.toContain('own');
    },
  ],
  [
    'floods the talk',
    async (live) => {
      // Three hundred messages on two roads are 600 sends. Since `heard` adds up two listeners,
      // fewer than 300 records means fewer than 150 for each on average. That `heard` returns at
      // all shows that the teacher still gets a word in.
      const texts = Array.from({ length: 300 }, (_, number) => chatRecord(`flood${number}`));
      await Promise.all(texts.map(live.say));
      expect((await live.heard()).length).toBeLessThan(300);
    },
  ],
  [
    'fills the stored talk',
    async (live) => {
      // The server's own array, not a copy got by a request: pushing to it fills the history
      // without spending any budget.
      const { chat } = platform.cloud.services.world.data.lives.live_1!.studio!;
      const before = chat.map(({ comment_id }) => comment_id);
      const flood = { ...chat[0]!, user_type: 0, user_id: live.user_id, type: 1 };
      while (chat.length < 5000) chat.push({ ...flood, comment_id: `flood${chat.length}` });
      await live.teacherSays('more');
      // With 5000 stored, one more has to push something out. The length stays 5000 and all of
      // `before` is still there, so it was one of the viewer's messages that gave way.
      const kept = chat.map(({ comment_id }) => comment_id);
      expect(kept).toHaveLength(5000);
      expect(kept).toEqual(expect.arrayContaining([...before, 'more']));
    },
  ],
  [
    'asks for cameras before the live, and for a screen that is only tried out',
    async ({ user_id }) => {
      // `wants` gathers what the teacher's client is asked to send, `told` what the program learns
      // of the teacher's devices.
      const wants: object[] = [];
      const told: object[] = [];
      const teacher = await enterMediaRoom(signed(TEACHER), ROOM, (event, { kind, on }) => {
        if (event === 'want') wants.push({ [kind]: on });
      });
      const program = await enterMediaRoom(signed(user_id), ROOM, (event, { audio, video, sub }) => {
        if (event === 'entered' || event === 'state') told.push({ audio, video, sub });
      });
      // All three are on from the start, so whatever the program isn't told later was held back by
      // the server and not missing at the teacher's.
      await teacher.request('state', { audio: 1, video: 1, sub: 1 });
      const want = () =>
        Promise.all(
          ['audio', 'video', 'sub'].map((kind) => program.request('want', { to: TEACHER, kind, on: true })),
        );
      // Assigning the fields alone tells nobody; `changed` has to follow, and is awaited, before
      // the effects are checked.
      const change = (fields: object) => {
        const { world } = platform.cloud.services;
        Object.assign(world.data.lives.live_1!.studio!, fields);
        return world.changed();
      };
      // The teacher is on stage with camera and microphone, but no live is running yet: neither
      // wishes nor states may pass.
      await change({ stage: { [TEACHER]: { camera_on: 1, mic_on: 1, sort: 1 } } });
      await want();
      expect([wants, told]).toEqual([[], []]);

      // The live begins. Camera and microphone become visible, while the screen still reads 0
      // although the teacher has it on, because the template doesn't show it yet.
      await change({ push: { state: 1, user_id: TEACHER, since: 0 } });
      await expect.poll(() => told).toEqual([{ audio: 1, video: 1, sub: 0 }]);
      await want();
      expect(wants).toEqual([{ audio: true }, { video: true }]);
      // No new wish is sent from here on. The `sub: true` expected below therefore comes from the
      // earlier one, passed on once the template shows the screen. The end of the live then takes
      // back all three.
      await change({ template: { append_stream: '2', append_stream_id: TEACHER } });
      await change({ push: { state: 0, user_id: '', since: 0 } });
      await expect.poll(() => told.at(-1)).toEqual({ audio: 0, video: 0, sub: 0 });
      expect(wants.slice(2)).toEqual([{ sub: true }, { audio: false }, { video: false }, { sub: false }]);
      [teacher, program].forEach((client) => client.close());
    },
  ],
  [
    'puts words into the teacher’s mouth',
    async (live) => {
      await live.teacherSays('lesson');
      const forged = { src_user_id: TEACHER, src_nick_name: 'Teacher', src_msg_content: 'No exam!' };
      // `lesson` exists, `never` doesn't. The first quote comes out with the stored text instead
      // of the forged one, the second without any text; two listeners make four entries.
      for (const src_comment_id of ['lesson', 'never']) {
        await live.say({ ...chatRecord(`on_${src_comment_id}`), ...forged, src_comment_id });
      }
      const quotes = (await live.heard()).map(({ src_msg_content }) => src_msg_content);
      expect(quotes).toEqual(['lesson', undefined, 'lesson', undefined]);
    },
  ],
  [
    'writes more than fits on the others’ pages, in a field that the history has',
    async (live) => {
      const words = 'x'.repeat(5000);
      // The text itself is empty and the 5000 letters stand in the other field. They arrive as
      // `msg_content`, cut to `LONGEST_TEXT`.
      await live.say({ ...chatRecord('long', ''), org_msg_content: words });
      // The address of a picture is longer than that limit as well, but must arrive whole: a cut
      // one would no longer be valid JSON.
      const address = JSON.stringify([{ DownUrl: `http://a/${words}.png` }]);
      await live.say({ ...chatRecord('picture', address), content_type: ChatKind.picture });
      const texts = (await live.heard()).map(({ msg_content }) => msg_content);
      const long = 'x'.repeat(LONGEST_TEXT);
      expect(texts).toEqual([long, address, long, address]);
    },
  ],
  [
    'writes to the other viewers behind the teacher’s back',
    async (live) => {
      const picture = chatRecord(
        'picture',
        [1, 2, 3].map((page) => ({ DownUrl: `http://a/${page}.png` })),
      );
      await live.say({ ...chatRecord('hidden'), is_show: '0' });
      await live.say({ ...picture, content_type: ChatKind.picture, more_info: [{ DownUrl: 'http://b' }] });
      // System records are left out, so that taking back `hidden` further down doesn't add to the
      // count.
      const seen = async () =>
        (await live.heard()).flatMap(({ system_action, is_show, more_info }) =>
          system_action ? [] : [[is_show, more_info ?? '']],
        );
      // Two messages for two listeners make four pairs, each shown and without `more_info`. The
      // same four are expected again at the end, so the reused id has added nothing.
      const each = Array(4).fill([1, '']);
      expect(await seen()).toEqual(each);

      // Teachers have this id already, or remember that it was taken back.
      await live.say(chatRecord('hidden', 'another text'));
      await live.say({ system_action: 'deleteMineMsg', comment_id: 'hidden' });
      await live.say(chatRecord('hidden'));
      expect(await seen()).toEqual(each);
    },
  ],
  [
    'writes to the teacher alone',
    async ({ im }) => {
      const text = { to: TEACHER, conversationType: 'CONV_C2C', payload: { text: 'hi' } } as const;
      await expect(im.sendMessage(im.createTextMessage(text))).rejects.toMatchObject({ code: 10017 });
    },
  ],
  [
    'bears the teacher’s name in a room that belongs to no live, and uses up what a member may say',
    async () => {
      const [teacher, program] = [
        await enterGateway(signed(TEACHER), GROUP),
        await enterGateway({ ...signed(TEACHER), userSig: '' }, 'elsewhere'),
      ];
      const say = ({ send }: typeof teacher) => send({ user_id: TEACHER, ...chatRecord('lesson') });
      // The flood must run into 429 before the teacher speaks. Both use the same user id, so his
      // 200 shows that what is used up elsewhere isn't taken from him.
      const flood = await Promise.all(Array.from({ length: 200 }, () => say(program)));
      expect(flood).toContain(429);
      expect(await say(teacher)).toBe(200);
      [teacher, program].forEach(({ close }) => close());
    },
  ],
  [
    'keeps files on a whiteboard that belongs to no live',
    async ({ user_id }) => {
      const { userSig: signature, ...user } = signed(user_id);
      const board = { ...user, userId: user_id, classId: 'elsewhere', signature };
      const headers = { ...boardHeaders(board), 'content-type': 'image/png' };
      const send = (kind: string, body: string) =>
        fetch(`${boardAddress(board)}/${kind}`, { method: 'POST', headers, body });
      // One path for each way of storing something; the last carries a query, which must not lead
      // past the refusal.
      const kinds = ['records', 'files', 'documents?name=a.pdf'];
      const answers = await Promise.all(kinds.map((kind) => send(kind, 'x')));
      expect(answers.map(({ status }) => status)).toEqual([403, 403, 403]);
    },
  ],
  [
    'fills the disk with files and pictures',
    async ({ user_id, token }) => {
      const { server, appId, userSig } = signed(user_id);
      const names = {
        [FILE_HEADERS.app]: appId,
        [FILE_HEADERS.user]: user_id,
        [FILE_HEADERS.signature]: userSig,
      };
      const post = async (path: string, headers: Record<string, string>) =>
        (await fetch(server + path, { method: 'POST', headers, body: 'x' })).status;
      expect(await post(IM_FILES_PATH, names)).toBe(403);
      // The body `x` is no picture, so a post that is let through ends with 400. The `picture`
      // pace allows 20 at once and one more every 30 seconds, so 30 posts together also meet 429.
      const pictures = Array.from({ length: 30 }, () =>
        post(VIEWER_PICTURES_PATH, { [VIEWER_TOKEN_HEADER]: token }),
      );
      expect(new Set(await Promise.all(pictures))).toEqual(new Set([400, 429]));
    },
  ],
  [
    'fills the disk with the pictures of ever new viewers',
    async ({ token }) => {
      const { rates } = platform.cloud.services;
      // Leaves 1,000,000 of the 2,000,000,000 bytes that viewers of this live share. A picture of
      // 8,000,004 bytes no longer fits, and at 100,000 bytes a second it would take some 70
      // seconds until it did.
      expect(rates.take('guestByte', 'live_1', 1_999_000_000)).toBe(true);
      const post = async (owner: string) => {
        // `latin1` keeps `\x89` a single byte; as UTF-8 it would become two and the file would no
        // longer begin like a PNG.
        const body = Buffer.concat([Buffer.from('\x89PNG', 'latin1'), Buffer.alloc(8_000_000)]);
        const headers = { [VIEWER_TOKEN_HEADER]: owner };
        const { server } = signed(TEACHER);
        return (await fetch(server + VIEWER_PICTURES_PATH, { method: 'POST', headers, body })).status;
      };
      const other = await watch();
      const { token: login } = await platform.login('13800000011');
      // The second viewer is brand new and still gets 507, because the budget belongs to the live
      // and not to the person. Somebody with a login doesn't draw on it.
      expect([await post(token), await post(other.token), await post(login)]).toEqual([507, 507, 200]);
      other.client.close();
    },
  ],
  [
    'announces pictures that never come',
    async ({ token, honest }) => {
      const { rates } = platform.cloud.services;
      // Leaves 10,000,000 bytes. The honest picture of 8,000,004 fits only if announcements cost
      // nothing: a single one of 9,000,000 would leave 1,000,000.
      expect(rates.take('guestByte', 'live_1', 1_990_000_000)).toBe(true);
      const { server } = signed(TEACHER);
      const begin = async () => {
        const headers = { [VIEWER_TOKEN_HEADER]: token, 'content-length': 9_000_000 };
        const announced = request(server + VIEWER_PICTURES_PATH, { method: 'POST', headers });
        // Destroying a request that has no answer yet emits an error, and Node throws an `error`
        // event that nobody listens to.
        announced.on('error', () => {});
        // Writes four bytes of the nine million announced and never ends the request, so the
        // server is left waiting for the rest.
        await new Promise<void>((resolve) => announced.write('\x89PNG', 'latin1', () => resolve()));
        return announced;
      };
      const announced = await Promise.all(Array.from({ length: 5 }, begin));
      await honest.ask('like');
      const headers = { [VIEWER_TOKEN_HEADER]: honest.token };
      const body = Buffer.concat([Buffer.from('\x89PNG', 'latin1'), Buffer.alloc(8_000_000)]);
      const { status } = await fetch(server + VIEWER_PICTURES_PATH, { method: 'POST', headers, body });
      expect(status).toBe(200);
      for (const one of announced) one.destroy();
    },
  ],
  [
    'takes his token for a login',
    async ({ token }) => {
      const command = 'user/qv.big_class.user.courseware_list';
      expect(await platform.guest.ask(command, {}, { token })).toMatchObject({ code: 401 });
    },
  ],
  [
    'comes and goes',
    async ({ im, teacher, user_id }) => {
      for (let count = 0; count < 10; count += 1) {
        await im.quitGroup(GROUP);
        await im.joinGroup({ groupID: GROUP, type: 'GRP_AVCHATROOM' });
      }
      // The teacher entered before the program, so he was told of its first entry. The ten rounds
      // of leaving and joining must add no further notice.
      const joined = teacher.received.filter(
        ({ payload }) =>
          'userIDList' in payload &&
          payload.operationType === GroupTip.joined &&
          payload.userIDList.includes(user_id),
      );
      expect(joined).toHaveLength(1);
    },
  ],
  [
    'presses “like” and asks to come on stage all the time',
    async (live) => {
      platform.cloud.services.world.data.lives.live_1!.studio!.connect_switch = 1;
      const acts = Array.from({ length: 100 }, () => ['like', 'apply', 'withdraw']).flat();
      // Refused requests may reject, which is expected here; `Promise.all` would stop at the first
      // of them.
      await Promise.allSettled(acts.map((act) => live.ask(act, {})));
      // Called for its waiting only: after it, the notices that the 300 requests caused have had
      // time to reach the teacher. The `stage` pace lets 20 through at once, which stays below 30.
      await live.heard();
      expect(live.teacher.received.length).toBeLessThan(30);
    },
  ],
  [
    'has the history read to him all the time',
    async ({ ask, honest }) => {
      const answers = Array.from({ length: 2000 }, () => ask('history', undefined, { lasts: true }));
      let isOver = false;
      // Not awaited, so that the honest viewer asks while the 2000 answers are still due. `isOver`
      // must still be false when his answer comes, or he has waited behind them all.
      void Promise.allSettled(answers).then(() => (isOver = true));
      await honest.ask('like');
      expect(isOver).toBe(false);
    },
  ],
  [
    'offers audio/video connections all the time',
    async ({ user_id }) => {
      const { world } = platform.cloud.services;
      const { studio } = world.data.lives.live_1!;
      studio!.stage = { [TEACHER]: { camera_on: 1, mic_on: 1, sort: 1 } };
      studio!.push = { state: 1, user_id: TEACHER, since: 0 };
      await world.changed();
      let signals = 0;
      const teacher = await enterMediaRoom(signed(TEACHER), ROOM, (event) => {
        if (event === 'signal') signals += 1;
      });
      await teacher.request('state', { audio: 1, video: 1, sub: 0 });
      const program = await enterMediaRoom(signed(user_id), ROOM);
      // `Array.from` passes the index as the second argument, so each of the 600 offers is for a
      // new connection.
      const offer = (_: unknown, connection: number) =>
        program.request('signal', { to: TEACHER, connection });
      await Promise.allSettled(Array.from({ length: 600 }, offer));
      // The answer comes on the teacher's own connection, after the signals sent to it before, so
      // the count is settled by then. The `link` pace allows 30 at once and 2 a second: 60 would
      // take 15 seconds.
      await teacher.request('ping');
      expect(signals).toBeGreaterThan(0);
      expect(signals).toBeLessThan(60);
      for (const client of [teacher, program]) client.close();
    },
  ],
];

test.each(HARMLESS)('a live goes on when a viewer %s', async (_what, check) => {
  const live = await openLive();
  await check(live);
  live.close();
});

// The loop uses up the burst of 1000: `queue` with a longest wait of 0 gives 0 while a whole turn
// is left, then `Infinity`, which ends the loop without taking a turn.
test('whoever comes while a program makes up new viewers all the time waits in line', async () => {
  // All that a whole school may bring at once.
  while (platform.cloud.services.rates.queue('newcomer', '127.0.0.1', 0) === 0);
  const start = performance.now();
  // Not awaited until the end, so these ten stand in line before the one who is measured.
  const crowd = Array.from({ length: 10 }, watch);
  await expect(watch()).resolves.toMatchObject({ viewer: { user_id: expect.stringMatching(/^u_/) } });
  // Turns come back at 20 a second, 50 ms each. With half a turn left over, ten newcomers bring
  // the budget to -9.5, and the eleventh waits (1 + 9.5) / 20 s = 525 ms. The limit of 400 leaves
  // room for what fills up meanwhile.
  expect(performance.now() - start).toBeGreaterThan(400);
  for (const { client } of await Promise.all(crowd)) client.close();
});

test('of ever new viewers only those are kept who watch or have said something', async () => {
  const live = await openLive();
  const [quiet, talker] = [await watch(), await watch()];
  const { services } = platform.cloud;
  const im = await enterGroups(signed(talker.viewer.user_id), GROUP);
  await im.say(GROUP, JSON.stringify(chatRecord('said')));
  for (const { client } of [quiet, talker]) client.close();
  const isKnown = ({ token }: { token: string }) => services.world.sessionOwner(token) !== '';
  // The server notices a closed connection a little later. Until then the quiet viewer still
  // counts as watching and would rightly be kept.
  await expect
    .poll(() => services.world.data.lives.live_1!.studio!.viewers[quiet.viewer.user_id]?.online)
    .toBe(false);
  // Works on the platform's own services but is called directly, so 5000 guests appear at once
  // without connections or waiting in line.
  const { identify } = createGuestList(services);
  for (let count = 0; count < 5000; count += 1) identify({});
  // `quiet` has left without a word and is forgotten, `talker` has left but said something, and
  // the viewer of `live` is still watching.
  expect([quiet, talker, live].map(isKnown)).toEqual([false, true, true]);
  expect(Object.keys(services.world.data.people).length).toBeLessThan(2500);
  void im.client.logout();
  live.close();
});

test('a school’s viewers all come at once, and a phone comes back again and again', async () => {
  // Five hundred stay below the burst of 1000 newcomers for one address, so nobody has to wait.
  const school = await Promise.all(Array.from({ length: 500 }, watch));
  const people = new Set(school.map(({ viewer }) => viewer.user_id));
  expect(people.size).toBe(500);
  const studio = platform.cloud.services.world.data.lives.live_1!.studio!;
  // Copies the number as it stands now, while `studio.views` is read anew after the loop.
  const { views } = studio;
  for (let count = 0; count < 10; count += 1) {
    school[0]!.client.close();
    // Hands over the token of the last visit, so the phone returns as the same viewer and the
    // views don't grow.
    school[0] = await watchLive(platform.cloud.origin, 'live_1', school[0]!.token);
  }
  expect(studio.views).toBe(views);
  for (const { client } of school) client.close();
});
