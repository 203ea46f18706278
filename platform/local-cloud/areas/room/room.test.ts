/*
 * Tests the classroom routes from the outside, as a teacher, an assistant and two students of one
 * class. They share a single platform that is reset before each test, with a mock messenger that
 * records what is sent and can report a member as gone. Time is shifted by a variable which the
 * platform's clock reads on each call. Where no route leads to a needed state, tests change the
 * world's data directly, after a request has made sure that it is there.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { mockMessenger, startTestPlatform, type TestPlatform, type TestUser } from '../../test-platform';

const LESSON = { app_id: 'demoshop', lesson_id: '1001' };
/**
 * Member ids of class 1001, in the same order as the phones that sign in below.
 */
const [TEACHER, ASSISTANT, STUDENT, OTHER] = ['lt_1001_t1', 'la_1001_a1', 'lu_1001_s1', 'lu_1001_s2'];

const messenger = mockMessenger();
let platform: TestPlatform;
let [teacher, assistant, student, other]: TestUser[] = [];
/**
 * Milliseconds added to the real time. The platform reads it through a function, so a new value
 * takes effect at once.
 */
let ahead = 0;
/**
 * Gives the whole answer with its code, for tests of refusals, while `get` hands back the data
 * alone. Fields given by a test come last and so win over the class's own.
 */
const ask = (user: TestUser | undefined, path: string, fields = {}) =>
  user!.ask(path, { ...LESSON, ...fields });
const get = (user: TestUser | undefined, path: string, fields = {}) =>
  user!.get(path, { ...LESSON, ...fields });
const users = () => get(teacher, 'user/qv.big_class.user.list');

beforeAll(async () => {
  platform = await startTestPlatform({ extraModules: [messenger.module], now: () => Date.now() + ahead });
  const phones = ['13800000001', '13800000003', '13800000011', '13800000012'];
  // Promise.all keeps the order of the phones, which decides who is who.
  [teacher, assistant, student, other] = await Promise.all(phones.map(platform.login));
});
afterAll(() => platform.close());
beforeEach(async () => {
  await platform.hook('reset', {});
  // Emptied in place, because the messenger goes on filling this same array. It comes after the
  // reset so that nothing sent by that is left over.
  messenger.sent.length = 0;
  ahead = 0;
});

test('whoever enters gets an own record with a good signature, and counts as present until gone', async () => {
  const {
    self,
    teacher: first,
    before_time,
  } = await get(assistant, 'base/qv.big_class.initialize', {
    terminal_type: 2,
  });
  expect(self).toMatchObject({
    user_id: ASSISTANT,
    role: 2,
    is_assistant: 1,
    terminal_type: 2,
    lesson_state: 0,
  });
  expect(first).toMatchObject({ user_id: TEACHER, role: 0, on_platform: 1 });
  expect(before_time).toBeGreaterThan(590);
  const { signatures } = platform.cloud.services;
  expect(signatures.verify(String(self.SDKAPPID), self.user_id, self.sign)).toBe(true);

  expect(await users()).toMatchObject({ online_user_ids: [ASSISTANT], online_teacher_ids: [TEACHER] });
  // His last page, which lost its connection before he came.
  messenger.gone('1400100001', '901001', ASSISTANT!, false);
  // That page didn't leave but lost its connection, and he has entered within the grace period, so
  // he stays.
  expect((await users()).online_user_ids).toEqual([ASSISTANT]);
  // Without the last argument it counts as a real departure, which takes effect at once.
  messenger.gone('1400100001', '901001', ASSISTANT!);
  expect((await users()).online_user_ids).toEqual([]);
  // A single notice: the lost connection before it must not have sent one.
  expect(messenger.sent).toEqual([
    { groupId: '901001', kind: 'notice', data: { stateType: 'is_online', userId: ASSISTANT } },
  ]);
});

