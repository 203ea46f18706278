/*
 * Changes a class through the test hooks, then checks both the notices that it gets and what a
 * later request finds. One platform with demo data serves all the tests, and a mocked messenger
 * collects the notices. The three logins are made once and outlast the reset before each test.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { mockMessenger, startTestPlatform, type TestPlatform, type TestUser } from '../../test-platform';

const LESSON = { lesson_id: '51501' };

const messenger = mockMessenger();
let platform: TestPlatform;
/**
 * Taking apart an empty array leaves all three undefined until `beforeAll` has run, hence the `!`
 * at each use.
 */
let [teacher, assistant, student]: TestUser[] = [];
/** Notices to this class; others may get some too when the clock moves. */
const notices = () => messenger.sent.filter(({ groupId }) => groupId === '9515011').map(({ data }) => data);
/**
 * The default is read at each call, so it finds the teacher who has logged in by then.
 */
const initialize = (user = teacher) => user!.get('base/qv.big_class.initialize', LESSON);

beforeAll(async () => {
  platform = await startTestPlatform({ extraModules: [messenger.module], demoData: true });
  const phones = ['13800000001', '13800000003', '13800000011'];
  [teacher, assistant, student] = await Promise.all(phones.map(platform.login));
});
afterAll(() => platform.close());
beforeEach(async () => {
  await platform.hook('reset', {});
  // Emptied after the reset, so that notices sent during it don't count for the test either.
  messenger.sent.length = 0;
});

test('a moved clock warns of the end of a class and ends it, and a reset puts it right', async () => {
  await teacher!.get('manage/qv.big_class.lesson.state', { ...LESSON, lesson_state: 1 });
  await platform.hook('clock', { ...LESSON, left: 299 });
  await vi.waitFor(() => expect(notices()).toEqual([{ stateType: 'delay_tips', delayTimes: 2 }]));
  // A precision of -1 allows a difference of less than 5 seconds, for the time that the test
  // itself takes.
  expect((await initialize()).end_time).toBeCloseTo(299, -1);

  await teacher!.get('manage/qv.big_class.lesson.set_delay', { ...LESSON, delay_time: 0 });
  // 300 seconds are one more than the 299 that were left, so the clock passes the end.
  await platform.hook('clock', { seconds: 300 });
  await vi.waitFor(() => expect(notices()).toContainEqual({ stateType: 'class_over' }));
  expect((await initialize()).self.lesson_state).toBe(2);

  await platform.hook('reset', {});
  const { now } = await platform.hook('clock');
  expect(Math.abs(Date.parse(now) - Date.now())).toBeLessThan(10_000);
  expect(await platform.hook('clock', { seconds: 'soon' })).toHaveProperty('error');
});

test("an administrator's edit reaches the class, and a reload finds it", async () => {
  await initialize();
  // The end lies 600 + 1200 = 1800 seconds ahead. Podium size 1 means 6 places, and the expected 2
  // says that somebody had to go down.
  await platform.hook('lesson', { ...LESSON, starts_in: 600, lasts: 1200, platform_user: 1 });
  expect(notices()).toEqual([
    expect.objectContaining({
      stateType: 'platform_user',
      isUpdateStartTime: 1,
      beforeTime: 600,
      endTime: 1800,
      currentPlatformUser: 1,
      isUpdateAutoPlatform: 2,
    }),
  ]);
  expect(await initialize()).toMatchObject({ before_time: 600, end_time: 1800 });
  const { platform_user_ids } = await teacher!.get('user/qv.big_class.user.list', LESSON);
  expect(platform_user_ids).toHaveLength(6);

  // The new list replaces the old one: `a1` loses the role and `t2` gets it, and the notice names
  // both, the loser first.
  await platform.hook('lesson', { ...LESSON, assistants: ['un_t2'] });
  const userIds = ['la_51501_a1', 'la_51501_t2'];
  expect(notices().at(-1)).toEqual({ stateType: 'assistant_teacher', userIds });
  expect((await assistant!.ask('base/qv.big_class.initialize', LESSON)).code).toBe(403);
  const { user_data } = await student!.get('user/qv.big_class.user.list', LESSON);
  expect(userIds.map((id) => id in user_data)).toEqual([false, true]);
});
