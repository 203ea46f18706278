// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import {
  useAnswerMachineModule,
  useAuthModule,
  useClassGlobalModule,
  useOperateAuthModule,
  usePersonalInfoModule,
  useRootStore,
  useScreenShareModule,
  useStatusBarModule,
  useStudentModule,
  useToolsModule,
} from '@classroom/store';
import type { Flag, MemberRecord, RoleCode } from '@common/records';
import { FailureCodes, HttpFailure } from '@foundation/http';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { member, openClass } from '../testing/open-class';
import { useLeftOrders } from './members/use-left-orders';
import { useMemberArrival } from './members/use-member-arrival';
import { useMemberRequests } from './members/use-member-requests';
import { useNetworkState } from './use-network-state';
import { useRoomLife } from './use-room-life';
import { useToolRestore } from './tools/use-tool-restore';
import { useTeacherQuestion } from '../interaction/answer-machine/use-teacher-question';
import { useMemberOrders } from '../orders/use-member-orders';
import { useStudentSignIn } from '../interaction/sign-in/use-student-sign-in';
import { useVideoLock } from '../views/board/video/use-video-lock';

/**
 * For the tests that don't look at how a share ends: the callback for it does nothing.
 */
const restoreTools = () => useToolRestore({ onSharing() {} });

/**
 * Opens a class whose services answer at once and mostly with empty records, so a test replaces
 * just the answers it is about. `getEntryInfo` and the two user lists give undefined until a test
 * sets them. Role 0 stands for who teaches, 1 for a student, 2 for an assistant.
 */
function enterClass(role: RoleCode) {
  // The stubs sit on a real emitter, so that a test can fire the board's events at whatever
  // listens to them.
  const quorvoBoard = Object.assign(new TinyEventEmitter<Record<string, any[]>>(), {
    initFinished: true,
    setDrawEnable: vi.fn(),
    destroy: vi.fn(),
    board: { refresh: vi.fn() },
    // No file is open and none has details. The test about videos puts its own file in place of
    // both answers.
    getCurrentFile: () => '',
    getFileInfo: () => null,
  });
  return openClass({
    role,
    services: {
      quorvoBoard,
      quorvoTim: {
        quitClassroom: vi.fn().mockResolvedValue(undefined),
        logout: vi.fn().mockResolvedValue(undefined),
        updateMyProfile() {},
      },
      quorvoTrtc: { exitRoom: vi.fn(), stopRemoteView() {} },
      courseManage: {
        isAfterClassByClick: vi.fn(() => false),
        // The test of the replay expects this very address in `lookBackUrl`.
        getLookBackUrl: () => 'https://replay/lesson.m3u8',
      },
      ToolService: {
        getToolState: vi.fn().mockResolvedValue({ list: [] }),
        getMultiScreenShareDetail: vi.fn().mockResolvedValue({}),
        getAttendanceInit: vi.fn().mockResolvedValue({}),
        getAnswer: vi.fn().mockResolvedValue({}),
        deleteToolInfo: vi.fn().mockResolvedValue({}),
      },
      learnReport: { stopSendDot: vi.fn() },
      user: { getEntryInfo: vi.fn(), getUserList: vi.fn(), getOperateAuthUserList: vi.fn() },
      initOptions: vi.fn().mockResolvedValue(undefined),
      initRoom: vi.fn().mockResolvedValue(undefined),
    },
  });
}

beforeEach(() => {
  // `advanceTimersByTimeAsync` moves this clock and lets promises settle on the way. That is why
  // many tests advance by 0 ms: no time passes, but answers arrive. `Date.now()` stands still in
  // between, so start times can be compared exactly.
  vi.useFakeTimers();
});
// Runs after a failed test too, so faked time doesn't leak into whatever comes next.
afterEach(() => vi.useRealTimers());

// The lock is told on a change of the file, not on entering. Coming in with the default file says
// nothing, the film says true, and the default file after it says false.
test('who enters while a video is shown says nothing of the board until it has loaded', () => {
  const { services, enter } = enterClass(0);
  const file = { fid: '#DEFAULT', downloadURL: '' };
  // The function reads `file` at each call, so `change` has the board show another file by
  // altering that one object.
  const board = Object.assign(services.quorvoBoard, { setFakeType() {}, getCurrentFile: () => file.fid });
  board.getFileInfo = () => file as never;
  enter(useVideoLock);
  // `splice(0)` empties the list of sent messages, so each check sees just what its own step has
  // sent.
  const told = () => services.quorvoMsg.sent.splice(0).map(({ data }) => data.all);
  const change = (fid: string, downloadURL: string) => Object.assign(file, { fid, downloadURL });

  services.quorvoMsg.emit('txim-init', true);
  expect(told()).toEqual([]);
  change('film', 'https://files/film.mp4');
  board.emit('fileChanged');
  expect(told()).toEqual([true]);

  // Leaving and entering again with the same film on the board is no change for the others, and is
  // not to be told twice.
  services.quorvoMsg.emit('txim-init', false);
  services.quorvoMsg.emit('txim-init', true);
  expect(told()).toEqual([]);
  change('#DEFAULT', '');
  board.emit('fileChanged');
  expect(told()).toEqual([false]);
});

