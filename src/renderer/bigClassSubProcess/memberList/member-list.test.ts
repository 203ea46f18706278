// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { nextTick, ref } from 'vue';
import { subWindowIpc } from '@classroom/bridge';
import {
  usePersonalInfoModule,
  useOperateAuthModule,
  useRootStore,
  useScreenShareModule,
} from '@classroom/store';
import type { MemberRecord, RoleCode } from '@common/records';
import { createPage } from '@foundation/page';
import { toast } from '@foundation/ui';
import { enterView, setPageStage, type PageStage } from '@foundation/testing/page-stage';
import { CONTROLS, mayChange, type ControlName } from './controls';
import { fitNickname, nicknameSize } from './nickname';
import { useMembers } from './use-members';
import { useRefresh } from './use-refresh';
import { useRowControls } from './use-row-controls';

/**
 * Stands in for the page's services; `refresh` is a spy so that the reloads can be counted.
 * `ready` is already fulfilled, which lets the first filling start at once.
 */
const copy = { ready: Promise.resolve(), refresh: vi.fn(), stop() {} };
let stage: PageStage;
let leave = () => {};

beforeEach(() => {
  vi.useFakeTimers();
  copy.refresh.mockClear();
  setActivePinia(createPinia());
  stage = setPageStage({}, { settings: { currentWindowIds: { bigClass: 2 } } });
});
// The view is left while the timers are still fake, so its intervals end on the clock they were
// started on.
afterEach(() => {
  leave();
  vi.useRealTimers();
});

/**
 * Runs a composable in a page with the services above and keeps its `leave` for `afterEach`. The
 * returned view carries the composable's own result.
 */
function enter<Result>(use: () => Result): Result {
  const view = enterView(use, createPage({ ipc: subWindowIpc, services: copy }));
  leave = view.leave;
  return view;
}

/**
 * The first value of each message on a channel, in the order of sending. The array is new at each
 * call, so changing it leaves the record alone.
 */
const sentOn = (name: string) =>
  stage.shell.sent.filter(({ channel }) => channel === name).map(({ values }) => values[0]);

/**
 * An online student on the podium unless `fields` say otherwise. The forbidding fields are absent,
 * which counts as allowed.
 */
const person = (user_id: string, fields: Partial<MemberRecord> = {}) =>
  ({
    user_id,
    user_name: user_id,
    role: 1,
    is_assistant: 0,
    is_online: 1,
    on_platform: 1,
    ...fields,
  }) as MemberRecord;
const TEACHER = person('teacher', { role: 0 });
const ASSISTANT = person('assistant', { is_assistant: 1 });
const STUDENT = person('student');

// The role is the user's, the member is the one in the row. An assistant's record has role 1 with
// `is_assistant: 1`, while the user who is an assistant has role 2.
test.each<[role: RoleCode, member: MemberRecord, isOwn: boolean, allowed: ControlName[]]>([
  [0, TEACHER, true, ['microphone', 'camera']],
  [0, ASSISTANT, false, []],
  [0, STUDENT, false, ['podium', 'board', 'microphone', 'chat']],
  [2, ASSISTANT, true, ['podium', 'microphone', 'camera']],
  [2, ASSISTANT, false, []],
  [2, TEACHER, false, []],
  [2, STUDENT, false, ['podium', 'board', 'microphone', 'chat']],
  [1, STUDENT, true, ['microphone', 'camera']],
  [1, STUDENT, false, []],
])('role %s may change of %o (own: %s): %s', (role, member, isOwn, allowed) => {
  const names = CONTROLS.map(({ name }) => name);
  expect(names.filter((name) => mayChange(role, name, member, isOwn))).toEqual(allowed);
});

test('the last of quick presses on a row is asked for; what rests or is blocked does nothing', () => {
  usePersonalInfoModule().initUserInfo({ ...TEACHER, role: 0 });
  const member = ref(STUDENT);
  const { controls, press } = enter(() => useRowControls(() => member.value));
  // Returns the last order sent so far, even if these presses sent none; that is why the blocked
  // ones are checked by the number of orders.
  const pressAll = (...names: ControlName[]) => {
    for (const name of names) press(controls.value.find((control) => control.name === name)!);
    vi.advanceTimersByTime(300);
    return sentOn('user-module-update').splice(-1)[0];
  };
  // The camera is locked for a teacher in a student's row, so its press is dropped before the
  // debounce. The chat is then the last press that counts and replaces the microphone. It was
  // allowed, so the flag is 1.
  const order = { type: 4, data: { userInfo: STUDENT, flag: 1, userId: 'student' } };
  expect(pressAll('microphone', 'chat', 'camera')).toEqual(order);

  // Sharing the screen blocks the board, and being off the podium puts the microphone to rest:
  // both presses leave the count at 1. The podium itself never rests.
  useScreenShareModule().commit('setScreenSharingType', 'single');
  pressAll('board');
  member.value = { ...STUDENT, on_platform: 0 };
  pressAll('microphone');
  expect(sentOn('user-module-update')).toHaveLength(1);
  expect(pressAll('podium')).toMatchObject({ type: 6, data: { flag: 1 } });

  // Somebody else forbids the chat between the press and its sending.
  press(controls.value.find(({ name }) => name === 'chat')!);
  // The flag was fixed at the press, when the chat was still allowed. Worked out at sending it
  // would be 0 and would undo what the other person did.
  member.value = { ...STUDENT, is_forbid_words: 1 };
  expect(pressAll()).toMatchObject({ type: 4, data: { flag: 1 } });
});

