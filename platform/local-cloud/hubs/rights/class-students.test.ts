/*
 * Runs a teacher and a student of one class against a running test platform and checks what the
 * server accepts from the student: on the whiteboard, in sound and video, in the discussion and
 * its gateway copy, in sharing and in uploads. One platform serves the whole run; before each test
 * it is reset, the board cleared and both people logged in anew. Many requests are written by
 * hand, and their effect is mostly read from the other side: from what the teacher receives or the
 * server has stored.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { useNodeSockets } from '../../../../tests/support/hub-server';
import { enterGroups, type ImMember } from '../../../../tests/support/im-member';
import { enterGateway, enterMediaRoom } from '../../../../tests/support/signalling-members';
import type { AvPushes } from '../../../av-engine/wire';
import { FILE_HEADERS, IM_FILES_PATH } from '../../../im/wire';
import { boardAddress, boardHeaders } from '../../../whiteboard/sync/history';
import { newInstance } from '../../../whiteboard/ownership';
import { BIG_CLASS_APP_ID } from '../../app-ids';
import { startTestPlatform, type TestPlatform, type TestUser } from '../../test-platform';

/** A student whose client sends what ours never would, and the ordinary use beside it. */

const ROOM = '901001';
const LESSON = { lesson_id: '1001' };

/**
 * One person as the different services know him: http is his ordinary login, while id and sign are
 * those of the class, which the whiteboard, media room, gateway and uploads ask for. The IM
 * connection is already in the group.
 */
interface Person {
  id: string;
  sign: string;
  http: TestUser;
  im: ImMember;
}

/**
 * Set by the hooks, with the two people replaced before each test; whatever uses them has to read
 * them while a test runs, not while the tests are being collected.
 */
let platform: TestPlatform;
let teacher: Person;
let student: Person;
beforeAll(async () => {
  useNodeSockets();
  platform = await startTestPlatform();
});
afterAll(() => platform.close());
// Both orders are awaited before anybody logs in, so that ids, signatures and group entries come
// from the state after the reset.
beforeEach(async () => {
  await platform.hook('reset', {});
  await platform.hook('board', { do: 'clear', classId: ROOM });
  teacher = await enter('13800000001');
  student = await enter('13800000011');
});
// The platform outlives the test, so connections left open would still be in the group when the
// next one starts.
afterEach(() => Promise.all([teacher, student].map(({ im }) => im.client.logout())));

async function enter(phone: string): Promise<Person> {
  const http = await platform.login(phone);
  // The login by phone knows the person; the id and signature for this class come from here.
  const { self } = await http.get('base/qv.big_class.initialize', LESSON);
  const { user_id: id, sign } = self;
  const account = { server: platform.cloud.origin, appId: BIG_CLASS_APP_ID, userId: id, userSig: sign };
  return { id, sign, http, im: await enterGroups(account, ROOM) };
}
const signed = ({ id, sign }: Person) => ({
  server: platform.cloud.origin,
  appId: BIG_CLASS_APP_ID,
  userId: id,
  userSig: sign,
});
/**
 * An order that the teacher gives about the student. The given fields come last and so win over
 * the lesson and user id set here.
 */
const order = (path: string, fields: object) =>
  teacher.http.get(`manage/qv.big_class.${path}`, { ...LESSON, user_id: student.id, ...fields });

/* Whiteboard */

async function write(
  { id, sign }: Person,
  ...changes: { instance: string; action: object; clock?: number }[]
) {
  const access = {
    server: platform.cloud.origin,
    classId: ROOM,
    appId: BIG_CLASS_APP_ID,
    userId: id,
    signature: sign,
  };
  // Numbers start at 1 in each call, so a second call with the same instance would use number 1
  // again. A test that writes several times needs a new instance for each call. The clock is left
  // out altogether unless a change names one.
  const records = changes.map(({ instance, action, clock }, index) => ({
    seq: [instance, index + 1],
    value: { boardId: '#DEFAULT', actions: [action], ...(clock === undefined ? {} : { clock }) },
  }));
  const body = JSON.stringify({ records });
  // The answer isn't looked at: whether a change was taken shows in what stored returns
  // afterwards.
  await fetch(`${boardAddress(access)}/records`, { method: 'POST', headers: boardHeaders(access), body });
}
const at = { x: 1, y: 1 };
/**
 * The element's name holds the instance that it belongs to, so line(other, 2) made by the student
 * claims to be the teacher's second line.
 */