// The limit lies between 1.5 s offline, when nothing is asked yet, and 2.5 s, when the question
// stands on the page.
test('a student who shares is asked to leave when the network stays away, not after a short break', async () => {
  const { enter } = enterClass(1);
  // These two commits make 'me' the one whose screen is shown, which is whom the question is meant
  // for.
  useScreenShareModule().commit('setScreenSharingType', 'multi');
  useScreenShareModule().commit('updateCurrentSharingUserId', 'me');
  enter(useNetworkState);
  const isAsked = () => document.querySelector('.offlineConfirm') !== null;
  const change = async (event: 'offline' | 'online') => {
    window.dispatchEvent(new Event(event));
    // The 3 s after 'online' would bring up a question whose timer the return had failed to stop.
    await vi.advanceTimersByTimeAsync(event === 'offline' ? 1500 : 3000);
    return isAsked();
  };
  expect([await change('offline'), await change('online')]).toEqual([false, false]);
  await change('offline');
  await vi.advanceTimersByTimeAsync(1000);
  // The question goes away by itself once the network is back, without an answer from the student.
  expect([isAsked(), await change('online')]).toEqual([true, false]);
});

// One second without the room doesn't count, two do. The first recovery has to stop the running
// timer, or the second state would be true; the last one lifts the cut at once, with no time
// passed.
test('a member is cut off when the room is out of reach for longer than a moment', async () => {
  const { services, enter } = enterClass(0);
  enter(useNetworkState);
  const states = [];
  for (const [event, wait] of [
    ['onConnectionLost', 1000],
    ['onConnectionRecovery', 1000],
    ['onConnectionLost', 2000],
    ['onConnectionRecovery', 0],
  ] as const) {
    services.quorvoTrtc.rtcCloud.emit(event);
    await vi.advanceTimersByTimeAsync(wait);
    states.push(useStatusBarModule().isCutOff);
  }
  expect(states).toEqual([false, false, true, false]);
});

test('students who come together share a line; who leaves is off the podium and the board', async () => {
  const { services, enter } = enterClass(0);
  const onDeparture = vi.fn();
  enter(() => useMemberArrival({ onArrival() {}, onDeparture, onReturn() {}, onLeftOrders() {} }));
  const arrive = (userInfo: MemberRecord) => services.quorvoMsg.receive(Kinds.STUDENT_INFO, { userInfo });
  // Li is announced twice, with a record that already has him on the podium. The line still names
  // him once.
  arrive(member('Li', { on_platform: 1 }));
  arrive(member('An', { is_assistant: 1 }));
  arrive(member('Wu'));
  arrive(member('Li', { on_platform: 1 }));
  // After this pause the line for Li and Wu is written. Bo comes later and gets a line of his own.
  await vi.advanceTimersByTimeAsync(2500);
  arrive(member('Bo'));
  await vi.advanceTimersByTimeAsync(2500);
  // Li now stands on the podium and the board, so his leaving has to clear both lists as well as
  // the online one.
  useOperateAuthModule().addOnBoardId({ userId: 'Li', onBoardDetail: { mode: 1 } });
  // 'me' is the user of this page and 'nobody' was not announced: neither leave may write a line
  // or reach `onDeparture`.
  for (const userId of ['Li', 'me', 'nobody']) services.quorvoTim.emit('user-leave-room', { userId });

  // An came after Li but stands first: an assistant's line isn't held back to be gathered with
  // those of students.
  expect(useStudentModule().userEnterTips.map(({ text }) => text)).toEqual([
    '助教 “An” 进入了教室',
    '“Li”、“Wu” 进入了教室',
    '“Bo” 进入了教室',
    '“Li” 离开了教室',
  ]);
  const { onPlatformUserIdList, boardUserIdObj, onlineUserIdList } = useClassGlobalModule();
  expect([onPlatformUserIdList, boardUserIdObj.list, onlineUserIdList]).toEqual([[], [], ['An', 'Wu', 'Bo']]);
  expect(onDeparture.mock.calls).toEqual([['Li']]);
});

// The last column counts two things at once: the calls of `onReturn`, and the messages sent after
// the first announcement. Both are 0 for a first entry and 1 after an absence.
test.each([
  ['was changed while he entered', [true], 0],
  ['was away too long', [true, false, true], 1],
])('a member who %s hears of it, as soon as the server answers', async (_what, entries, announcedAgain) => {
  const { services, messages, enter } = enterClass(1);
  // The page starts from state 3 while the server's record says 1, so there is a change that he
  // has to hear of.
  useRootStore().commit('setLessonState', 3);
  const onReturn = vi.fn();
  enter(() => useMemberArrival({ onArrival() {}, onDeparture() {}, onReturn, onLeftOrders() {} }));
  enter(useMemberRequests);
  const heard: unknown[] = [];
  // The server's differences reach the page as if they were messages of these types. Type 8 is
  // listened to as well and must stay silent, as the expected list shows.
  for (const type of [6, 8, 12, Kinds.HIDE_VIDEO_AREA_MSG]) {
    messages.on(`getCustomMsg-${type}`, ({ data }) =>
      heard.push([type, data.flag ?? data.lessonState ?? data.state]),
    );
  }
  const times = { actual_start_time: '2026-12-31 10:00:00', current_time: '2026-12-31 10:05:00' };
  const switches = { is_hidden_video: 1, global_forbid_words: 1 };
  const user_name = 'New name';
  const own = { ...member('me', { on_platform: 1, user_name }), lesson_state: 1, ...times, ...switches };
  const list = { user_data: { me: own }, online_user_ids: ['me'], online_teacher_ids: [] };
  // Stands for a request without an answer, as opposed to a refusal. It repeats until the test
  // puts a real answer in its place.
  const silence = new HttpFailure({ url: '', msg: 'Failed to fetch', code: FailureCodes.NO_ANSWER });
  services.user.getEntryInfo.mockRejectedValue(silence);
  services.user.getUserList.mockResolvedValue({ ...list, platform_user_ids: ['me'], board_user_ids: [] });

  // In the second row he enters, leaves and enters again before any request has been answered.
  for (const hasEntered of entries) messages.emit('txim-init', hasEntered);
  await vi.advanceTimersByTimeAsync(1000);
  // While the server is silent just one announcement is out, even after the second entry, and no
  // difference has been passed on.
  expect([messages.sent.length, heard]).toEqual([1, []]);
  services.user.getEntryInfo.mockResolvedValue({ self: own });
  // Long enough for the request to be tried again; nothing else in the test sets it off.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(heard).toEqual([
    [12, 1],
    [6, 1],
    [Kinds.HIDE_VIDEO_AREA_MSG, true],
  ]);
  // The ban on words for the whole class comes with the same record, but lands in the store and
  // not among the messages heard.
  expect(useClassGlobalModule().globalForbidWords).toBe(true);
  expect(usePersonalInfoModule().getUserInfo).toMatchObject({ ...times, user_name });
  // One is taken off for the first announcement, which 'me' sends in both rows.
  expect([onReturn.mock.calls.length, messages.sent.length - 1]).toEqual([announcedAgain, announcedAgain]);
});