test('rows stand still while somebody aims at them, and whoever left is known', async () => {
  usePersonalInfoModule().initUserInfo({ ...person('zoe'), role: 1 });
  const { addNewUser, offlineUser } = useOperateAuthModule();
  for (const record of [person('zoe'), person('bob'), ASSISTANT, TEACHER]) addNewUser(record);
  const { shownIds, present, isAiming, search } = enter(useMembers);
  // `zoe` is the user, so her row comes before `bob` within the students.
  expect(shownIds.value).toEqual(['teacher', 'assistant', 'zoe', 'bob']);

  isAiming.value = true;
  addNewUser(person('amy'));
  // Bob leaves `present` at once but keeps his row, as the list is held while `isAiming` is true.
  offlineUser({ userId: 'bob', stateType: 'is_online', flag: 0 });
  await nextTick();
  expect(shownIds.value).toEqual(['teacher', 'assistant', 'zoe', 'bob']);
  expect(present.value.has('bob')).toBe(false);
  // The search filters the held list, so Bob is still found by his name.
  search.value = 'o';
  expect(shownIds.value).toEqual(['zoe', 'bob']);
  search.value = '';

  // `isAiming` falls back to false after 1000 ms, and the list then takes up Amy and drops Bob.
  await vi.advanceTimersByTimeAsync(1000);
  expect(shownIds.value).toEqual(['teacher', 'assistant', 'zoe', 'amy']);
});

test('a refresh that failed may be repeated at once, one that is done only after a pause', async () => {
  const { refresh, isRefreshing } = enter(() => useRefresh(() => ['student']));
  const requests = () => sentOn('global-module-update').length;
  // The 600 ms are the time the spinner goes on after an answer.
  const answer = async (isDone: boolean) => {
    stage.shell.receive('REFRESH_USERS', [isDone]);
    await vi.advanceTimersByTimeAsync(600);
  };
  for (const isDone of [false, true]) {
    void refresh();
    expect(isRefreshing.value).toBe(true);
    await answer(isDone);
    expect(isRefreshing.value).toBe(false);
  }
  // The failed try did not count for the pause, so both rounds asked. The third call comes 600 ms
  // after the start of the one that succeeded, within the 10 seconds, and sends nothing.
  expect(requests()).toBe(2);
  void refresh();
  expect(requests()).toBe(2);
});

test('a refresh without an answer ends as a failure', async () => {
  const { refresh, isRefreshing } = enter(() => useRefresh(() => ['student']));
  const told = vi.spyOn(toast, 'error');
  void refresh();
  // 30 seconds of patience and 600 ms of spinning end before the 31st second.
  await vi.advanceTimersByTimeAsync(31_000);
  expect([isRefreshing.value, told.mock.calls.length]).toEqual([false, 1]);
});

test('an empty list is asked for three times', async () => {
  enter(() => useRefresh(() => []));
  // More answers than tries: the last two must start no further request. Advancing by 0 lets the
  // awaiting loop go on to its next question.
  for (let answers = 0; answers < 5; answers += 1) {
    await vi.advanceTimersByTimeAsync(0);
    stage.shell.receive('REFRESH_USERS', [true]);
  }
  expect(sentOn('global-module-update')).toEqual(Array(3).fill({ type: 'REFRESH_USERS' }));
  expect(copy.refresh).toHaveBeenCalledTimes(3);
});

test('the count is compared until the class is over, and answered by a reload when the server wants it', async () => {
  enter(() => useRefresh(() => ['a', 'b']));
  const kinds = () => (sentOn('global-module-update') as { type: string }[]).map(({ type }) => type);
  // One question every 10 seconds makes two.
  await vi.advanceTimersByTimeAsync(20_000);
  expect(kinds()).toEqual(['GET_ONLINE_USERS_NUMBER', 'GET_ONLINE_USERS_NUMBER']);
  const answer = (online_user_num: number, online_gray: number) =>
    stage.shell.receive('GET_ONLINE_USERS_NUMBER', [{ online_user_num, online_gray, list: ['a'] }]);
  // The list has two ids. A count of 2 agrees; a count of 1 differs, but `online_gray` 0 asks for
  // no reload. The third answer has both the difference and the 1.
  answer(2, 1);
  answer(1, 0);
  expect(kinds()).toHaveLength(2);
  answer(1, 1);
  expect(kinds().at(-1)).toBe('REFRESH_USERS');

  // After the class the interval is paused, so 20 more seconds add nothing to the two counts and
  // the reload.
  useRootStore().commit('setLessonState', 2);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(kinds()).toHaveLength(3);
  // The end of the lesson was put off.
  useRootStore().commit('setLessonState', 1);
  // The interval starts afresh, so the next count comes a full 10 seconds later.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(kinds()).toHaveLength(4);
});

// 31 letters make 15.5, rounded up to 16, and fit; one Chinese character more makes 16.5 and is
// cut off. The emoji counts as one character of half width, so 15 + 0.5 + 0.5 just reaches the
// limit. Leading spaces count in the size but are trimmed from the fitted name.
test.each([
  ['a'.repeat(31), 16, 'a'.repeat(31)],
  [`${'a'.repeat(31)}王`, 17, 'a'.repeat(31)],
  [`${'a'.repeat(32)}b`, 17, 'a'.repeat(32)],
  [' Li Wei ', 4, 'Li Wei '],
  [`${'王'.repeat(15)}a😀b`, 17, `${'王'.repeat(15)}a😀`],
])('nickname "%s" has the size %d', (name, size, fitting) => {
  expect([nicknameSize(name), fitNickname(name)]).toEqual([size, fitting]);
});