const line = (instance: string, number = 1) => {
  return { action: 3, el: `${instance}.${number}`, shape: 4, from: at, endPoint: at, w: 50, c: '#f00' };
};
/**
 * Reduces the board to the action numbers of its records, in order: one line gives [3], a line and
 * a picture [3, 5].
 */
const stored = async () =>
  (await platform.hook(`board?classId=${ROOM}`)).records.map(({ value }: any) => value.actions[0].action);

// Each row holds a name, a function that makes the student's change, and the action numbers
// expected on the board. The first 3 is the teacher's own line, so [3] alone means that the change
// was refused. The changes are functions because the table is read before the platform runs and
// the instances exist.
test.each([
  ['his own line', (own: string) => ({ instance: own, action: line(own) }), [3, 3]],
  [
    'a jump of the clock',
    (own: string) => ({ instance: own, action: line(own), clock: Number.MAX_SAFE_INTEGER }),
    [3],
  ],
  [
    "the teacher's line hidden",
    (own: string, other: string) => ({ instance: own, action: { action: 7, els: [`${other}.1`] } }),
    [3],
  ],
  [
    "the teacher's next line",
    (own: string, other: string) => ({ instance: own, action: line(other, 2) }),
    [3],
  ],
  [
    "the teacher's next number",
    (own: string, other: string) => ({ instance: other, action: line(own) }),
    [3],
  ],
  [
    'a picture at a server that would learn who is here',
    (own: string) => ({
      instance: own,
      action: { action: 5, el: `${own}.1`, at, size: { w: 9, h: 9 }, url: 'http://tracker.test/a.png' },
    }),
    [3],
  ],
  [
    'a drawing (SVG) at this server',
    (own: string) => {
      // The right server isn't enough: the row with a.png differs from this one in the file's
      // ending and is taken.
      const url = `${platform.cloud.origin}/local/board/${ROOM}/files/a.svg`;
      return { instance: own, action: { action: 5, el: `${own}.1`, at, size: { w: 9, h: 9 }, url } };
    },
    [3],
  ],
  [
    'a drawing in its address',
    (own: string) => {
      // Such an address asks no server for anything, and yet it is refused for the drawing that it
      // holds.
      const url = 'data:image/svg+xml,<svg/>';
      return { instance: own, action: { action: 5, el: `${own}.1`, at, size: { w: 9, h: 9 }, url } };
    },
    [3],
  ],
  [
    'a picture at this server',
    (own: string) => {
      // The counterpart of the refused pictures, which shows that those rows don't fail because of
      // the action or its other fields.
      const url = `${platform.cloud.origin}/local/board/${ROOM}/files/a.png`;
      return { instance: own, action: { action: 5, el: `${own}.1`, at, size: { w: 9, h: 9 }, url } };
    },
    [3, 5],
  ],
  [
    'an endless text',
    (own: string) => ({ instance: own, action: { ...line(own), c: 'x'.repeat(1e6) } }),
    [3],
  ],
  [
    'a page',
    (own: string) => ({ instance: own, action: { action: 101, fid: '#DEFAULT', id: 'a#DEFAULT' } }),
    [3],
  ],
] as const)('a student with the right to draw writes on the board: %s', async (_what, change, expected) => {
  const [own, other] = [newInstance(student.id), newInstance(teacher.id)];
  await write(teacher, { instance: other, action: line(other) });
  // With the right to draw given first, a refusal can come only from the change itself. The
  // endless text, for one, has a million characters where mayChange lets a record have 8000.
  await order('student.board', { is_forbid_board: 0 });
  await write(student, change(own, other));
  expect(await stored()).toEqual(expected);
});