// The podium and the ban on the camera reach him in one answer. Putting him on the podium must not
// reset the ban, as it could if the move were handled like a fresh one.
test('whoever came onto the podium while he was away keeps the camera off that was forbidden since', async () => {
  const { services, messages, enter } = enterClass(1);
  // Calls of the media service that `enterClass` leaves out, put in for the move onto the podium.
  Object.assign(services.quorvoTrtc, { switchAnchorRole() {}, muteLocalAudio() {} });
  const own = member('me', { on_platform: 1, is_forbid_camera: 1 });
  const list = { user_data: { me: own }, online_user_ids: ['me'], online_teacher_ids: [] };
  services.user.getEntryInfo.mockResolvedValue({ self: { ...own, lesson_state: 1 } });
  services.user.getUserList.mockResolvedValue({ ...list, platform_user_ids: ['me'], board_user_ids: [] });
  enter(() => useMemberOrders({ onMoved() {} }));
  enter(() => useMemberArrival({ onArrival() {}, onDeparture() {}, onReturn() {}, onLeftOrders() {} }));
  messages.emit('txim-init', true);
  await vi.advanceTimersByTimeAsync(1000);
  expect(usePersonalInfoModule().userInfo).toMatchObject({ on_platform: 1, is_forbid_camera: 1 });
});

test('of what a teacher has ordered before she left, heard or not, that counts which the server knows', async () => {
  const { services, enter } = enterClass(2);
  const [own, teacher] = [member('me', { is_assistant: 1 }), member('t', { role: 0 })];
  const list = { user_data: { me: own, t: teacher }, online_user_ids: ['me'], online_teacher_ids: ['t'] };
  services.user.getUserList.mockResolvedValue({ ...list, platform_user_ids: [], board_user_ids: [] });
  // The flags forbid, while the store keeps what is allowed: 0 for the microphone has to come out
  // as true, 1 for the board as false.
  const lesson = { lesson_state: 1, global_forbid_microphone: 0, global_forbid_board: 1 };
  services.user.getEntryInfo.mockResolvedValue({ self: { ...own, ...lesson } });
  useOperateAuthModule().addNewUser(teacher);
  const onLeftOrders = vi.fn();
  enter(() => useMemberArrival({ onArrival() {}, onDeparture() {}, onReturn() {}, onLeftOrders }));

  const { authObj, commit } = useAuthModule();
  // Both rights are set to the opposite of what the server holds, so a value left over from the
  // teacher's orders would show in either.
  commit('setAuthObj', { type: Kinds.AUTH_MIC_MSG, status: false });
  commit('setAuthObj', { type: Kinds.AUTH_BOARD_MSG, status: true });
  // The leave of a teacher is what makes the page ask the server. The 10 s after it leave room for
  // the random delay before the request.
  services.quorvoTim.emit('user-leave-room', { userId: 't' });
  await vi.advanceTimersByTimeAsync(10_000);
  expect([authObj[Kinds.AUTH_MIC_MSG], authObj[Kinds.AUTH_BOARD_MSG]]).toEqual([true, false]);
  expect(onLeftOrders).toHaveBeenCalled();
});

// The same leave is told twice. The first comes with no time passed since An's arrival, so it may
// belong to an earlier visit and the server is asked. The second comes 25 s after the arrival and
// is taken as it is, which makes one call in all.
test('a leave that is told when a student has just come may be an earlier one: the server is asked', async () => {
  const { services, enter } = enterClass(2);
  const adopt = vi.fn();
  enter(() => useLeftOrders(adopt));
  useOperateAuthModule().addNewUser(member('An'));
  for (const pause of [0, 20_000]) {
    await vi.advanceTimersByTimeAsync(pause);
    services.quorvoTim.emit('user-leave-room', { userId: 'An' });
    // Covers the random delay, which stays below 5 s in a class of up to a hundred.
    await vi.advanceTimersByTimeAsync(5000);
  }
  expect(adopt).toHaveBeenCalledOnce();
});

// The bound follows from 5 s for each hundred members online, and at least once: 20 members give 5
// s, 500 give 25 s.
test.each([
  { online: 20, askedWithin: 5 },
  { online: 500, askedWithin: 25 },
])('$online members ask within $askedWithin s what an assistant has left behind', async (row) => {
  const { services, enter } = enterClass(1);
  useOperateAuthModule().addNewUser(member('An', { is_assistant: 1 }));
  const ids = Array.from({ length: row.online }, (_, index) => `lu_${index}`);
  useClassGlobalModule().commit('ADD_ONLINE_IDS_LIST', ids);
  // Draws a delay near the end of the span: 4950 ms for 20 members, about 24,750 ms for 500.
  const random = vi.spyOn(Math, 'random').mockReturnValue(0.99);
  const adopt = vi.fn();
  enter(() => useLeftOrders(adopt));
  services.quorvoTim.emit('user-leave-room', { userId: 'An' });
  // The delay is drawn while the leave is handled, so the real `Math.random` may come back before
  // the clock moves.
  random.mockRestore();
  // First 90 % of the span, 4500 or 22,500 ms, which is too early. The next step adds 11 % and
  // ends at 5050 or 25,250 ms, just past the delay.
  await vi.advanceTimersByTimeAsync(row.askedWithin * 900);
  expect(adopt).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(row.askedWithin * 110);
  expect(adopt).toHaveBeenCalledOnce();
});