// The same account teaches class 1003 and is also a student in it, with a member id for each role.
test('somebody with two roles enters in the one that was chosen', async () => {
  const enter = async (role: string) =>
    (await teacher!.get('base/qv.big_class.initialize', { lesson_id: '1003' }, { role })).self.user_id;
  expect([await enter('0'), await enter('1')]).toEqual(['lt_1003_t1', 'lu_1003_t1']);
});

test.each([
  ['class state', 'manage/qv.big_class.lesson.state', { lesson_state: 1 }],
  ['mute all', 'manage/qv.big_class.student.microphone', { user_id: '', is_forbid_microphone: 1, is_all: 1 }],
  ["another one's camera", 'manage/qv.big_class.student.camera', { user_id: OTHER, is_forbid_camera: 0 }],
  ['own podium place', 'manage/qv.big_class.student_platform.state', { user_id: STUDENT, state: 1 }],
  ['own pen', 'manage/qv.big_class.student.board', { user_id: STUDENT, is_forbid_board: 0 }],
  ['a tool', 'tools/qv.big_class.tools.add', { tools_type: 2 }],
  ["a tool's place", 'tools/qv.big_class.tools.cache', { tools_type: 6, action: 0, cache_data: '{}' }],
  ['a name that leads elsewhere', 'manage/qv.big_class.student.camera', { user_id: '__proto__' }],
])('a student may not change: %s', async (_name, path, fields) => {
  // Either refusal will do: no right to it, or no such thing. '__proto__' is among the ids because
  // a plain lookup in an object would find its prototype instead of a member.
  expect([403, 404]).toContain((await ask(student, path, fields)).code);
});

test('a student has a new name only while the teacher allows it', async () => {
  const fields = { lesson_user_id: STUDENT, nickname: 'Li' };
  const answers = [];
  // Off first, then on. The stored name is compared as well as the code, so a refusal that renames
  // all the same would show.
  for (const isAllowed of [0, 1]) {
    await get(teacher, 'manage/qv.big_class.update_nickname_switch', { switch: isAllowed });
    const { code } = await ask(student, 'manage/qv.big_class.update_nickname', fields);
    answers.push([code, (await users()).user_data[STUDENT!].user_name === 'Li']);
  }
  expect(answers).toEqual([
    [7, false],
    [0, true],
  ]);
});

test('a student takes no name of the teaching side, however it is written, but keeps his own', async () => {
  await get(teacher, 'manage/qv.big_class.update_nickname_switch', { switch: 1 });
  // Also tells whether the refusal speaks of the teaching side, since code 7 is used for other bad
  // names too. Without an id it is the student who is renamed.
  const rename = async (user: TestUser | undefined, nickname: string, lesson_user_id = STUDENT) => {
    const fields = { lesson_user_id, nickname };
    const { code, msg } = await ask(user, 'manage/qv.big_class.update_nickname', fields);
    return [code, msg.includes('老师或助教')];
  };
  // The teacher now has a nickname that differs from her name in the class, and both have to be
  // refused below.
  await rename(teacher, 'Ms Lin', TEACHER);
  const taken = [7, true];
  // The names vary letter case, spaces, invisible characters, writing direction and titles before
  // or after the name, in simplified and traditional characters.
  for (const name of [
    'MS LIN',
    '林晓雯',
    ' 林 晓雯',
    '林\u200b晓\u202e雯',
    '林晓雯\u3164',
    '陈佳',
    '林晓雯老师',
    '陈佳（助教）老师',
    '林晓雯老師',
    'Teacher 林晓雯',
  ])
    expect(await rename(student, name)).toEqual(taken);
  // Nothing visible is left of this name, so it is refused, but not as a name of the teaching
  // side.
  expect(await rename(student, '\u200b')).toEqual([7, false]);
  // Part of a name, a title alone and a title with another name are free. The 32 emoji have a
  // length of 64 in UTF-16 units and still pass.
  for (const name of ['林晓', '老师', '小林老师', '😀'.repeat(32)])
    expect(await rename(student, name)).toEqual([0, false]);

  // The teacher gives the student a name he couldn't take himself; after that he may keep it when
  // he sends it again.
  expect(await rename(teacher, '陈佳')).toEqual([0, false]);
  expect(await rename(student, '陈佳')).toEqual([0, false]);
  // The name is now that of his own account, so he may use it although the teacher has the same
  // one. With a title added it is refused again.
  platform.cloud.services.world.data.people.un_s1!.nickname = '林晓雯';
  expect(await rename(student, '林晓雯')).toEqual([0, false]);
  expect(await rename(student, '林晓雯老师')).toEqual(taken);
});