test('without the right nobody draws; what was drawn just before or after it changed is kept', async () => {
  const own = newInstance(student.id);
  // The number in front gives each drawing an instance of its own, as write starts at 1 each time;
  // the element keeps the student's instance and counts up.
  const draw = (number: number) => write(student, { instance: `${number}${own}`, action: line(own, number) });
  await draw(1);
  expect(await stored()).toEqual([]);
  await order('student.board', { is_forbid_board: 0 });
  // Nothing was written in between: the first line had been held back, and giving the right
  // brought it onto the board.
  expect(await stored()).toEqual([3]);
  await order('student.board', { is_forbid_board: 1 });
  // Drawn after the right was taken, but so soon that it still counts as made while he had it.
  await draw(2);
  expect(await stored()).toEqual([3, 3]);
  // Moves the world's clock, which mayDraw reads, instead of waiting. By then the right has been
  // gone too long, and the third line doesn't appear.
  platform.cloud.services.world.moveClock(20_000);
  await draw(3);
  expect(await stored()).toEqual([3, 3]);
});

/* Sound and pictures */

test('a student is seen and heard as the class allows, without sending anything anew', async () => {
  const states: object[] = [];
  // User id and music are taken out, so that a state can be compared by its three switches alone.
  const watch = (event: string, { userId: _id, music: _music, ...state }: AvPushes['state']) =>
    event === 'state' && states.push(state);
  const clients = [
    await enterMediaRoom(signed(teacher), ROOM, watch),
    await enterMediaRoom(signed(student), ROOM),
  ];
  // The student asks for everything once and sends nothing more. What the teacher sees change
  // below comes from the class's orders.
  await clients[1]!.request('state', { audio: 1, video: 1, sub: 1 });
  // Compares the latest state and tries again until it fits, since events arrive after the order
  // has been answered. Before the first event everything counts as off.
  const last = async (audio: 0 | 1, video: 0 | 1, sub: 0 | 1) =>
    vi.waitFor(() => expect(states.at(-1) ?? { audio: 0, video: 0, sub: 0 }).toEqual({ audio, video, sub }));

  await last(0, 0, 0);
  await order('student_platform.state', { state: 1 });
  await last(1, 1, 0);
  await order('student.microphone', { is_forbid_microphone: 1, is_all: 1 });
  await last(0, 1, 0);
  // The student asks for his own microphone back. The answer is 1, and the next state still has no
  // sound.
  const unmute = { ...LESSON, user_id: student.id, is_forbid_microphone: 0 };
  expect((await student.http.ask('manage/qv.big_class.student.microphone', unmute)).code).toBe(1);
  // The turn in a share switches on sub alone: the sound stays off. Leaving the platform
  // afterwards takes the video but not sub.
  const turn = { ...LESSON, is_multi_share: 2, puppet_id: student.id, controller_id: teacher.id };
  await teacher.http.get('tools/qv.big_class.tools.multi_screen_store', turn);
  await last(0, 1, 1);
  await order('student_platform.state', { state: 0 });
  await last(0, 0, 1);
  clients.forEach((client) => client.close());
});

test('who switches his sound on and off all the time is followed now and then, and to the end', async () => {
  let changes = 0;
  let audio: number | undefined;
  const hearer = await enterMediaRoom(signed(teacher), ROOM, (event, data) => {
    if (event !== 'state') return;
    changes += 1;
    ({ audio } = data);
  });
  await order('student_platform.state', { state: 1 });
  const speaker = await enterMediaRoom(signed(student), ROOM);
  // Even numbers switch on and odd ones off. The last of the 201 is number 200, so the sound ends
  // switched on.
  const turn = (_: unknown, number: number) => speaker.request('state', { audio: (number + 1) % 2 });
  await Promise.all(Array.from({ length: 201 }, turn));
  // The switches come at once and reach the hearer as fewer than 25 changes. The last state must
  // not get lost in this, so the next line waits for it.
  expect(changes).toBeLessThan(25);
  await vi.waitFor(() => expect(audio).toBe(1), 3000);
  [hearer, speaker].forEach((client) => client.close());
});