test('the last press decides whether nicknames may change, be an answer lost or an earlier press refused', async () => {
  const { services, shell, enter } = enterClass(0);
  const silence = new HttpFailure({ url: '', msg: 'Failed to fetch', code: FailureCodes.NO_ANSWER });
  const stored: Flag[] = [];
  // The first request loses its answer and the second is refused. From the third on `shift` finds
  // nothing left, and the flag is stored.
  const answers = [() => Promise.reject(silence), () => Promise.reject({ msg: 'Not now' })];
  const updateAlterNicknameSwitchStatus = async (flag: Flag) => {
    // Each answer takes a second, so the presses that follow after 100 ms come while the first
    // request is still under way.
    await new Promise((done) => setTimeout(done, 1000));
    await answers.shift()?.();
    stored.push(flag);
    return {};
  };
  Object.assign(services.courseManage, { updateAlterNicknameSwitchStatus });
  enter(useMemberRequests);
  const press = (newStatus: Flag) =>
    shell.receive('global-module-update', [{ type: 'ALLOW_ALTER_NICKNAME', data: { newStatus } }]);
  press(1);
  await vi.advanceTimersByTimeAsync(100);
  // Pressed off and on again at once: what counts in the end is the 1, not the 0 between.
  press(0);
  press(1);
  await vi.advanceTimersByTimeAsync(10_000);
  // One entry means that the 0 was not stored at any time, and that the 1 wasn't stored twice.
  expect(stored).toEqual([1]);
  expect(usePersonalInfoModule().getIsAllowAlterNickname).toBe(1);
});

test("a late answer to the switch for nicknames doesn't undo what a colleague has switched since", async () => {
  const { services, shell, enter } = enterClass(0);
  const hear = (status: Flag) => services.quorvoTim.emit('handle-update-nickname-switch', status);
  // Before the answer is lost, the room hears a switch to 1 and then to 0. The 0 is newer than the
  // request and has to stand.
  const updateAlterNicknameSwitchStatus = vi.fn(async () => {
    [1, 0].forEach((status) => hear(status as Flag));
    throw new HttpFailure({ url: '', msg: 'Failed to fetch', code: FailureCodes.NO_ANSWER });
  });
  Object.assign(services.courseManage, { updateAlterNicknameSwitchStatus });
  enter(useMemberRequests);
  shell.receive('global-module-update', [{ type: 'ALLOW_ALTER_NICKNAME', data: { newStatus: 1 } }]);
  await vi.advanceTimersByTimeAsync(10_000);
  // A second try would send the 1 again, over the 0 of the colleague.
  expect(updateAlterNicknameSwitchStatus).toHaveBeenCalledOnce();
  expect(usePersonalInfoModule().getIsAllowAlterNickname).toBe(0);
});

// `getAnswer` gives an empty record here, which after a break would normally close a question.
// This one is still on its way to the server, so its absence there proves nothing.
test('a question that the server does not know yet outlives a break of its teacher', async () => {
  const { services, enter } = enterClass(0);
  Object.assign(services.ToolService, {
    checkToolAuthWithoutRole: async () => ({ token: 'token' }),
    // This promise doesn't settle: the start of the question stays unconfirmed for the whole test.
    startAnswerQuestion: () => new Promise(() => {}),
  });
  Object.assign(services.courseManage, { getLessonData: () => ({ id: 'l1' }) });
  const question = { answerItems: ['A'], answerRightItems: ['A'], questionType: 0, time: 30 } as const;
  await enter(useTeacherQuestion).startAnswer(question);
  // `true` marks a return after a break. What the page shows and the server doesn't know may be
  // closed then.
  enter(restoreTools).restoreAll(true);
  await vi.advanceTimersByTimeAsync(5000);
  expect(useAnswerMachineModule().isQuestionRunning).toBe(true);
});

test('a late comer finds the tools as they are; one that is closed meanwhile stays closed', async () => {
  const { services, enter } = enterClass(0);
  const draw = { rand_list: [{ userId: 'a' }, { userId: 'b' }], rand_res: { userId: 'b' } };
  // Type 1 turns up as the award list, 2 as the race with its winner, 3 as the random choice with
  // its result. State 3 in the last two means that the result is known.
  services.ToolService.getToolState.mockResolvedValue({
    list: [
      { tools_type: 1, state: 1, unique_key: 'k1', operate_user_id: 'x', extra_data: {} },
      {
        tools_type: 2,
        state: 3,
        unique_key: 'k2',
        operate_user_id: 'x',
        extra_data: { lesson_user_id: 'a', username: 'A' },
      },
      { tools_type: 3, state: 3, unique_key: 'k3', operate_user_id: 'x', extra_data: draw },
    ],
  });
  const tools = useToolsModule();
  const { restoreAll } = enter(restoreTools);
  restoreAll();
  await vi.advanceTimersByTimeAsync(0);
  expect(tools.isShowRankList).toBe(true);
  expect(tools.responder).toMatchObject({ isOpen: true, isEnd: true, resultUserId: 'a' });
  // The result and the names are there at once, but the choice opens later, within the next 2 s.
  expect(tools.randomSelect).toMatchObject({ isOpen: false, result: 'b', currentUserList: ['a', 'b'] });
  await vi.advanceTimersByTimeAsync(2000);
  expect(tools.randomSelect.isOpen).toBe(true);

  // The closing message falls into the gap before that delayed opening, which must then not take
  // place.
  restoreAll();
  await vi.advanceTimersByTimeAsync(0);
  services.quorvoMsg.receive(Kinds.RANDOM_SELECT_MSG, { action: 'close' });
  await vi.advanceTimersByTimeAsync(2000);
  expect(tools.randomSelect.isOpen).toBe(false);
});

