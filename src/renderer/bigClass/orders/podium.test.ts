/*
 * Runs the podium commands against a fake class and checks three things together: who stands on
 * the podium afterwards, which messages went to the room, and what the user was told. Before each
 * test a class is opened with mocked server commands, the podium commands are built on it, and two
 * students and an assistant enter. A test then fills the podium, changes the answer of one command
 * or the outcome of messages, and gives its order. Tests about sending again use fake timers, so
 * the wait between attempts costs no real time.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Flag, MemberRecord } from '@common/records';
import {
  useClassGlobalModule,
  useOperateAuthModule,
  usePersonalInfoModule,
  useRootStore,
  useUsersModule,
} from '@classroom/store';
import { FailureCodes, HttpFailure } from '@foundation/http';
import { toast } from '@foundation/ui/toast/toast';
import { listOf, member as listed, openClass, type FakeMessages } from '../testing/open-class';
import { usePodium } from './podium';

vi.mock('@foundation/ui/toast/toast', () => ({ toast: { error: vi.fn(), warning: vi.fn() } }));

/**
 * Has the shape of a server refusal: the text in msg is what the toast shows, as the test with
 * 'Not now' checks.
 */
const refusal = { msg: 'Not now' };
let courseManage: ReturnType<typeof createCommands>;
let podium: ReturnType<typeof usePodium>;

let messages: FakeMessages;
/** Messages to the room. */
const sent = () => messages.sent;

/**
 * Members start muted, so a test that finds is_forbid_microphone 0 afterwards knows that the order
 * itself opened the microphone.
 */
const member = (user_id: string, fields: Partial<MemberRecord> = {}) =>
  listed(user_id, { is_forbid_microphone: 1, ...fields });

/**
 * Writes straight to the store, without an order, so sent() holds nothing from the preparation.
 * With places 1 and ids ['s1'] the podium is full before the test begins.
 */
function fillPodium(places: number, ids: string[]): void {
  useRootStore().commit('setPlatformNum', places);
  ids.forEach((id) => useOperateAuthModule().addOnPlatformId(id));
}

/**
 * The server agrees to changes by default, except that operation_flag 0 makes checkMicOrCameraAuth
 * refuse. A test that wants another answer overrides that one command.
 */
const createCommands = () => ({
  getPlatformNumber: vi.fn(),
  updatePlatformState: vi.fn().mockResolvedValue({}),
  updatePlatformStateForOneVsOne: vi.fn().mockResolvedValue({}),
  checkMicOrCameraAuth: vi.fn().mockResolvedValue({ operation_flag: 0, ...refusal }),
  updatePodiumList: vi.fn().mockResolvedValue({}),
  getUserList: vi.fn().mockResolvedValue(listOf([])),
});

beforeEach(() => {
  // The toast mocks live as long as the module, so their calls must be cleared. The commands are
  // made anew instead, which also drops answers set with mockRejectedValue; clearing calls would
  // not be enough for those.
  vi.clearAllMocks();
  courseManage = createCommands();
  // The class has to be open before usePodium gets its root and before the stores are filled
  // below.
  const room = openClass({ lessonState: 1, services: { courseManage, quorvoTrtc: { stopRemoteView() {} } } });
  messages = room.messages;
  podium = usePodium(room.root);

  const members = [member('s1'), member('s2'), member('a1', { is_assistant: 1 })];
  for (const one of members) useOperateAuthModule().addNewUser(one);
});

// Fake timers left on would stall later tests that wait for real time.
afterEach(() => void vi.useRealTimers());

const onPodium = () => useClassGlobalModule().onPlatformUserIdList;