test('who asks for a picture in ever new sizes, or names new addresses all the time, hardly keeps its sender busy', async () => {
  const heard = { want: 0, signal: 0 };
  let width = 0;
  // Counts what reaches the sender of the picture and keeps the width last asked for.
  const publisher = await enterMediaRoom(signed(teacher), ROOM, (event, data) => {
    if (event === 'want' || event === 'signal') heard[event] += 1;
    if (event === 'want') ({ width } = data);
  });
  const watcher = await enterMediaRoom(signed(student), ROOM);
  const ask = (op: string, fields: object) => watcher.request(op, { to: teacher.id, ...fields });
  // Widths run from 1 to 200, so the final one can be told from those that may be skipped on the
  // way.
  const sizes = Array.from({ length: 200 }, (_, size) =>
    ask('want', { kind: 'video', on: true, width: size + 1 }),
  );
  await Promise.all(sizes);
  await vi.waitFor(() => expect(width).toBe(200), 3000);
  // Some of these requests may be refused; allSettled waits for the whole flood where all would
  // end at the first refusal.
  await Promise.allSettled(
    Array.from({ length: 1000 }, () => ask('signal', { connection: 1, candidate: {} })),
  );
  // Of 200 wishes fewer than 25 arrive, as only the latest size matters; of 1000 signals fewer
  // than 700.
  expect(heard.want).toBeLessThan(25);
  expect(heard.signal).toBeLessThan(700);
  [publisher, watcher].forEach((client) => client.close());
});

/* Discussion */

test('messages bear the name in the list, and a muted student writes to nobody and into no history', async () => {
  // The student gives himself another name, but the teacher should see the one from the members'
  // list, which the server puts in.
  await student.im.client.updateMyProfile({ nick: '林晓雯' });
  await student.im.say(ROOM, 'Hello');
  await order('student.forbid_words', { is_forbid_word: 1 });
  await expect(student.im.say(ROOM, 'muted')).rejects.toMatchObject({ code: 10017 });
  // A single name also shows that the muted text didn't arrive, as that would have added a second
  // one.
  expect(teacher.im.received.flatMap(({ nick, type }) => (type === 'TIMTextElem' ? nick : []))).toEqual([
    '王子涵',
  ]);

  // The request comes from the student whoever is named as author, and the author's id stands in
  // the message's id. Saving under the teacher's id is therefore a forgery.
  const save = async (realId: string, msg_content: string, author = student) =>
    (
      await student.http.ask('message/qv.big_class.student_discuss_msg.save', {
        ...LESSON,
        msg_id: `1001-${author.id}-${realId}`,
        msg_content,
      })
    ).code;
  // The first is refused because he is muted, the second because of the author, each with its own
  // code.
  expect([await save('a', 'muted'), await save('a', 'forged', teacher)]).toEqual([1, 403]);
  await order('student.forbid_words', { is_forbid_word: 0 });
  // Another cloud's messages pass this server by.
  expect(await save('a', 'later')).toBe(0);
  const { list } = await teacher.http.get('message/qv.big_class.discuss_msg.list', LESSON);
  // Newest first. "Hello" was never saved by a request: the server took it into the history when
  // it passed through the IM.
  expect(list.map(({ content }: { content: string }) => content)).toEqual(['later', 'Hello']);
});

