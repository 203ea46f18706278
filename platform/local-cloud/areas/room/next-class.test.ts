/*
 * Checks on a running test platform what happens between one holding of a class and the next: when
 * a forgotten class ends, that board, chat and mutes of the old one don't reach the new one, and
 * that waiting members learn the new times. The helpers act as a teacher's page, and the clock is
 * moved by a hook instead of waiting. Both tests share one platform, so the second resets it
 * first.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { boardAddress, boardHeaders } from '../../../whiteboard/sync/history';
import { BIG_CLASS_APP_ID } from '../../app-ids';
import { enterGateway } from '../../../../tests/support/signalling-members';
import { mockMessenger, startTestPlatform, type TestPlatform, type TestUser } from '../../test-platform';

const LESSON = { lesson_id: '1001' };
const ROOM = '901001';

const messenger = mockMessenger();
let platform: TestPlatform;
let teacher: TestUser;
beforeAll(async () => {
  platform = await startTestPlatform({ extraModules: [messenger.module] });
  teacher = await platform.login('13800000001');
});
afterAll(() => platform.close());

const initialize = () => teacher.get('base/qv.big_class.initialize', LESSON);
const lessons = () => Object.values(platform.cloud.services.world.data.lessons);
/**
 * The hook takes seconds; the tests count in minutes.
 */
const pass = (minutes: number) => platform.hook('clock', { seconds: minutes * 60 });

/** Asks for the board's records, or stores one; as a page that knows the given history. */
async function askBoard(history: string, line?: string) {
  // initialize also lets the teacher appear in the class again, which matters to the test of a
  // class left alone.
  const { user_id: userId, sign: signature } = (await initialize()).self;
  const access = { server: platform.cloud.origin, classId: ROOM, appId: BIG_CLASS_APP_ID, userId, signature };
  const at = { x: 1, y: 1 };
  const action = { action: 3, el: `${line}.1`, shape: 4, from: at, endPoint: at, w: 50, c: '#f00' };
  // Line "a" gives the element "a.1" and the sequence ["a", 1], so different lines never collide.
  const record = { seq: [line, 1], value: { boardId: '#DEFAULT', actions: [action] } };
  const store = { method: 'POST', body: JSON.stringify({ records: [record] }) };
  // An empty history leaves the query out, as for a page that knows none yet.
  const address = `${boardAddress(access)}/records${history && `?history=${history}`}`;
  // Without a line nothing is spread in, and the request stays a plain GET.
  const response = await fetch(address, { headers: boardHeaders(access), ...(line && store) });
  const { code, records, history: name } = await response.json();
  return { status: response.status, code, name, count: records?.length };
}

/** Writes to the members that the message gateway reaches; as a page of the given class. */
async function openTalk(class_no: number) {
  // The class number is chosen by the test, so that a page of a past class can be played, too.
  const { user_id: userId, sign: userSig } = (await initialize()).self;
  const user = { server: platform.cloud.origin, appId: BIG_CLASS_APP_ID, userId, userSig };
  const { send, heard, close } = await enterGateway(user, ROOM, class_no);
  return { say: () => send({ userId, type: 1, msg: { text: 'Hello' } }), heard, close };
}

test('a class that nobody has ended ends two hours late, and the next one takes nothing of it', async () => {
  // Begun by the teacher and never ended by him, so the class may run on after its planned end.
  await teacher.get('manage/qv.big_class.lesson.state', { ...LESSON, lesson_state: 1 });
  const first = (await initialize()).self.class_no;
  const talk = await openTalk(first);
  expect(await talk.say()).toBe(200);
  const { name } = await askBoard('');
  // Leaves one record on the board, which the next class must not show.
  await askBoard(name, 'a');
  messenger.gone(BIG_CLASS_APP_ID, ROOM, 'lt_1001_t1');
  // 189 minutes, just short of two hours after the planned end: the class still runs and its board
  // still answers.
  await pass(69 + 120);
  const stateNow = () => lessons().find(({ id }) => id === LESSON.lesson_id)!.state;
  expect([stateNow(), (await askBoard(name)).count]).toEqual([1, 1]);

  // Needed a second time, because askBoard has just brought the teacher back through initialize.
  messenger.gone(BIG_CLASS_APP_ID, ROOM, 'lt_1001_t1');
  await pass(2);
  await vi.waitFor(() => expect(messenger.sent.at(-1)?.data).toEqual({ stateType: 'class_over' }));
  await pass(1);
  await vi.waitFor(async () => {
    // Each attempt moves the clock by another minute, until the minutely pass has given the lesson
    // its next time.
    await pass(1);
    expect(stateNow()).toBe(0);
  });
  // A computer that has slept until now.
  const former = { status: 410, code: 410, count: undefined, name: undefined };
  // Reading and storing under the old history are both refused, and the reply names no new
  // history.
  expect([await askBoard(name), await askBoard(name, 'b')]).toEqual([former, former]);
  const mute = { ...LESSON, user_id: '', is_all: 1, is_forbid_word: 1 };
  const say = (class_no: number) =>
    teacher.ask('manage/qv.big_class.student.forbid_words', { ...mute, class_no });
  // A mute meant for the class that is over is refused.
  expect(await say(first)).toMatchObject({ code: 1, msg: '本节课已结束' });
  const { class_no, global_forbid_words } = (await initialize()).self;
  // The switch is read before the second mute, so its 0 shows that the refused one changed
  // nothing; the same request with the new number goes through.
  expect([global_forbid_words, (await say(class_no)).code]).toEqual([0, 0]);
  // Pages of the last class stay open, and come back after a break.
  const [next, returned] = [await openTalk(class_no), await openTalk(first)];
  // Only the page of the new class may speak. The old number fails both for a connection kept open
  // and for one made anew.
  expect([await next.say(), await talk.say(), await returned.say()]).toEqual([200, 500, 500]);
  // The new page hears its own message, the old one has just the Hello from its own class, and the
  // returned one nothing.
  expect([next, talk, returned].map(({ heard }) => heard.length)).toEqual([1, 1, 0]);
  for (const { close } of [next, talk, returned]) close();
  // A page that knows no history gets the new board, without the record "a".
  expect(await askBoard('')).toMatchObject({ status: 200, count: 0 });
  await teacher.get('manage/qv.big_class.lesson.state', { ...LESSON, lesson_state: 1 });
});

test('members who wait for a class that nobody begins learn its next time', async () => {
  await platform.hook('reset', {});
  // Puts the teacher into the class without beginning it, since the lesson is not running.
  await initialize();
  // Drops what the first test has sent, so that only messages of this one can match.
  messenger.sent.length = 0;
  // Just past the planned end of a class that nobody has begun.
  await pass(71);
  // In seconds: the next class starts in 10 minutes and ends in 70, so it lasts an hour.
  const times = { isUpdateStartTime: 1, beforeTime: 600, endTime: 4200 };
  await vi.waitFor(() =>
    expect(messenger.sent.filter(({ groupId }) => groupId === ROOM).map(({ data }) => data)).toContainEqual(
      expect.objectContaining(times),
    ),
  );
});