test('outsiders and forged tokens stay out', async () => {
  // The student belongs to class 1002 as well, which shows that the next refusal is about the
  // person and not the class.
  expect((await student!.ask('base/qv.big_class.initialize', { lesson_id: '1002' })).code).toBe(0);
  expect((await other!.ask('base/qv.big_class.initialize', { lesson_id: '1002' })).code).toBe(403);
  expect((await ask(platform.guest, 'base/qv.big_class.initialize', { token: 'forged' })).code).toBe(401);
});

test('a class is open to students from half an hour before it on, but for the list of its documents', async () => {
  const lesson = platform.cloud.services.world.data.lessons['1003']!;
  // Codes come in a fixed order: entering, chat, then the two lists of documents.
  const codesOf = async (user: TestUser | undefined, query = {}) => {
    const paths = ['base/qv.big_class.initialize', 'message/qv.big_class.discuss_msg.list'];
    const lists = ['courseware/qv.big_class.class.list_ware', 'user/qv.big_class.user.courseware_list'];
    const answers = [...paths, ...lists].map((path) => user!.ask(path, { lesson_id: lesson.id }, query));
    return (await Promise.all(answers)).map(({ code }) => code);
  };
  const early = await student!.ask('base/qv.big_class.initialize', { lesson_id: lesson.id });
  expect([early.msg, early.data]).toEqual(['开课前30分钟内可进入教室', {}]);
  expect(await codesOf(student)).toEqual([403, 403, 403, 403]);
  // Here he teaches, too.
  expect(await codesOf(teacher, { role: '1' })).toEqual([0, 0, 0, 0]);

  // Exactly half an hour ahead when set, so it is just inside the limit when the requests arrive.
  lesson.start_at = Date.now() + 30 * 60_000;
  expect(await codesOf(student)).toEqual([0, 0, 403, 403]);
  // The start is an hour away again, but the class is in state 2, and that alone keeps it open.
  Object.assign(lesson, { state: 2, start_at: Date.now() + 60 * 60_000 });
  expect(await codesOf(student)).toEqual([0, 0, 403, 403]);
});

/** As if they had entered. */
async function bringIn(...ids: string[]): Promise<void> {
  // The request comes first, since the room is then read without a check.
  await users();
  const { members } = platform.cloud.services.world.data.lessons['1001']!.room!;
  // Sets the flag alone, so no timer is started that would later count them as gone.
  for (const id of ids) members[id]!.is_online = 1;
}

test('the podium has as many places as the class; whoever leaves keeps one until it is needed', async () => {
  const move = (id: string, state: number) =>
    ask(teacher, 'manage/qv.big_class.student_platform.state', { user_id: id, state });
  // Muted beforehand, so that going up can be seen to open the camera but not the microphone.
  await get(teacher, 'manage/qv.big_class.student.microphone', {
    is_forbid_microphone: 1,
    is_all: 1,
    user_id: '',
  });
  const ids = [1, 2, 3, 4, 5, 6, 7].map((number) => `lu_1001_s${number}`);
  await bringIn(...ids);
  const codes = [];
  for (const id of ids) codes.push((await move(id, 1)).code);
  // Six places and seven students: the last is refused while the six others are all present.
  expect(codes).toEqual([0, 0, 0, 0, 0, 0, 1]);
  messenger.gone('1400100001', '901001', ids[0]!);
  // Being absent is not enough to lose a place.
  expect((await users()).platform_user_ids).toContain(ids[0]);
  await move(ids[6]!, 1);

  const { platform_user_ids, user_data } = await users();
  // The first student has made room, and the newcomer stands last in the order.
  expect(platform_user_ids).toEqual(ids.slice(1));
  expect(user_data[ids[6]!]).toMatchObject({ is_forbid_camera: 0, is_forbid_microphone: 1, on_platform: 1 });
  expect(user_data[ids[0]!]).toMatchObject({ is_forbid_camera: 1, on_platform: 0 });
});