test('a quote says what was said, live and in the history, and who quotes something else quotes nothing', async () => {
  // The teacher listens on the gateway and the student writes there, beside their IM connections.
  const [hearer, writer] = [
    await enterGateway(signed(teacher), ROOM),
    await enterGateway(signed(student), ROOM),
  ];
  await teacher.im.say(ROOM, 'Read <page> 3');
  const { ID } = student.im.received.at(-1)!;
  // The author is right but the words and the name are not, so the server has to replace them with
  // those of the message itself.
  const forged = {
    content: 'Look!',
    srcContent: 'No homework',
    srcUserName: 'Teacher',
    srcUserId: teacher.id,
  };
  const target = { to: ROOM, conversationType: 'CONV_GROUP' } as const;
  // The first id names the teacher's message, the second one that doesn't exist. Each round sends
  // one message through the IM and two through the gateway: a rich one and a plain text. That
  // makes two to hear there and four here.
  for (const srcId of [ID, `${teacher.id}-1-never`]) {
    const data = JSON.stringify({ ...forged, srcId });
    const payload = { data, description: '27', extension: 'custom-system-message' };
    await student.im.client.sendMessage(student.im.client.createCustomMessage({ ...target, payload }));
    // The quote stands beside the payload as well, where a reader could take it for the message's
    // own; those fields have to go.
    const record = {
      userId: student.id,
      toId: ROOM,
      id: `${student.id}-1-${srcId.slice(-5)}`,
      ...forged,
      srcId,
    };
    await writer.send({ ...record, type: 27, payload });
    await writer.send({ ...record, id: `${record.id}text`, type: 1 });
  }
  // Reduces a message to whether it quotes something and what the quoted words are.
  const quoteOf = ({ srcId, srcContent }: any) => [Boolean(srcId), srcContent];
  const heard = teacher.im.received.flatMap(({ type, payload }) =>
    type === 'TIMCustomElem' ? [quoteOf(JSON.parse(payload.data))] : [],
  );
  await vi.waitFor(() => expect(hearer.heard.filter(({ userId }) => userId === student.id)).toHaveLength(4));
  const copies = hearer.heard
    .filter(({ userId }) => userId === student.id)
    .map(({ payload, ...record }) => quoteOf(payload ? JSON.parse(payload.data) : record));
  // The sent "<page>" comes back with its brackets escaped, because the quote is taken from the
  // history and not from the sender.
  const [truth, nothing] = [
    [true, 'Read &lt;page&gt; 3'],
    [false, undefined],
  ];
  expect(heard).toEqual([truth, nothing]);
  // In the order of sending: the rich copy with the known id keeps its quote, the text beside it
  // loses it, and both copies with the unknown id have none.
  expect(copies).toEqual([truth, nothing, nothing, nothing]);
  const { list } = await teacher.http.get('message/qv.big_class.discuss_msg.list', LESSON);
  const kept = list.map(({ src_msg_content }: { src_msg_content: string }) => src_msg_content);
  // Messages without a quote are kept with an empty one, the others with the true words.
  expect(new Set(kept)).toEqual(new Set(['', 'Read &lt;page&gt; 3']));
  [hearer, writer].forEach(({ close }) => close());
});

// Each row gives an address and whether it passes. Capitals and a query don't harm a photo, while
// ".png" after the # doesn't make a picture of an SVG: what counts is the file that the path
// names.
test.each([
  ['a photo', 'http://a/b.JPG?width=1&height=1', true],
  ['a drawing that can freeze every page', 'http://a/b.svg#.png', false],
  ['one in its address', 'data:image/svg+xml,<svg/>', false],
])('%s reaches the others and the history: %s', async (_what, content, isTaken) => {
  const [hearer, writer] = [
    await enterGateway(signed(teacher), ROOM),
    await enterGateway(signed(student), ROOM),
  ];
  const allContent = [{ type: 101, content, name: 'a.png' }];
  // The list travels as JSON text or as a plain list; a check that knew one form would let the
  // other through.
  const forms = [JSON.stringify(allContent), allContent];
  for (const form of forms) {
    const data = JSON.stringify({ content: '', allContent: form });
    const payload = { data, description: '27', extension: 'custom-system-message' };
    const message = { to: ROOM, conversationType: 'CONV_GROUP', payload } as const;
    // A refusal is expected in some rows and is swallowed here; what counts is whether the teacher
    // has received something.
    await student.im.client.sendMessage(student.im.client.createCustomMessage(message)).catch(() => {});
    await writer.send({ userId: student.id, toId: ROOM, id: `${student.id}-1-b`, type: 27, payload });
  }
  const save = async ({ http, id }: Person) => {
    const message = { ...LESSON, msg_id: `1001-${id}-c`, msg_content: JSON.stringify(allContent) };
    return (await http.ask('message/qv.big_class.student_discuss_msg.save', message)).code;
  };
  // The teacher's copy is stored in each row, since this check concerns students alone.
  expect([await save(student), await save(teacher)]).toEqual([isTaken ? 0 : 400, 0]);
  // Sent after the student's messages, this one marks the end: once it is heard, a message still
  // absent was refused and isn't merely late.
  await hearer.send({ userId: teacher.id, type: 1, content: 'last' });
  await vi.waitFor(() => expect(hearer.heard.at(-1)).toMatchObject({ content: 'last' }));
  const isHis = ({ userId }: { userId?: string }) => userId === student.id;
  expect(teacher.im.received.some(({ type }) => type === 'TIMCustomElem')).toBe(isTaken);
  expect(hearer.heard.some(isHis)).toBe(isTaken);
  const { list } = await teacher.http.get('message/qv.big_class.discuss_msg.list', LESSON);
  expect(list.some(isHis)).toBe(isTaken);
  [hearer, writer].forEach(({ close }) => close());
});