// A full podium gives way in one case: a single place, held by a student, wanted by another
// student. An assistant neither gives up the place (second row) nor pushes a student off it (third
// row), and with two places nobody is exchanged (last row). That row also shows that the list puts
// the assistant before the student, whatever the order of arrival.
test.each([
  { places: 1, present: ['s1'], newcomer: 's2', after: ['s2'] },
  { places: 1, present: ['a1'], newcomer: 's2', after: ['a1'], toast: '台上人数已满，请先选择一名成员下台' },
  { places: 1, present: ['s1'], newcomer: 'a1', after: ['s1'], toast: '台上人数已满，请先选择一名成员下台' },
  { places: 6, present: ['s1'], newcomer: 's2', after: ['s1', 's2'] },
  {
    places: 2,
    present: ['s1', 'a1'],
    newcomer: 's2',
    after: ['a1', 's1'],
    toast: '台上人数已满，请先选择一名成员下台',
  },
])('$places places, $present there: $newcomer comes, $after stand there', async (row) => {
  fillPodium(row.places, row.present);
  const isDone = await podium._changePodiumStatus(useUsersModule().users[row.newcomer], 1);
  expect(onPodium()).toEqual(row.after);
  expect(isDone).toBe(!row.toast);
  expect(vi.mocked(toast.error).mock.calls).toEqual(row.toast ? [[row.toast]] : []);
  // When there is no place, the room must hear nothing, not even that somebody steps down.
  if (row.toast) expect(sent()).toEqual([]);
});

// The student enters muted (1) and stands on the podium with 0, because here all may talk.
// Afterwards the server refuses to let him go: the order answers false, the list keeps him and the
// refusal is shown.
test('a newcomer may talk when all may, and a refusal leaves everybody where they are', async () => {
  fillPodium(6, []);
  await podium._changePodiumStatus(useUsersModule().users.s1, 1);
  expect(useUsersModule().users.s1).toMatchObject({ on_platform: 1, is_forbid_microphone: 0 });

  courseManage.updatePlatformState.mockRejectedValue(refusal);
  expect(await podium._changePodiumStatus(useUsersModule().users.s1, 0)).toBe(false);
  expect(onPodium()).toEqual(['s1']);
  expect(toast.error).toHaveBeenCalledWith('Not now');
});

test('the class hears of a move as soon as messages get out again', async () => {
  vi.useFakeTimers();
  fillPodium(1, ['s1']);
  messages.outcome = 'Fail';
  const move = podium._changePodiumStatus(useUsersModule().users.s2, 1);
  // Advancing by zero lets the pending promises run, so the first attempt has failed by now while
  // no wait for another one has passed.
  await vi.advanceTimersByTimeAsync(0);
  // The exchange must not show here before the room could hear of it.
  expect(onPodium()).toEqual(['s1']);
  messages.outcome = 'Success';
  await vi.advanceTimersByTimeAsync(3000);
  expect(await move).toBe(true);
  expect(onPodium()).toEqual(['s2']);
  // Failed attempts are recorded too: s1 is called down twice, once in vain. The call for s2
  // follows only after the second one got out, so nobody sees two members on one place.
  expect(sent().map(({ data }) => [data.userInfo.user_id, data.flag])).toEqual([
    ['s1', 0],
    ['s1', 0],
    ['s2', 1],
  ]);
});

// While the first message fails, the server's list stays at its empty default, so s1 isn't on the
// podium there. Although messages get out again, the count stays at one and the podium stays
// empty.
test('a call that nobody heard is not said again once a colleague has taken the student off the podium', async () => {
  vi.useFakeTimers();
  fillPodium(6, []);
  messages.outcome = 'Fail';
  const move = podium._changePodiumStatus(useUsersModule().users.s1, 1);
  await vi.advanceTimersByTimeAsync(0);
  messages.outcome = 'Success';
  await vi.advanceTimersByTimeAsync(3000);
  await move;
  expect([onPodium(), sent().length]).toEqual([[], 1]);
});