test('an only place that two give away at once has one new owner', async () => {
  const swap = async (user: TestUser | undefined, after_user_id: string) => {
    const fields = { before_user_id: STUDENT, after_user_id };
    return (await ask(user, 'manage/qv.big_class.student_platform.one', fields)).code;
  };
  // With this setting the podium has one place.
  platform.cloud.services.world.data.lessons['1001']!.platform_user = 0;
  await bringIn(STUDENT!, OTHER!, 'lu_1001_s3');
  await get(teacher, 'manage/qv.big_class.student_platform.state', { user_id: STUDENT, state: 1 });
  // The first swap succeeds. The second finds the student already down and the place held by
  // someone present, so it fails with 1. The third asks for what is already so and succeeds
  // without a change.
  const codes = [
    await swap(teacher, OTHER!),
    await swap(assistant, 'lu_1001_s3'),
    await swap(teacher, OTHER!),
  ];
  expect([codes, (await users()).platform_user_ids]).toEqual([[0, 1, 0], [OTHER]]);
});

test('a class begins once, can be prolonged, and is over for good', async () => {
  const state = (lesson_state: number) => ask(teacher, 'manage/qv.big_class.lesson.state', { lesson_state });
  const { data: begun } = await state(1);
  ahead = 60_000;
  // A minute later the same start gives the same times, so a repeated request doesn't begin the
  // class anew.
  expect((await state(1)).data).toEqual(begun);
  await get(assistant, 'manage/qv.big_class.lesson.set_delay', { delay_time: 1800 });
  const { self } = await get(student, 'course/qv.big_class.lesson.flush');
  expect(self).toMatchObject({ lesson_state: 1, actual_start_time: begun.actual_start_time });
  // The delay is sent in seconds: 1800 of them are 1,800,000 milliseconds.
  expect(Date.parse(self.stop_time) - Date.parse(begun.stop_time)).toBe(1_800_000);

  // Lists go on showing the planned times of a class that ended early.
  expect((await state(2)).data.stop_time).toBe(self.stop_time);
  // After the end neither a new start nor a test before class is accepted.
  expect((await state(1)).code).toBe(1002);
  expect((await ask(teacher, 'manage/qv.big_class.lesson.before_test')).code).toBe(1002);
});

test('the clock warns, and ends a class that cannot be prolonged any more', async () => {
  const lesson = platform.cloud.services.world.data.lessons['1001']!;
  const kinds = () => messenger.sent.map(({ data }) => data);
  // A tenth of a second more than five minutes, so the tip is due soon enough for the real timers
  // of this test.
  lesson.stop_at = Date.now() + 300_100;
  await get(teacher, 'manage/qv.big_class.lesson.state', { lesson_state: 1 });
  await vi.waitFor(() => expect(kinds()).toEqual([{ stateType: 'delay_tips', delayTimes: 2 }]));

  // Prolonged by a colleague at the moment in which somebody declines, it goes on without an answer.
  const prolong = (left: number) => {
    // The half hour is taken off first because the request adds it again, which leaves exactly
    // `left` milliseconds to go.
    lesson.stop_at = Date.now() + left - 1_800_000;
    return get(teacher, 'manage/qv.big_class.lesson.set_delay', { delay_time: 1800 });
  };
  await get(assistant, 'manage/qv.big_class.lesson.set_delay', { delay_time: 0 });
  await prolong(100);
  // Waits past the 100 milliseconds that were left, so an end would have come by now.
  await new Promise((done) => setTimeout(done, 200));
  expect(lesson.state).toBe(1);

  await prolong(300_100);
  await vi.waitFor(() => expect(kinds().at(-1)).toEqual({ stateType: 'ends_soon' }));
  // Again for whoever has come since.
  Object.assign(lesson.room!, { delays_left: 1 });
  const before = kinds().length;
  await prolong(240_100);
  // Only what was sent since is compared, because the same notice is already in the list.
  await vi.waitFor(() => expect(kinds().slice(before)).toEqual([{ stateType: 'ends_soon' }]));
  Object.assign(lesson.room!, { delays_left: 1 });
  await prolong(100);
  await vi.waitFor(() => expect(kinds().at(-1)).toEqual({ stateType: 'class_over' }));
  // With its last delay used, the class ends by itself when the time is up.
  expect(lesson.state).toBe(2);
});

