// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { expect, test, vi } from 'vitest';
import { LessonDataService } from '@classroom/lesson';
import { usePersonalInfoModule, useRootStore, useUsersModule, type UserListAnswer } from '@classroom/store';
import { setPageStage } from '@foundation/testing/page-stage';
import { RELOADED_KEY, UserService } from './user-service';

test.each([
  { isReloaded: 'false', command: 'initialize' },
  { isReloaded: 'true', command: 'lesson.flush' },
])('the own record comes once by "$command", without what signs the user in', async (given) => {
  const { isReloaded, command } = given;
  // `SDKAPPID` and `sign` arrive inside the own record, and `initUserInfo` has to split them off
  // before it stores the rest.
  const self = { user_id: 'lt_1', role: 0, lesson_state: 0, SDKAPPID: 14, sign: 'secret' };
  const stage = setPageStage({ [command]: () => ({ self, teacher: self, before_time: 60, end_time: 3660 }) });
  setActivePinia(createPinia());
  // Must be set before `initUserInfo`, which chooses the command by it and puts it back to `false`
  // after a flush.
  localStorage.setItem(RELOADED_KEY, isReloaded);
  const user = new UserService(new LessonDataService());
  const credentials = { user_id: 'lt_1', SDKAPPID: 14, sign: 'secret' };
  await expect(user.initUserInfo()).resolves.toMatchObject(credentials);
  // The second call is answered from the store, with the credentials that the service holds
  // itself; hence the single request below.
  await expect(user.initUserInfo()).resolves.toMatchObject(credentials);
  expect(stage.asked(command)).toHaveLength(1);
  expect(localStorage.getItem(RELOADED_KEY)).toBe('false');
  // Every member gets this record when its owner enters.
  expect(JSON.stringify(usePersonalInfoModule().getUserInfo)).not.toContain('secret');
  // The server counts both times from now, the store's `endTime` from the start: 3660 - 60 = 3600.
  expect(useRootStore()).toMatchObject({ lessonState: 3, beforeTime: 60, endTime: 3600 });
});

test('an answer that comes late does not bring back what a later one has changed', async () => {
  // Holds the open requests in the order they were asked, so that the test can answer them in
  // reverse.
  const answers: ((answer: object) => void)[] = [];
  setPageStage({ 'lesson.flush': () => new Promise<object>((resolve) => answers.push(resolve)) });
  setActivePinia(createPinia());
  const lesson = new LessonDataService();
  const user = new UserService(lesson);
  const [earlier, later] = [user.reloadEntryInfo(), user.reloadEntryInfo()];
  // Both requests must have reached the server before either can be answered.
  await vi.waitFor(() => expect(answers).toHaveLength(2));
  answers[1]!({ self: { stop_time: '11:10' } });
  await later;
  answers[0]!({ self: { stop_time: '10:40' } });
  // The earlier caller also gets 11:10: question 1 is older than the stored question 2, so
  // `askClass` returns the stored answer.
  expect((await earlier).self.stop_time).toBe('11:10');
  expect(lesson.getLessonData('stopTime')).toEqual({ stopTime: '11:10' });
});

/**
 * The lists differ only in the name, which therefore tells whose list is shown.
 */
const listOf = (name: string) =>
  ({
    user_data: { lu_1: { user_id: 'lu_1', role: 1, user_name: name } },
    ...{ online_user_ids: [], online_teacher_ids: [], platform_user_ids: [], board_user_ids: [] },
    on_board_detail: {},
  }) as unknown as UserListAnswer;

test('a members’ list that comes late undoes nothing of a later one', () => {
  setPageStage({});
  setActivePinia(createPinia());
  const user = new UserService(new LessonDataService());
  // The second argument is the time of asking: 1 is before 2, so the old list is dropped although
  // it comes last.
  user.showUserList(listOf('new'), 2);
  user.showUserList(listOf('old'), 1);
  expect(useUsersModule().users.lu_1!.user_name).toBe('new');
});

