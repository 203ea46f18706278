// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { LessonRecord, RoleCode } from '@common/records';
import { toast } from '@foundation/ui';
import { refusal, startEntrance, type Answers } from '../../testing/entrance';
import { lessonRecord } from '../../testing/records';
import { mergeLessonRoles } from './lesson-records';
import { useLessonEnter } from './use-lesson-enter';

// The waits before a room opens and the countdown of a dialog are tested by moving a fake clock.
beforeEach(() => void vi.useFakeTimers());
// Toasts are closed and their remaining timers run while the clock is still fake, so that no text
// of one test is left in the document for the next.
afterEach(async () => {
  toast.closeAll();
  await vi.runAllTimersAsync();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const DEVICE = 'check_machine_notice';
const ACCOUNT = 'account.judge';
const BEFORE_TIME = 'user.get_lesson_before_time';
/**
 * The server counts in seconds: 31 minutes become 1860.
 */
const minutes = (count: number) => ({ before_time: count * 60 });

/**
 * The records are merged as the lists do it, so several records of one lesson with different roles
 * act as a single lesson with several roles.
 */
function start(records: LessonRecord[], answers: Answers = {}, settings = {}) {
  const entrance = startEntrance(answers, settings);
  const lesson = mergeLessonRoles(records)[0]!;
  const { enterClassRoom } = entrance.enter(() => useLessonEnter(() => lesson));
  return {
    ...entrance,
    // After 900 milliseconds a tip or dialog is on screen, but a room that may open has not been
    // asked for yet.
    async press() {
      enterClassRoom();
      await vi.advanceTimersByTimeAsync(900);
    },
    /** A button in an open dialog. */
    async choose(text: string) {
      // Labels are included because an option can be clicked through its label. A button that
      // shows no text is found by its title.
      const buttons = [
        ...document.querySelectorAll<HTMLElement>('[role=dialog] button, [role=dialog] label'),
      ];
      buttons.find((button) => button.textContent?.includes(text) || button.title === text)!.click();
      await vi.advanceTimersByTimeAsync(900);
    },
    // Counts the requests to create the window, not windows: nothing in these tests makes one
    // appear.
    opened: () => entrance.shell.sent.filter(({ channel }) => channel === 'createBigClass').length,
  };
}

// The last column is the text that must appear. Where it is empty the lesson has to open.
test.each<[string, Partial<LessonRecord>, Answers, string]>([
  ['a teacher in class', {}, {}, ''],
  [
    'a teacher whose shop has not paid',
    {},
    { [ACCOUNT]: () => Promise.reject(refusal(5, '请续费')) },
    '请续费',
  ],
  ['an assistant, whom nothing holds up', { role: 2 }, { [ACCOUNT]: () => Promise.reject(refusal(5)) }, ''],
  [
    'a student 31 minutes ahead',
    { role: 1, lesson_state: 0 },
    { [BEFORE_TIME]: () => minutes(31) },
    '30分钟',
  ],
  ['a student 29 minutes ahead', { role: 1, lesson_state: 0 }, { [BEFORE_TIME]: () => minutes(29) }, ''],
  ['a student of a lesson without a time', { role: 1 }, { [BEFORE_TIME]: () => ({}) }, ''],
  [
    'a student who is refused',
    { role: 1 },
    { [BEFORE_TIME]: () => Promise.reject(refusal(403, '已退课')) },
    '已退课',
  ],
  [
    'a finished lesson that keeps no replay',
    { lesson_state: 2, is_close_loop: 1, play_url: 'x' },
    {},
    '暂无回放',
  ],
  ['a replay that is being made', { lesson_state: 2 }, {}, '正在生成'],
  ['a replay', { lesson_state: 2, play_url: 'x' }, {}, ''],
  [
    'a replay that was made after the list had come',
    { lesson_state: 2 },
    { 'lesson.user.list.calendar': () => ({ '2026-03-09': [lessonRecord({ play_url: 'x' })] }) },
    '',
  ],
])('entering: %s', async (_name, fields, answers, tip) => {
  const { press, opened, shell } = start([lessonRecord(fields)], answers);
  await press();
  // An empty tip is contained in any text, so for those rows the checks further down decide.
  expect(document.body.textContent).toContain(tip);
  // The room is asked for between 900 and 1100 milliseconds after the press, which is why the
  // count is still zero here and is read again 200 milliseconds later.
  expect(opened()).toBe(0);
  await vi.advanceTimersByTimeAsync(200);
  expect(opened()).toBe(tip ? 0 : 1);
  // The role is written only when a room really opens; after a refusal the setting stays
  // untouched.
  expect(shell.settings.role).toBe(tip ? undefined : (fields.role ?? 0));
});

/**
 * The role is spread last, so the given fields cannot override it and the two records always
 * differ in it.
 */
const inTwoRoles = (fields: Partial<LessonRecord> = {}) =>
  ([0, 1] as RoleCode[]).map((role) => lessonRecord({ lesson_state: 0, ...minutes(31), ...fields, role }));

test('who has several roles chooses one, and its rules hold', async () => {
  const { press, choose, opened, asked, shell } = start(inTwoRoles(), { [BEFORE_TIME]: () => minutes(31) });
  await press();
  await choose('我是学员');
  // Two seconds are well past the moment at which a permitted room would open, so a count of zero
  // means refusal.
  await vi.advanceTimersByTimeAsync(2000);
  expect(opened()).toBe(0);

  await press();
  await choose('关闭');
  // The account is asked for teachers only. Neither the student's attempt nor the closed dialog
  // may cause that request.
  expect(asked(ACCOUNT)).toHaveLength(0);

  await press();
  await choose('我是讲师');
  await vi.advanceTimersByTimeAsync(1000);
  expect(opened()).toBe(1);
  // The stored lesson carries the chosen role, while `roles` still lists both.
  expect(JSON.parse(shell.settings.bigClass!)).toMatchObject({ id: '1001', role: 0, roles: [0, 1] });
});

// The records start 1860 seconds ahead. After a minute 1800 or less remain, which is within the
// half hour, so the hint has to vanish while the dialog stays open.
test('students are let in while the question for the role is open', async () => {
  const { press } = start(inTwoRoles());
  await press();
  expect(document.body.textContent).toContain('课前30分钟内才能');
  await vi.advanceTimersByTimeAsync(60_000);
  expect(document.body.textContent).not.toContain('课前30分钟内才能');
});

// No choice is made in this test, so a dialog that asked for the role would keep the count at
// zero.
test('a replay opens without a question for the role', async () => {
  const { press, opened } = start(inTwoRoles({ lesson_state: 2, play_url: 'x' }));
  await press();
  await vi.advanceTimersByTimeAsync(1000);
  expect(opened()).toBe(1);
});

// The calendar lists the same class twice on that day. The first record has another start time and
// is passed over. The second has a new id but the same class, title and time, so `withReplay`
// takes its ids and its replay.
test('a replay opens from a list that is older than the next time of its lesson', async () => {
  const over = { lesson_state: 2 } as const;
  const listed = [
    lessonRecord({ lesson_state: 0, start_time: '2026-03-09 11:00:00' }),
    lessonRecord({ ...over, id: '900001', lesson_id: '900001', room_id: '99000011', play_url: 'x' }),
  ];
  const answer = { 'lesson.user.list.calendar': () => ({ '2026-03-09': listed }) };
  const { press, opened, shell } = start([lessonRecord({ ...over, play_url: 'x' })], answer);
  await press();
  await vi.advanceTimersByTimeAsync(1000);
  expect(opened()).toBe(1);
  expect(JSON.parse(shell.settings.bigClass!)).toMatchObject({ id: '900001', play_url: 'x' });
});

// The first visit ends at the help page. In the second the reminder is switched off and the user
// goes on. The third must open without asking the server about the machine, so two device requests
// stand against two openings.
test('a weak machine is told of until the user has had enough', async () => {
  const verdict = { need_weak_alert: 1, can_enter_live: 1, help_center_url: 'https://help.example/' };
  const { press, choose, opened, asked, shell } = start([lessonRecord()], { [DEVICE]: () => verdict });
  await press();
  await choose('查看设备要求');
  expect(shell.sent).toContainEqual({ to: 0, channel: 'openExternal', values: [verdict.help_center_url] });
  expect(opened()).toBe(0);

  await press();
  // This only sets the option; the dialog stays open until one of its buttons is chosen.
  await choose('不再提醒');
  await choose('继续使用');
  // The request was sent but no window reports back, so after half a minute a failure message
  // appears. The next press must work again.
  await vi.advanceTimersByTimeAsync(32_000);
  // The window has not come.
  expect([opened(), document.body.textContent?.includes('打开失败')]).toEqual([1, true]);

  await press();
  await vi.advanceTimersByTimeAsync(1000);
  expect(asked(DEVICE)).toHaveLength(2);
  expect(opened()).toBe(2);
});

// The test begins with role 0 and opens the room as 2. Fetching the account afterwards must not
// put another role in its place.
test('a room keeps the role that it was opened with, whenever the account answers', async () => {
  const { press, services, shell } = start([lessonRecord({ role: 2 })], {}, { role: 0 });
  await press();
  await vi.advanceTimersByTimeAsync(1000);
  await services.user.getUserInfo();
  expect(shell.settings.role).toBe(2);
});

// Every press sets up its own `useLessonEnter`, so what holds back the second lesson cannot live
// inside a single call. The stored lesson is what the room reads, and a later press must not
// replace it.
test('a room keeps the lesson that it was opened for, on its way and while it is open', async () => {
  const entrance = startEntrance();
  const { settings, sendSync } = entrance.shell;
  const press = async (id: string) => {
    const lesson = mergeLessonRoles([lessonRecord({ id })])[0]!;
    entrance.enter(() => useLessonEnter(() => lesson)).enterClassRoom();
    await vi.advanceTimersByTimeAsync(1500);
    return JSON.parse(settings.bigClass!).id;
  };
  expect(await press('first')).toBe('first');
  expect(await press('second')).toBe('first');
  // From here on the shell reports the room as open. Other questions still go to the earlier
  // function.
  entrance.shell.sendSync = (channel, ...values) =>
    channel === 'windowInfo' && values[0] === 'bigClass' ? true : sendSync(channel, ...values);
  expect(await press('third')).toBe('first');
  // Three presses lead to one request: the second is stopped while the window is on its way, the
  // third because it is there.
  expect(entrance.shell.sent.filter(({ channel }) => channel === 'createBigClass')).toHaveLength(1);
});