// While the opener is here, nobody has to speak for him and nothing is sent. When he has left,
// whoever enters tells the room of the sign-in and of the random choice, in that order.
test.each([
  ['is here', 1, []],
  ['has left', 0, [Kinds.ATTENDANCE_MSG, Kinds.RANDOM_SELECT_MSG]],
] as const)(
  'whoever enters tells the room of open tools if their opener %s',
  async (_what, is_online, told) => {
    const { services, enter } = enterClass(0);
    useOperateAuthModule().addNewUser(member('An', { is_assistant: 1, is_online }));
    // Both tools name the same opener and key, so An's `is_online` decides for both.
    const opened = { unique_key: 'k1', operate_user_id: 'An' };
    const list = [{ ...opened, tools_type: 3, state: 1, extra_data: {} }];
    services.ToolService.getToolState.mockResolvedValue({ list });
    services.ToolService.getAttendanceInit.mockResolvedValue({ ...opened, exist: 1 });
    enter(restoreTools).restoreAll();
    await vi.advanceTimersByTimeAsync(5000);
    // Telling the room or not makes no difference to this page: the choice is open in either case.
    expect(useToolsModule().randomSelect.isOpen).toBe(true);
    expect(services.quorvoMsg.sent.map(({ type }) => type)).toEqual(told);
  },
);

// The key tells one sign-in from the next. k1 is over, so its repeated start is passed over, while
// k2 is new and runs.
test('a sign-in that is over does not begin again when its start is told once more', () => {
  const { services, enter } = enterClass(1);
  const hear = (action: string, key?: string) =>
    services.quorvoMsg.receive(Kinds.ATTENDANCE_MSG, { action, key, userId: 'An', duration: 30 });
  const isRunning = () => useToolsModule().attendance.isStart;
  enter(restoreTools);
  useRootStore().commit('setLessonState', 1);
  hear('start', 'k1');
  // The end comes without a key and holds for the sign-in that is running.
  hear('end');
  hear('start', 'k1');
  expect(isRunning()).toBe(false);
  hear('start', 'k2');
  expect(isRunning()).toBe(true);
});

// 'contested' reports that orders for this tool have crossed. The server's list is empty, so the
// opening heard last gives way to it.
test('a random choice that a colleague has closed closes again when its opening is heard last', async () => {
  const { services, enter } = enterClass(0);
  enter(restoreTools);
  services.quorvoMsg.emit('contested', Kinds.RANDOM_SELECT_MSG);
  services.quorvoMsg.receive(Kinds.RANDOM_SELECT_MSG, { action: 'open', key: 'k3' });
  // The opening is followed at first; the correction comes within the 10 s below.
  expect(useToolsModule().randomSelect.isOpen).toBe(true);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(useToolsModule().randomSelect.isOpen).toBe(false);
});

// A message may go out long after it was made. The report of its success must not set the tool
// back to what the message says when the page has moved on.
test.each([
  { action: 'open', isOpen: false, what: 'closed since' },
  { action: 'close', isOpen: true, what: 'the next one opened since' },
])('a random choice $what stays so when its own late $action has gone out', ({ action, isOpen }) => {
  const { services, enter } = enterClass(0);
  enter(restoreTools);
  const tools = useToolsModule();
  // Puts the page in the state that is newer than the message, the reverse of its action in both
  // rows.
  tools.commit('setRandomSelectAttr', { key: 'isOpen', value: isOpen });
  services.quorvoMsg.emit(`sendCustomSuccess-${Kinds.RANDOM_SELECT_MSG}`, { data: { action, key: 'k3' } });
  expect(tools.randomSelect.isOpen).toBe(isOpen);
});

// A close counts for the race with its key: that of k1 leaves k2 running, that of k2 ends it.
test('an end of a race that comes late spares the next one', () => {
  const { services, enter } = enterClass(0);
  const hear = (data: object) => services.quorvoMsg.receive(Kinds.SHOW_RESPONDER_MSG, data);
  const isRunning = () => useToolsModule().responder.isStart;
  enter(restoreTools);
  hear({ action: 'start', key: 'k2' });
  hear({ action: 'close', key: 'k1' });
  expect(isRunning()).toBe(true);
  hear({ action: 'close', key: 'k2' });
  expect(isRunning()).toBe(false);
});

// The page couldn't check the dropped order, and what the server answers at that moment may not
// include it. So the state has to be fetched again, and the later answer counts.
test('an order that nobody could check yet makes the answer of that moment old', async () => {
  const { services, enter } = enterClass(0);
  const list = [{ tools_type: 1, state: 1, unique_key: 'k1', operate_user_id: 'x', extra_data: {} }];
  enter(restoreTools).restoreAll();
  services.quorvoMsg.emit('dropped', { type: Kinds.RANK_LIST_MSG });
  services.ToolService.getToolState.mockResolvedValue({ list });
  await vi.advanceTimersByTimeAsync(2000);
  expect(useToolsModule().isShowRankList).toBe(true);
});