// NO_ANSWER leaves open whether the server did the work, so its list decides. If s1 is in it, one
// request is enough; if not, a second one is made, which succeeds because the failure was set for
// one call. Either way the room hears of the move once and the user gets one warning.
test.each([
  ['has moved him', ['s1'], 1],
  ['has not yet, and is told again', [], 2],
])('a lost answer: the server %s, and so everybody sees it', async (_what, platform_user_ids, requests) => {
  fillPodium(6, []);
  const silence = new HttpFailure({ url: '', msg: 'Failed to fetch', code: FailureCodes.NO_ANSWER });
  courseManage.updatePlatformState.mockRejectedValueOnce(silence);
  courseManage.getUserList.mockResolvedValue({ platform_user_ids });
  expect(await podium._changePodiumStatus(useUsersModule().users.s1, 1)).toBe(true);
  expect(onPodium()).toEqual(['s1']);
  expect(sent()).toHaveLength(1);
  expect(courseManage.updatePlatformState).toHaveBeenCalledTimes(requests);
  expect(toast.warning).toHaveBeenCalledOnce();
});

// The first two presses overlap and the last two follow each other. All four answer true, since
// the member ends where he was wanted, yet one message goes out for each direction: flags 1 and 0.
test('who is pressed twice moves once', async () => {
  fillPodium(2, ['s2']);
  const press = (flag: Flag) => podium._changePodiumStatus(useUsersModule().users.s1, flag);
  expect(await Promise.all([press(1), press(1)])).toEqual([true, true]);
  expect([await press(0), await press(0)]).toEqual([true, true]);
  expect(sent().map(({ data }) => data.flag)).toEqual([1, 0]);
  expect(toast.error).not.toHaveBeenCalled();
});

// The first order is given as a teacher and goes out unasked. After initRole the server is asked
// and says no by default, so s2 never appears among the messages. Flag 0 (give) reaches the server
// as 1, followed by role 1 for a student.
test('an assistant gives the microphone only with the leave of the server', async () => {
  await podium._changeRight('is_forbid_microphone', member('s1'), 0);
  usePersonalInfoModule().commit('initRole', 2);
  await podium._changeRight('is_forbid_microphone', member('s2'), 0);
  expect(sent().map(({ data }) => data.userInfo.user_id)).toEqual(['s1']);
  expect(courseManage.checkMicOrCameraAuth).toHaveBeenCalledWith('s2', 1, 1, 1);
});

// The microphone opens before the video moves, and only for a student who wasn't on the board yet.
// Somebody already there just moves, and a teacher's own mute is respected.
test.each<[string, MemberRecord, string[]]>([
  [
    'a student goes onto the board: his microphone opens',
    member('s1'),
    ['is_forbid_microphone 0', 'board 1'],
  ],
  ['a student who is there moves', member('s2'), ['board 1']],
  ['a teacher who has muted himself goes onto the board', member('teacher', { role: 0 }), ['board 1']],
])('%s', async (_what, userInfo, expected) => {
  const change = {
    userInfo,
    flag: 1 as const,
    onBoardDetail: { mode: 1 as const, dragData: { left: '1%' } },
  };
  useOperateAuthModule().addOnBoardId({ userId: 's2', onBoardDetail: { mode: 1 } });
  expect(await podium._changeOnBoardStatus(change)).toBe(true);
  // Board messages carry no stateType, so they are written as 'board'.
  const said = sent().map(({ data }) => `${data.stateType ?? 'board'} ${data.flag}`);
  expect(said).toEqual(expected);
});

// Both directions are refused: s1 should leave and s2 should come. Afterwards the board holds s1
// with his old position and no trace of s2, and the room has heard nothing.
test('a refused board change puts the video back where it was', async () => {
  useOperateAuthModule().addOnBoardId({
    userId: 's1',
    onBoardDetail: { mode: 1, dragData: '{"left":"1%"}' },
  });
  courseManage.updatePodiumList.mockRejectedValue(refusal);
  const on_board_detail = { s1: { on_board_mode: 1, drag_data: '{"left":"1%"}' } };
  courseManage.getUserList.mockResolvedValue({ board_user_ids: ['s1'], on_board_detail });
  expect(await podium._changeOnBoardStatus({ userInfo: member('s1'), flag: 0 })).toBe(false);
  expect(await podium._changeOnBoardStatus({ userInfo: member('s2'), flag: 1 })).toBe(false);
  expect(useClassGlobalModule().onBoardDetail).toEqual({ s1: { mode: 1, dragData: '{"left":"1%"}' } });
  expect(sent()).toEqual([]);
});