test('the first answer wins the race, and the others see who it was', async () => {
  const { unique_key: key } = await get(teacher, 'tools/qv.big_class.tools.add', { tools_type: 2 });
  // The assistant has opened it as well before the teacher starts.
  await get(assistant, 'tools/qv.big_class.tools.add', { tools_type: 2 });
  const press = async (user?: TestUser) =>
    (await get(user, 'tools/qv.big_class.tools.rob_answer', { key })).is_success;
  // Pressing before the teacher has started the race wins nothing.
  expect(await press(student)).toBe(0);
  await get(teacher, 'tools/qv.big_class.tools.update_state', { tools_type: 2, state: 2, unique_key: key });
  // The array awaits its parts one after the other, so the other student is surely first.
  expect([await press(other), await press(student)]).toEqual([1, 0]);
  const resultOf = (race: string) => ask(assistant, 'tools/qv.big_class.tools.rob_pub_answer', { key: race });
  expect(await resultOf(key)).toMatchObject({ data: { lesson_user_id: OTHER } });
  expect((await resultOf('closed')).code).not.toBe(0);
  const { list } = await get(student, 'tools/qv.big_class.tools.select');
  // States come back from this list as strings, though they are sent as numbers.
  expect(list).toMatchObject([{ tools_type: 2, state: '3', extra_data: { lesson_user_id: OTHER } }]);
});

test('a use of a tool ends by its own key only, and a closed tool cannot be used', async () => {
  const add = async () => (await get(teacher, 'tools/qv.big_class.tools.add', { tools_type: 9 })).unique_key;
  const update = (state: number, unique_key: string) =>
    ask(teacher, 'tools/qv.big_class.tools.update_state', {
      tools_type: 9,
      state,
      unique_key,
      continue_time: 60,
    });
  const isRunning = async () =>
    (await get(student, 'course/qv.big_class.lesson_signin.signinInit')).exist === 1;
  // Adding the tool again gives a new key and makes this one outdated.
  const replaced = await add();
  const key = await add();
  await update(2, key);
  // An end that arrives with the outdated key must not stop the current use.
  await update(3, replaced);
  expect(await isRunning()).toBe(true);
  await update(3, key);
  expect(await isRunning()).toBe(false);
  // State 0 closes the tool, after which its key is unknown and a start gets 404.
  await update(0, key);
  expect((await update(2, key)).code).toBe(404);
});

test('of two sign-ins that begin at the same moment, the one that is stored again goes on', async () => {
  // `update` is declared further down, which works because this runs only after that line.
  const begin = async () => {
    const { unique_key } = await get(teacher, 'tools/qv.big_class.tools.add', { tools_type: 9 });
    await update(2, unique_key);
    return unique_key;
  };
  const update = (state: number, unique_key: string) =>
    get(teacher, 'tools/qv.big_class.tools.update_state', {
      ...{ tools_type: 9, continue_time: 60 },
      ...{ state, unique_key },
    });
  const [first, second] = [await begin(), await begin()];
  // The first one is stored again and so takes over from the second, whose end then has no effect
  // on it.
  await update(2, first);
  await update(3, second);
  const running = await get(student, 'course/qv.big_class.lesson_signin.signinInit');
  expect(running).toMatchObject({ exist: 1, unique_key: first });
});