test('a question from before the class reaches its students when that begins; a late end is not for the next', async () => {
  const { services, enter } = enterClass(1);
  const machine = useAnswerMachineModule();
  // State 3 here is the time before the lesson; the change to 1 further down is its beginning.
  useRootStore().commit('setLessonState', 3);
  useOperateAuthModule().addNewUser(member('s1'));
  enter(restoreTools);
  const answer = { id: 'q1', userId: 's1', answer: ['1'], questionType: 1, isRight: false };
  // The answer of s1 arrives before this page knows the question. It has to be kept until the
  // question can be read from the server.
  services.quorvoMsg.receive(Kinds.PUT_ANSWER_MSG, { action: 'put', answerInfo: answer });
  services.ToolService.getAnswer.mockResolvedValue({
    question_id: 'q1',
    question_type: 1,
    answer_items: { 0: 1, 1: 1 },
    right_answer: ['1'],
    time_used: 5,
    left_time: 25,
  });
  useRootStore().commit('setLessonState', 1);
  await vi.advanceTimersByTimeAsync(0);
  // The time is the sum of what is used and what is left, 5 + 25 = 30. For this type of question
  // the items come as '1', then '0', though the record lists 0 first.
  expect(machine.getCurrentSelfAnswer).toMatchObject({ id: 'q1', answerItems: ['1', '0'], time: 30 });
  // The message called the answer wrong. It is judged anew by the stored `right_answer`: ['1']
  // matches, so it is right.
  expect(machine.getCurrentAnswerResUser).toMatchObject([{ userId: 's1', answerIsRight: true }]);

  const end = (id: string) =>
    services.quorvoMsg.receive(Kinds.SET_ANSWER_MSG, { action: 'end', answerInfo: { id } });
  // The end of another question must leave q1 on the page; just the end with its own id closes it.
  end('q0');
  expect(machine.getIsShowAnswerMachine).toBe(true);
  end('q1');
  expect(machine.getIsShowAnswerMachine).toBe(false);
});

test('whoever teaches comes back to the results of a question until somebody has closed them', async () => {
  const { services, enter } = enterClass(0);
  const stored = { question_id: 'q1', answer_items: { A: 1 }, right_answer: ['A'], is_finished: 1 };
  // Given once: later requests get the empty record from `enterClass`, as when somebody has closed
  // the results meanwhile.
  services.ToolService.getAnswer.mockResolvedValueOnce(stored);
  const { restoreAll } = enter(restoreTools);
  restoreAll();
  await vi.advanceTimersByTimeAsync(0);
  const machine = useAnswerMachineModule();
  const { isShowAnswerMachine, getAnswerMachineType, getAnswerIsFinish } = machine;
  expect([isShowAnswerMachine, getAnswerMachineType, getAnswerIsFinish]).toEqual([true, 1, true]);
  restoreAll(true);
  await vi.advanceTimersByTimeAsync(0);
  expect(machine.isShowAnswerMachine).toBe(false);

  // Opened on this page, with no question at the server yet. The same empty answer that closed the
  // results a moment ago must leave this one open.
  machine.showAnswerMachine();
  restoreAll(true);
  await vi.advanceTimersByTimeAsync(0);
  expect(machine.isShowAnswerMachine).toBe(true);
});

test('what a short break has held back has the time that is left', async () => {
  const { services, enter } = enterClass(1);
  useRootStore().commit('setLessonState', 1);
  const { clockText } = enter(() => ({ ...restoreTools(), ...useStudentSignIn() }));
  // 20 of the 30 s are over by the server's count, while the message below still offers the full
  // 30.
  const stored = { question_id: 'q1', answer_items: { A: 1 }, time_used: 20, left_time: 10 };
  services.ToolService.getAnswer.mockResolvedValue(stored);
  const time = { continue_time: 30, remaining_time: 10 };
  services.ToolService.getAttendanceInit.mockResolvedValue({ exist: 1, unique_key: 'k9', time });
  // Reports the connection as back after a short break. Messages that come right after it may be
  // old, so their times are checked with the server.
  services.quorvoTim.emit('connection', true);
  const answerInfo = { id: 'q1', answerItems: ['A'], answerRightItems: ['A'], questionType: 0, time: 30 };
  services.quorvoMsg.receive(Kinds.SET_ANSWER_MSG, { action: 'release', answerInfo });
  services.quorvoMsg.receive(Kinds.ATTENDANCE_MSG, { action: 'start', key: 'k9', duration: 30 });
  await vi.advanceTimersByTimeAsync(1000);
  // The start is set 20 s before now, which leaves 10 of the 30 s.
  expect(useAnswerMachineModule().getCurrentAnswerMachine?.startTime).toBe(Date.now() - 20_000);
  // The sign-in goes by `remaining_time`, 10 s, and not by the duration of 30 in the message.
  expect(clockText.value).toBe('00:10');
});

// The server's list of open tools is empty, so the message held back is out of date and its
// opening doesn't last.
test('an award list that is closed again isn’t opened by a message that a short break has held back', async () => {
  const { services, enter } = enterClass(0);
  enter(restoreTools);
  services.quorvoTim.emit('connection', true);
  services.quorvoMsg.receive(Kinds.RANK_LIST_MSG, { action: 'open' });
  await vi.advanceTimersByTimeAsync(1000);
  expect(useToolsModule().isShowRankList).toBe(false);
});