test('the same holds for the copies on the gateway', async () => {
  const [hearer, writer] = [
    await enterGateway(signed(teacher), ROOM),
    await enterGateway(signed(student), ROOM),
  ];
  // This name differs from the one in the members' list, which the hearer gets instead.
  const record = { type: 1, userId: student.id, nick: '林晓雯', content: 'Hello' };
  expect(await writer.send(record)).toBe(200);
  // A record has to bear the id of the person who sends it.
  expect(await writer.send({ ...record, userId: teacher.id })).toBe(403);
  expect(await writer.send({ ...record, content: 'x'.repeat(100_000) })).toBe(500);
  await order('student.forbid_words', { is_forbid_word: 1 });
  expect(await writer.send(record)).toBe(403);
  // Being muted concerns the kinds that the discussion shows; this kind isn't among them and still
  // passes.
  expect(await writer.send({ ...record, type: 5 })).toBe(200);
  // Of the five records two arrive, the first text and the one of type 5, so the refused ones went
  // to nobody.
  await vi.waitFor(() => expect(hearer.heard).toHaveLength(2));
  expect(hearer.heard[0]).toMatchObject({ userId: student.id, nick: '王子涵', content: 'Hello' });
  [hearer, writer].forEach(({ close }) => close());
});

test('a flood ends at its sender; what a break has held back passes, and drawings have more room', async () => {
  // All 300 go out at once, and each outcome is either "sent" or the error's code, so that one
  // refusal doesn't end the test.
  const outcomes = await Promise.all(
    Array.from({ length: 300 }, (_, number) =>
      student.im.say(ROOM, String(number)).then(
        () => 'sent',
        ({ code }) => code,
      ),
    ),
  );
  const sent = outcomes.filter((outcome) => outcome === 'sent').length;
  // At least 100 must pass, which leaves room for what piled up during a break, yet fewer than 150
  // of the 300.
  expect(sent).toBeGreaterThanOrEqual(100);
  expect(sent).toBeLessThan(150);
  expect(outcomes.at(-1)).toBe(10023);

  const target = { to: ROOM, conversationType: 'CONV_GROUP' } as const;
  // The extension marks these as board data, for which the limit is higher: all 300 must pass, as
  // Promise.all would fail at the first refusal.
  const payload = { data: '{}', description: '', extension: 'TXWhiteBoardExt' };
  const drawings = Array.from({ length: 300 }, () =>
    student.im.client.sendMessage(student.im.client.createCustomMessage({ ...target, payload })),
  );
  await Promise.all(drawings);
  // The data stay tiny and the description is long, because the size counts over the whole
  // payload.
  const long = { ...payload, description: 'x'.repeat(50_000) };
  const message = student.im.client.createCustomMessage({ ...target, payload: long });
  await expect(student.im.client.sendMessage(message)).rejects.toMatchObject({ code: 80001 });
});

/* Sharing */