test('a sign-in counts once, also when it is sent again after the end', async () => {
  const { unique_key } = await get(teacher, 'tools/qv.big_class.tools.add', { tools_type: 9 });
  const update = (state: number) =>
    get(teacher, 'tools/qv.big_class.tools.update_state', {
      ...{ tools_type: 9, continue_time: 60 },
      ...{ state, unique_key },
    });
  const sign = (user?: TestUser) => ask(user, 'course/qv.big_class.lesson_signin.signin', { unique_key });
  await update(2);
  // Sent twice while it runs and once more after the end; the count below must still be 1.
  await sign(student);
  await sign(student);
  await update(3);
  // A repeat from someone already counted succeeds even now, while a first attempt by another
  // student is refused.
  expect((await sign(student)).code).toBe(0);
  expect((await sign(other)).code).not.toBe(0);
  const count = await get(teacher, 'course/qv.big_class.lesson_signin.getSignInUserCount', { unique_key });
  expect(count).toEqual({ count: 1 });
});

test('whoever enters after a random choice is shown it', async () => {
  const { unique_key } = await get(teacher, 'tools/qv.big_class.tools.add', { tools_type: 3 });
  // With one candidate the random choice has a known result.
  const user_list = [{ userId: STUDENT!, userName: '王子涵' }];
  const choice = { user_list, unique_key };
  expect(await get(teacher, 'tools/qv.big_class.tools.choose_rand_user', choice)).toEqual({
    result: user_list[0],
  });
  expect((await get(student, 'tools/qv.big_class.tools.select')).list).toMatchObject([
    {
      tools_type: 3,
      state: '2',
      extra_data: { rand_list: [{ userId: STUDENT }], rand_res: { userId: STUDENT } },
    },
  ]);
});

test('the countdown runs on the server', async () => {
  // State 0 starts the timer with its seconds, 1 pauses it and 2 lets it go on.
  const operate = (state: number, remainder = 0) =>
    get(teacher, 'course/qv.big_class.lesson_timer.operate', { timer_id: 0, state, remainder });
  const timer = () => get(student, 'course/qv.big_class.lesson_timer.get_timer');
  // Before the first start the answer is an empty list and not an object.
  expect(await timer()).toEqual([]);
  await operate(0, 60);
  ahead = 20_000;
  expect(await timer()).toMatchObject({ state: 1, remainder: 40, init_time: 60 });
  await operate(1);
  ahead = 50_000;
  // Paused after 20 seconds with 40 left; the 30 seconds since then don't count.
  expect(await timer()).toMatchObject({ state: 2, remainder: 40 });
  await operate(2);
  ahead = 95_000;
  // It went on at 50 seconds, so 45 have passed since: 40 less 45 is -5, and the time overrun is
  // shown as a negative number.
  expect(await timer()).toMatchObject({ state: 1, remainder: -5 });
});

test('students have a question until its time is over, the teaching side until its results are closed', async () => {
  await get(teacher, 'course/qv.big_class.lesson_question.start', {
    question_id: 'q1',
    question_item: ['A', 'B'],
    right_answer: ['B'],
    online_user_ids: [STUDENT, OTHER],
    question_type: 0,
    left_time: 60,
  });
  // Two answers by the same student, both claiming to be right. The first, a wrong one, is kept
  // and judged by the server.
  for (const answer of [['A'], ['B']]) {
    const fields = { question_id: 'q1', student_id: STUDENT, answer, is_right: 1 };
    await get(student, 'course/qv.big_class.lesson_question.commit', fields);
  }
  const running = () => get(other, 'course/qv.big_class.lesson_question.get_new');
  expect(await running()).toMatchObject({
    answer_items: { A: 1, B: 1 },
    right_answer: ['B'],
    list: [{ user_id: STUDENT, answer: ['A'], is_right: 0 }],
  });
  ahead = 61_000;
  expect(await running()).toEqual({});
  const results = () => get(assistant, 'course/qv.big_class.lesson_question.get_new');
  // After 61 seconds the time used stays at the 60 allowed. Nobody has stopped the question yet,
  // so it is not marked as finished.
  expect(await results()).toMatchObject({ is_finished: 0, time_used: 60, left_time: 0 });
  await get(teacher, 'course/qv.big_class.lesson_question.stop', { question_id: 'q1' });
  expect(await results()).toMatchObject({ is_finished: 1, list: [{ user_id: STUDENT }] });
  // The check stands before each closing, so the second round proves that closing with another
  // question's id left this one alone.
  for (const unique_key of ['q0', 'q1']) {
    expect(await results()).toHaveProperty('question_id');
    const closed = { tools_type: 5, state: 0, unique_key };
    await get(teacher, 'tools/qv.big_class.tools.update_state', closed);
  }
  expect(await results()).toEqual({});
});