test('after a long break a student sees the tools that are open now', async () => {
  const { services, enter } = enterClass(1);
  const [tools, machine] = [useToolsModule(), useAnswerMachineModule()];
  useRootStore().commit('setLessonState', 1);
  const { restoreAll } = enter(restoreTools);
  const question = { id: 'q1', answerItems: ['A', 'B'], answerRightItems: ['A'], questionType: 0, time: 300 };
  const hear = services.quorvoMsg.receive.bind(services.quorvoMsg);
  // A question, the award list and a sign-in are open before the break. The server knows none of
  // them afterwards, just a race that the student hasn't heard of.
  hear(Kinds.SET_ANSWER_MSG, { action: 'release', answerInfo: question });
  hear(Kinds.RANK_LIST_MSG, { action: 'open' });
  hear(Kinds.ATTENDANCE_MSG, { action: 'start', key: 'k9', duration: 60 });
  // State 2 is a race that is running, so it has to appear both open and started.
  const race = { tools_type: 2, state: 2, unique_key: 'k2', operate_user_id: 'x', extra_data: {} };
  services.ToolService.getToolState.mockResolvedValue({ list: [race] });
  restoreAll(true);
  await vi.advanceTimersByTimeAsync(1000);
  expect(machine.isShowAnswerMachine).toBe(false);
  expect(tools.isShowRankList).toBe(false);
  expect(tools.responder).toMatchObject({ isOpen: true, isStart: true });
  // The sign-in is marked as ended, not just as stopped.
  expect(tools.attendance).toMatchObject({ isStart: false, isEnd: true });
});

test('a sign-in that began during a long break has its own time', async () => {
  const { services, enter } = enterClass(1);
  const { restoreAll, clockText } = enter(() => ({ ...restoreTools(), ...useStudentSignIn() }));
  services.quorvoMsg.receive(Kinds.ATTENDANCE_MSG, { action: 'start', key: 'k1', duration: 30 });
  // Of the 30 s of k1 there are 10 left now. Were its clock to go on, the page would show 00:10.
  await vi.advanceTimersByTimeAsync(20_000);
  const time = { continue_time: 300, remaining_time: 200 };
  services.ToolService.getAttendanceInit.mockResolvedValue({ exist: 1, unique_key: 'k2', time });
  restoreAll(true);
  await vi.advanceTimersByTimeAsync(0);
  // k2 has 200 of its 300 s left, which is 3 min 20 s.
  expect(clockText.value).toBe('03:20');
});

// Whatever was ordered during the break is lost to the page, so it compares the stored share with
// its own and makes up the order itself: quit, switch, or none when 'a' still shares.
test.each([
  ['ended', {}, { action: 'quit', content: { prePuppetId: 'a' } }],
  [
    'went on to the next',
    { is_multi_share: 1, controller_id: 't', puppet_id: 'b' },
    { action: 'switch', content: { controllerId: 't', puppetId: 'b', prePuppetId: 'a' } },
  ],
  ['stayed as it was', { is_multi_share: 1, controller_id: 't', puppet_id: 'a' }, undefined],
])('after a long break a share of several screens that %s is followed', async (_what, stored, order) => {
  const { services, enter } = enterClass(1);
  useRootStore().commit('setLessonState', 1);
  useScreenShareModule().commit('setScreenSharingType', 'multi');
  // This id comes back as `prePuppetId` in the order, for whoever has to take down the old screen.
  useScreenShareModule().commit('updateCurrentSharingUserId', 'a');
  const { restoreAll } = enter(restoreTools);
  services.ToolService.getMultiScreenShareDetail.mockResolvedValue(stored);
  // Stays undefined when no order is given, which is what the last row expects.
  let heard: unknown;
  services.quorvoMsg.on(`getCustomMsg-${Kinds.SCREEN_SHARE_MSG}`, ({ data }) => (heard = data));
  restoreAll(true);
  await vi.advanceTimersByTimeAsync(0);
  expect(heard).toEqual(order);
});

// An empty answer from the server isn't enough to end a share begun here, since it may not have
// heard of it yet. It counts once the room has been left and entered again after the launch, as in
// the third row.
test.each([
  ['goes on while the server does not know of it', { hasBreak: false, isReturn: false, stored: {} }, 0],
  ['goes on when it began just after a break', { hasBreak: false, isReturn: true, stored: {} }, 0],
  ['is over for everybody after a long break', { hasBreak: true, isReturn: true, stored: {} }, 1],
])(
  'a share that its leader has begun on this page %s',
  async (_what, { hasBreak, isReturn, stored }, ends) => {
    const { services, enter } = enterClass(0);
    const onSharing = vi.fn();
    const { restoreAll } = enter(() => useToolRestore({ onSharing }));
    services.ToolService.getMultiScreenShareDetail.mockResolvedValue(stored);
    const { quorvoMsg } = services;
    quorvoMsg.emit('txim-init', true);
    // The launch goes out after the entry; the second row comes back with `isReturn` but has no
    // break since this point.
    quorvoMsg.sentCustomMsg({ type: Kinds.SCREEN_SHARE_MSG, data: { action: 'launch' } });
    const share = useScreenShareModule();
    share.commit('setScreenSharingType', 'multi');
    share.commit('setControllerId', 'me');
    await vi.advanceTimersByTimeAsync(0);
    if (hasBreak) for (const isIn of [false, true]) quorvoMsg.emit('txim-init', isIn);
    restoreAll(isReturn);
    await vi.advanceTimersByTimeAsync(2000);
    // `onSharing` is told of the end exactly once. It is a mock and changes nothing, so the store
    // still holds the share in each row.
    expect([onSharing.mock.calls.length, share.getIsMultiShare]).toEqual([ends, true]);
  },
);