test('a members’ list that has failed is asked for again, also when an older one still comes', async () => {
  vi.useFakeTimers();
  let answerFirst: (list: UserListAnswer) => void = () => {};
  // One answer for each request in turn: the first stays open, the second fails, the third brings
  // the new list.
  const answers = [
    () => new Promise<UserListAnswer>((resolve) => (answerFirst = resolve)),
    () => Promise.reject(new Error('no answer')),
    () => listOf('new'),
  ];
  setPageStage({ 'user.list': () => answers.shift()?.() });
  setActivePinia(createPinia());
  const user = new UserService(new LessonDataService());
  const first = user.getOperateAuthUserList();
  // Gives the second request a later time than the first.
  await vi.advanceTimersByTimeAsync(100);
  await user.getOperateAuthUserList(true);
  // The late list is accepted, as nothing newer has been shown, but it must not call off the
  // repeat that the failure planned for 3 seconds later.
  answerFirst(listOf('old'));
  await first;
  await vi.advanceTimersByTimeAsync(10_000);
  vi.useRealTimers();
  expect(useUsersModule().users.lu_1!.user_name).toBe('new');
});

test('the members’ list stays up to date when the computer’s clock is set back', async () => {
  vi.useFakeTimers();
  const names = ['before', 'after'];
  setPageStage({ 'user.list': () => listOf(names.shift()!) });
  setActivePinia(createPinia());
  const user = new UserService(new LessonDataService());
  await user.getOperateAuthUserList();
  // Measured by the wall clock, the second request would seem eight hours older than the list
  // shown, and `showUserList` would drop it.
  vi.setSystemTime(Date.now() - 8 * 3_600_000);
  await user.getOperateAuthUserList();
  vi.useRealTimers();
  expect(useUsersModule().users.lu_1!.user_name).toBe('after');
});

test('a server that gives no members for long is asked less often, and the user is told until it does', async () => {
  vi.useFakeTimers();
  // Without `user_data` the answer counts as a failure.
  let list: Partial<UserListAnswer> = { online_user_ids: [] };
  const stage = setPageStage({ 'user.list': () => list });
  setActivePinia(createPinia());
  const user = new UserService(new LessonDataService());
  await user.getOperateAuthUserList();
  expect(user.isListOutdated.value).toBe(false);
  await vi.advanceTimersByTimeAsync(60_000);
  // The pauses grow by 3 seconds with each failure, so requests go out at 0, 3, 9, 18, 30 and 45
  // seconds: six within the minute. The third failure, at 9 seconds, sets the flag.
  expect([user.isListOutdated.value, stage.asked('user.list').length]).toEqual([true, 6]);
  list = listOf('new');
  // The next request is due at 63 seconds, well within this wait.
  await vi.advanceTimersByTimeAsync(30_000);
  vi.useRealTimers();
  expect([user.isListOutdated.value, useUsersModule().users.lu_1!.user_name]).toEqual([false, 'new']);
});

test.each([
  ['lists of ids that the server leaves out are empty', { lu_1: { user_id: 'lu_1', role: 1 } }, true],
  ['a list without members is a failure: nobody vanishes', null, false],
])('%s', async (_name, user_data, isShown) => {
  const ids = {
    online_user_ids: null,
    online_teacher_ids: null,
    platform_user_ids: null,
    board_user_ids: null,
  };
  setPageStage({ 'user.list': () => ({ user_data, ...ids, on_board_detail: null }) });
  setActivePinia(createPinia());
  const user = new UserService(new LessonDataService());
  // Asked for at 0, this list gives way to the one requested next.
  user.showUserList(listOf('Lin'), 0);
  await expect(user.getOperateAuthUserList()).resolves.toBe(isShown);
  // The same id stands for two outcomes: in the first row it comes from the new list, in the
  // second it is left from the old one.
  expect(Object.keys(useUsersModule().users)).toEqual(['lu_1']);
});