test('a student stores his own answer in a share, and no share of his own', async () => {
  const store = (person: Person, fields: object) =>
    person.http.ask('tools/qv.big_class.tools.multi_screen_store', { ...LESSON, ...fields });
  const detail = () => teacher.http.get('tools/qv.big_class.tools.multi_screen_get', LESSON);
  const forged = {
    is_multi_share: 2,
    puppet_id: student.id,
    controller_id: student.id,
    current_switch_status: 1,
  };
  // The request is answered with 0 although nothing is stored, so the share itself has to be read
  // to see that none began.
  expect((await store(student, forged)).code).toBe(0);
  expect(await detail()).toEqual({ is_multi_share: 0 });

  // The teacher opens a share with the student in it. The student then tries to end it and to name
  // himself controller, beside giving his answer: his switch status and is_allow_control are
  // taken, the other two fields stay the teacher's.
  await store(teacher, { ...forged, controller_id: teacher.id, current_switch_status: 2 });
  await store(student, { ...forged, is_multi_share: 0, is_allow_control: 1 });
  expect(await detail()).toMatchObject({
    is_multi_share: 2,
    controller_id: teacher.id,
    current_switch_status: 1,
    is_allow_control: 1,
  });
  // The end of a share has to name its controller. The wrong name comes first and leaves the share
  // open; the right one then closes it.
  for (const [controller_id, is_multi_share] of [
    ['somebody else', 2],
    [teacher.id, 0],
  ]) {
    await store(teacher, { is_multi_share: 0, controller_id });
    expect(await detail()).toMatchObject({ is_multi_share });
  }

  const single = async (is_multi_share: number) =>
    (await student.http.ask('tools/qv.big_class.tools.single_screen_set', { ...LESSON, is_multi_share }))
      .code;
  // A student may end a single share but not begin one.
  expect([await single(1), await single(0)]).toEqual([403, 0]);
});

/* Videos and files */

test('a student enlarges no video over the board, and sends no file that is larger than a drawing', async () => {
  const enlarge = async ({ http }: Person) =>
    (
      await http.ask('manage/qv.big_class.student_board.state_new', {
        ...LESSON,
        user_id: student.id,
        state: 1,
      })
    ).code;
  // The student is on the platform before either asks, and both send the same request, so the two
  // answers differ only by who asks.
  await order('student_platform.state', { state: 1 });
  expect([await enlarge(student), await enlarge(teacher)]).toEqual([403, 0]);

  const upload = async ({ id, sign }: Person, body: string) => {
    const headers = {
      [FILE_HEADERS.app]: BIG_CLASS_APP_ID,
      [FILE_HEADERS.user]: id,
      [FILE_HEADERS.signature]: sign,
    };
    return (await fetch(`${platform.cloud.origin}${IM_FILES_PATH}`, { method: 'POST', headers, body }))
      .status;
  };
  const long = 'x'.repeat(1e6);
  // The same million characters are too much from the student and fine from the teacher; the limit
  // depends on the person.
  expect([await upload(student, 'x'), await upload(student, long), await upload(teacher, long)]).toEqual([
    200, 413, 200,
  ]);
  // Boards load what the file says.
  const actions = [{ action: 5, url: 'data:image/svg+xml,<svg/>' }];
  // Text within text, as some clients write it, so the server has to unpack it twice to find the
  // picture. The file is small, which leaves its content as the reason for the refusal.
  expect(await upload(student, JSON.stringify(JSON.stringify({ value: { actions } })))).toBe(415);
});

/* Pictures from a phone */

test('only an address that the own dialog has shown takes pictures for it, and only while its owner may draw', async () => {
  const { createHash } = await import('node:crypto');
  // The word joins the signature's part before the first dot with a SHA-256 of the whole, so the
  // address shows that its maker has the signature without containing it in full.
  const proof = (sign: string) => `${sign.split('.')[0]}.${createHash('sha256').update(sign).digest('hex')}`;
  const open = async (word: string, userId = 'u_t1', method = 'GET') => {
    const query = new URLSearchParams({ lessonId: '1001', userId, word });
    return (await fetch(`${platform.cloud.origin}/big_class/qrCodeUploadImage?${query}`, { method })).status;
  };
  // The proof has to fit the person named in the address: the student's, used with the teacher's
  // id, finds nothing.
  expect([await open(proof(teacher.sign)), await open(proof(student.sign)), await open('')]).toEqual([
    200, 404, 404,
  ]);
  // The id here is the person's own and not that of his membership in the class, which the other
  // services use.
  const send = () => open(proof(student.sign), 'u_s1', 'POST');
  // The proof is right, so the refusal comes from the missing right to draw.
  expect(await send()).toBe(403);
  // Once he may draw, the same request gets past that check: the answer turns from 403 to 400.
  await order('student.board', { is_forbid_board: 0 });
  // There is no picture in it.
  expect(await send()).toBe(400);
});