// With no result heard, the page asks the server and follows what it finds: closed, over with a
// winner, or running anew.
test.each<[what: string, role: 0 | 1, list: object[], shown: object]>([
  ['was closed', 0, [], { isOpen: false }],
  ['was closed', 1, [], { isOpen: false }],
  [
    'is over',
    1,
    [{ tools_type: 2, state: 3, extra_data: { lesson_user_id: 'a', username: 'A' } }],
    { isEnd: true, resultUserName: 'A' },
  ],
  ['has begun anew', 1, [{ tools_type: 2, state: 2, extra_data: {} }], { isStart: true, isEnd: false }],
])('who hears no result of a race learns that it %s (role %i)', async (_what, role, list, shown) => {
  const { services, enter } = enterClass(role);
  useRootStore().commit('setLessonState', 1);
  enter(restoreTools);
  services.ToolService.getToolState.mockResolvedValue({ list });
  services.quorvoMsg.receive(Kinds.SHOW_RESPONDER_MSG, { action: 'start', key: 'k1', userId: 't' });
  // At 19 s the page still waits for the result by itself. By 25 s it has asked and shows the
  // server's state.
  await vi.advanceTimersByTimeAsync(19_000);
  expect(useToolsModule().responder).toMatchObject({ isOpen: true, isEnd: false });
  await vi.advanceTimersByTimeAsync(6000);
  expect(useToolsModule().responder).toMatchObject(shown);
});

test('a teacher who leaves takes no race and no pick from the students who are there', async () => {
  const { services, enter } = enterClass(1);
  useRootStore().commit('setLessonState', 1);
  // The composable's own `restoreTools`, which adopts what the server holds; it goes by `adopt`
  // here because the helper above has the same name.
  const { restoreTools: adopt } = enter(restoreTools);
  const tools = useToolsModule();
  const result = { userId: 'a' };
  const stored = [
    { tools_type: 2, state: 2, unique_key: 'k2', operate_user_id: 't', extra_data: { left_time: 6 } },
    { tools_type: 3, state: 3, unique_key: 'k3', extra_data: { rand_list: [result], rand_res: result } },
  ];
  services.ToolService.getToolState.mockResolvedValue({ list: stored });
  const hear = services.quorvoMsg.receive.bind(services.quorvoMsg);
  hear(Kinds.RANDOM_SELECT_MSG, { action: 'open', key: 'k3' });
  hear(Kinds.RANDOM_SELECT_MSG, { action: 'start', result, userList: [result] });
  hear(Kinds.SHOW_RESPONDER_MSG, { action: 'start', key: 'k2', userId: 't' });
  // Called as after the leave of the teacher: the race runs on, and the choice stays with its
  // result.
  adopt();
  await vi.advanceTimersByTimeAsync(1000);
  expect(tools.responder).toMatchObject({ isStart: true, isUsing: false });
  hear(Kinds.SHOW_RESPONDER_MSG, { action: 'end', userId: 'a', userName: 'A' });
  // `slice(1)` leaves the race out and keeps the choice. After the end of the race the page finds
  // this out without another `adopt`, so the race closes and the choice stays open.
  services.ToolService.getToolState.mockResolvedValue({ list: stored.slice(1) });
  await vi.advanceTimersByTimeAsync(1000);
  expect([tools.responder.isOpen, tools.randomSelect.isOpen]).toEqual([false, true]);
});

// Four answers from two students count as 2. In the second race the same two count afresh: 2
// again, neither 4 nor 0.
test('a student who answers a race again and again counts once in it', () => {
  const { services, enter } = enterClass(0);
  enter(restoreTools);
  const tools = useToolsModule();
  const counts = ['k1', 'k2'].map((key) => {
    services.quorvoMsg.receive(Kinds.SHOW_RESPONDER_MSG, { action: 'start', key, userId: 't' });
    for (const id of ['a', 'a', 'b', 'a']) {
      services.quorvoMsg.receive(Kinds.STUDENT_RESPONDER_MSG, { action: 'answer', userId: id }, id);
    }
    return tools.responder.responsedCount;
  });
  expect(counts).toEqual([2, 2]);
});

// Both failures carry the same message. The code decides whether it is shown as the reason.
test.each([
  ['refused', 403, '开课前30分钟内可进入教室'],
  ['without an answer', FailureCodes.NO_ANSWER, ''],
])('who is %s in place of the classroom reads why', (_how, code, reason) => {
  const { services, enter } = enterClass(1);
  const { isInitSuccessful, refusal } = enter(useRoomLife);
  services.emit('initOptionsError', new HttpFailure({ url: '', msg: '开课前30分钟内可进入教室', code }));
  expect([isInitSuccessful.value, refusal.value]).toEqual([false, reason]);
});

test('a lesson that is over shows its replay; one that ends here is left 20 s later', async () => {
  const { services, enter } = enterClass(0);
  const root = useRootStore();
  const { layoutState, lookBackUrl } = enter(useRoomLife);
  // The lesson is over before the options have loaded, so he gets the replay and the room isn't
  // set up at all.
  root.commit('setLessonState', 2);
  services.emit('initOptionsCallback');
  await vi.advanceTimersByTimeAsync(0);
  expect([layoutState.value, lookBackUrl.value]).toEqual([false, 'https://replay/lesson.m3u8']);
  expect(services.initRoom).not.toHaveBeenCalled();

  // The same page now goes through a lesson that runs, so that its end can be seen from inside the
  // classroom.
  root.commit('setLessonState', 1);
  services.emit('initOptionsCallback');
  await vi.advanceTimersByTimeAsync(0);
  expect(layoutState.value).toBe(true);
  const { destroy } = services.quorvoBoard;
  // Marks the end as one brought about by a click, before the change of state that makes the page
  // look at it.
  services.courseManage.isAfterClassByClick.mockReturnValue(true);
  root.commit('setLessonState', 2);
  await vi.advanceTimersByTimeAsync(19_000);
  // At 19 s the board has been taken down already, but the room for sound and video is still held.
  // It is left with the twentieth second, together with the logout from the chat.
  expect([destroy.mock.calls.length, services.quorvoTrtc.exitRoom.mock.calls.length]).toEqual([1, 0]);
  await vi.advanceTimersByTimeAsync(1000);
  expect(services.quorvoTrtc.exitRoom).toHaveBeenCalledWith('afterClass');
  expect(services.quorvoTim.logout).toHaveBeenCalled();
});