test('while all students are muted, one of them can be allowed to write', async () => {
  const mute = (is_forbid_word: number, fields: object) =>
    get(teacher, 'manage/qv.big_class.student.forbid_words', { is_forbid_word, ...fields });
  // The order matters: muting the class writes the flag of each student in it, so the exception
  // has to come afterwards.
  await mute(1, { user_id: '', is_all: 1 });
  await mute(0, { user_id: STUDENT });
  const speak = async (user: TestUser | undefined) =>
    (await ask(user, 'manage/qv.big_class.student.speak')).code;
  expect([await speak(student), await speak(other)]).toEqual([0, 1]);
});

test('chat history pages backwards, over a revoked message too', async () => {
  for (let number = 1; number <= 12; number++) {
    await get(student, 'message/qv.big_class.student_discuss_msg.save', {
      msg_id: `1001-${STUDENT}-m${number}`,
      msg_content: `第${number}句`,
    });
  }
  const list = (fields = {}) =>
    get(teacher, 'message/qv.big_class.discuss_msg.list', { page_size: 10, ...fields });
  const anchor = `1001-${STUDENT}-m3`;
  // A fellow student may not revoke the message; its author does so below.
  expect((await ask(other, 'message/qv.big_class.discuss_msg.msg_revoked', { msg_id: anchor })).code).toBe(
    403,
  );
  await get(student, 'message/qv.big_class.discuss_msg.msg_revoked', { msg_id: anchor });
  const newest = await list();
  // Twelve were sent and the revoked one no longer counts.
  expect(newest.total).toBe(11);
  expect(newest.list[0]).toMatchObject({ content: '第12句', userId: STUDENT, nick: '王子涵' });
  // The revoked third message still marks the place from which the older ones are listed.
  expect((await list({ msg_id: anchor })).list.map(({ content }: any) => content)).toEqual([
    '第2句',
    '第1句',
  ]);
});

test('two rewards of the same moment both count, and one that is asked for again counts once', async () => {
  // The total of 1 that is sent stays the same throughout; with a change id it is the difference
  // that counts.
  const reward = (from: TestUser, change_id: string, difference = 1) =>
    get(from, 'user/qv.big_class.user.reward', { real_user_id: 'u_s1', reward: 1, difference, change_id });
  await reward(teacher, 'a');
  await reward(assistant, 'b');
  await reward(teacher, 'a');
  // The changes 'a' and 'b' add one each, and the second 'a' adds nothing.
  expect((await get(student, 'base/qv.big_class.initialize')).self.reward).toBe(2);
  // Three are taken away from 2: the total goes to 1, then 0, and stays there.
  for (const id of ['c', 'd', 'e']) await reward(teacher, id, -1);
  expect((await get(student, 'base/qv.big_class.initialize')).self.reward).toBe(0);
});

test('a restart keeps the class that is being taught', async () => {
  await get(teacher, 'manage/qv.big_class.lesson.state', { lesson_state: 1 });
  // Without a change id the number sent becomes the total as it is.
  await get(teacher, 'user/qv.big_class.user.reward', { real_user_id: 'u_s1', reward: 3 });
  await platform.restart();
  const { self } = await get(student, 'base/qv.big_class.initialize');
  expect(self).toMatchObject({ lesson_state: 1, reward: 3 });
});
