/*
 * Starts one platform with demo data for all tests and asks its lesson and course routes as a
 * logged-in teacher; the last test logs in another user. The tests compare answers with each
 * other, such as a total with the listed ids, or with ids of the demo data. They share the
 * platform and the teacher, so both must be ready before the first test runs. Where a refusal is
 * expected, the tests use `ask` and read its `code` instead of taking the data from `get`.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTestPlatform, type TestPlatform, type TestUser } from '../test-platform';
import { dayText } from '../world/clock';

let platform: TestPlatform;
let teacher: TestUser;
beforeAll(async () => {
  platform = await startTestPlatform({ demoData: true });
  teacher = await platform.login('13800000001');
});
afterAll(() => platform.close());

const LIST = 'course/qv.big_class.lesson.user.list';

// Every row holds fields that replace the defaults below and a check for the returned records.
// Filter codes differ from record codes: filter 3 must give records with state 1.
test.each([
  ['running ones', { lesson_state: 3 }, (row: any) => row.lesson_state === 1],
  ['finished ones', { lesson_state: 1 }, (row: any) => row.lesson_state === 2],
  [
    'not begun, as assistant',
    { lesson_state: 2, role_state: 3 },
    (row: any) => !row.lesson_state && row.role === 2,
  ],
  ['by lesson title', { search: '追及' }, () => false],
  ['by course title', { search: 'python' }, (row: any) => row.class_title.includes('Python')],
])('lesson filter: %s', async (_name, fields, fits) => {
  const { list, total } = await teacher.get(LIST, {
    role_state: 2,
    lesson_state: 0,
    page: 1,
    pagesize: 1000,
    ...fields,
  });
  // For the title that no lesson has, `fits` is false for any row, so this demands an empty list.
  expect(list.filter((row: any) => !fits(row))).toEqual([]);
  // A lesson gives one record for each role of the person, while `total` counts lessons, so the
  // ids are made unique first.
  expect(new Set(list.map(({ id }: any) => id)).size).toBe(total);
  if (!('search' in fields && fields.search === '追及')) expect(total).toBeGreaterThan(0);
});

test('pages hold whole lessons, and two roles give two records', async () => {
  const page = (number: number) =>
    teacher.get(LIST, { role_state: 2, lesson_state: 0, page: number, pagesize: 7 });
  const [first, second] = [await page(1), await page(2)];
  const ids = [...first.list, ...second.list].map(({ id }) => id);
  // Two pages of 7 lessons make 14 different ids. Pages cut by records would give fewer as soon as
  // a lesson had two roles.
  expect(new Set(ids).size).toBe(14);

  const { lesson } = await teacher.get('course/qv.big_class.lesson.user.class.lesson_list', {
    class_id: '501',
    lesson_state: 0,
  });
  const both = lesson.filter(({ id }: any) => id === '1003').map(({ role }: any) => role);
  expect(both).toEqual([0, 1]);
});

test('the calendar counts what it lists', async () => {
  const today = dayText(Date.now());
  const period = { start_time: today, end_time: today };
  const counts = await teacher.get('course/qv.big_class.lesson.user.list.count', period);
  const { [today]: lessons } = await teacher.get('course/qv.big_class.lesson.user.list.calendar', period);
  expect(counts).toEqual({ [today]: { count: new Set(lessons.map(({ id }: any) => id)).size } });
  expect((await teacher.ask('course/qv.big_class.lesson.user.list.count', { start_time: 'x' })).code).toBe(
    400,
  );
});

test('nobody sees a course without taking part in it', async () => {
  const student = await platform.login('13800000018');
  const { class_list } = await student.get('class_manage/qv.big_class.class.list', { page: 1, pagesize: 99 });
  expect(class_list.map(({ id }: any) => id)).not.toContain('502');
  const detail = await student.ask('class_manage/qv.big_class.client.class.detail', { class_id: '502' });
  expect(detail.code).toBe(404);
});
