/*
 * Tests how the class controller begins, ends, extends and leaves a class when messages or server
 * answers are lost, late or doubled. The stores are real and fresh for each test, while the shell,
 * recorder, server commands and message service are fakes. Tests set `entry`, `isConnected` and
 * similar variables to choose what the fakes answer, then read `sent`, `steps` and the mocks'
 * calls. Where the controller waits or tries again, fake timers move the clock, and they have to
 * be installed before the controller is created.
 */
import { createPinia, setActivePinia } from 'pinia';
import { beforeEach, expect, test, vi } from 'vitest';
import { wait } from '@common/wait';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import { useOperateAuthModule, usePersonalInfoModule, useRootStore, useToolsModule } from '@classroom/store';
import { FailureCodes, HttpFailure } from '@foundation/http';
import { installFakeShell } from '@foundation/testing/fake-shell';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { getUserInfoByKey } from '../own-record';

const ipc = { consoleLog: vi.fn(), closeBigClass: vi.fn(), stopShareRecord: vi.fn() };
vi.mock('@classroom/bridge', () => ({ bigClassIpc: ipc }));
/**
 * One recorder for all tests. `isRunning` stays true whatever is called, so tests judge by the
 * calls of `start` and `stop`.
 */
const recording = {
  init: vi.fn(async () => {}),
  start: vi.fn(async () => {}),
  stop: vi.fn(async () => {}),
  stopLocal: vi.fn(),
  isRunning: true,
};
vi.mock('./recording', () => ({
  Recording: vi.fn(function () {
    // An object returned from a function called with `new` becomes the result, so `new
    // Recording()` yields the shared recorder. An arrow function couldn't be constructed.
    return recording;
  }),
}));
/**
 * Orders succeed unless a test overrides the next answer. The two times are one hour apart, hence
 * the 3600 seconds in the test of the extension.
 */
const commands = {
  testInBeforeClass: vi.fn(async () => ({})),
  postLessonState: vi.fn(async () => ({
    actual_start_time: '2026-12-31 10:00:00',
    stop_time: '2026-12-31 11:00:00',
  })),
  delayClass: vi.fn(async () => {}),
  setVideoPlace: vi.fn(async () => {}),
};
vi.mock('../class-commands', () => ({ classCommands: commands }));
/**
 * Imported only now: `vi.mock` is hoisted, and the factories read `ipc` and `commands`. A static
 * import would run them before these constants have their values.
 */
const { ClassController } = await import('./class-controller');

const logout = vi.fn(async () => {});
const exitRoom = vi.fn();
/**
 * A lost answer: the server may or may not have carried out the order. `refusal` below is a
 * definite no, and the tests expect the two to be handled differently.
 */
const silence = new HttpFailure({ url: '', code: FailureCodes.NO_ANSWER, msg: 'Failed to fetch' });

/** Kind and state of each message that went out. */
let sent: [number, number | undefined][];
/**
 * Decides whether a message succeeds or fails. `Messages.isConnected` is a separate field that
 * stays true, so a broken connection shows only in the outcome of sending.
 */
let isConnected: boolean;
let steps: string[];
let isTeacherRole: boolean;
/**
 * The planned end as the lesson data have it. `beforeEach` doesn't reset it, so a test that
 * depends on it has to set it first, for example by beginning the class.
 */
let stopTime: string;
/** The next question about the class is refused. */
let isBusy = false;
/**
 * Holds back the answer of `reloadEntryInfo`, so that something else can happen while the question
 * is open.
 */
let answerAfterMs = 0;
const refusal = new Error('refused');
/** The server's answer at the entry. */
let entry: { lesson_state: number; stop_time?: string; is_hidden_video?: 1 };

class Messages extends TinyEventEmitter<Record<string, [object]>> {
  readonly isConnected = true;
  isSending = () => false;
  /**
   * `push` returns the new length, which makes the ids m1, m2 and so on. The outcome follows in a
   * microtask, when the caller already has the message and can recognise its id.
   */
  sentCustomMsg({ type, data }: { type: number; data: { lessonState?: number } }) {
    const message = { id: `m${sent.push([type, data.lessonState])}` };
    const outcome = isConnected ? 'sendCustomSuccess' : 'sendCustomFail';
    queueMicrotask(() => this.emit(outcome, message));
    return message;
  }
  /**
   * Plays a message from another client; unlike `sentCustomMsg` it leaves `sent` alone.
   */
  hear(message: { type: number; data: object }) {
    this.emit(`getCustomMsg-${message.type}`, message);
  }
}

/**
 * Passes in only the parts the tests need, which is why the options are cast to `never`. A test
 * that plays messages itself hands over its own `Messages`.
 */
function createController(quorvoMsg = new Messages()) {
  const controller = new ClassController({
    user: {
      isStaff: () => true,
      isTeacherRole: () => isTeacherRole,
      // A refusal uses up `isBusy`, so the next question is answered. `entry` is read after the
      // wait: what a test changes meanwhile is part of the answer. The known end stays if `entry`
      // has none.
      reloadEntryInfo: async () => {
        if (isBusy) {
          isBusy = false;
          throw refusal;
        }
        if (answerAfterMs) await wait(answerAfterMs);
        stopTime = entry.stop_time ?? stopTime;
        return { self: entry };
      },
      getUserInfo: getUserInfoByKey,
      getOperateAuthUserList: async () => true,
    },
    quorvoMsg,
    quorvoTrtc: { rtcCloud: { setAudioPlayoutVolume: vi.fn() }, exitRoom },
    log: { recordAction: async () => {} },
    quorvoTim: { on: vi.fn(), logout },
    lesson: {
      // Writes to the real store, so `inClass`, `afterClass` and `interactiveStage` in the tests
      // follow from the state the controller chose.
      changeLessonState: (state: 0 | 1 | 2 | 3) => useRootStore().commit('setLessonState', state),
      getPlatformNumber: async () => ({ platform_user: 0 }),
      getLessonData: () => ({ stopTime, platformUser: 1 }),
      changeLocalLessonData: (fields: { stop_time: string }) => (stopTime = fields.stop_time),
    },
  } as never);
  controller.on('class-begin-callback', (step) => steps.push(step));
  controller.on('class-over-callback', (step) => steps.push(step));
  return controller;
}

// `clearAllMocks` forgets the calls but keeps the implementations, so a test that replaces one for
// good has to put it back itself.
beforeEach(() => {
  installFakeShell();
  setActivePinia(createPinia());
  vi.clearAllMocks();
  answerAfterMs = 0;
  [sent, steps, isConnected, isTeacherRole, entry] = [[], [], true, true, { lesson_state: 0 }];
});

// Covers two calls at the same time and a third when the class is already running. The state goes
// out first, and the begin message follows once the server has agreed.
test('a class begins once, however often it is asked to', async () => {
  const controller = createController();
  await Promise.all([controller.classBegin(), controller.classBegin()]);
  await controller.classBegin();
  expect(sent).toEqual([
    [Kinds.LESSON_STATE_MSG, 1],
    [Kinds.BEGIN_CLASS_MSG, undefined],
  ]);
  expect(steps).toEqual(['classBeginSuccess']);
  expect([useRootStore().inClass, recording.start.mock.calls.length]).toEqual([true, 1]);
});

// Only the second message arrives, and `entry` still says 0, so the message itself must be enough
// to put the member in class.
test('whoever missed the first message of a begin while entering is in class', async () => {
  useRootStore().commit('setLessonState', 3);
  [isTeacherRole, entry] = [false, { lesson_state: 0 }];
  const messages = new Messages();
  createController(messages);
  messages.emit(`getCustomMsg-${Kinds.BEGIN_CLASS_MSG}`, { data: {} });
  await vi.waitFor(() => expect(useRootStore().inClass).toBe(true));
});

// Knowing that the class runs is not enough: recording waits for `txim-init`, and then resumes
// instead of beginning anew.
test('a class that runs already is recorded on once its room is entered', () => {
  useRootStore().commit('setLessonState', 1);
  const messages = new Messages();
  createController(messages);
  expect(recording.start).not.toHaveBeenCalled();
  messages.emit('txim-init', {});
  expect(recording.start).toHaveBeenCalledExactlyOnceWith('resume');
});

// The state message alone starts the recording. The start time follows with the second message:
// 10:00:05 less 10:00:00 gives 5 seconds.
test('the teacher’s client records a class that an assistant began while it was cut off, and knows its time', () => {
  const messages = new Messages();
  const controller = createController(messages);
  const current_time = '2026-12-31 10:00:05';
  usePersonalInfoModule().commit('setClassTimes', { actual_start_time: '', current_time });
  messages.emit(`getCustomMsg-${Kinds.LESSON_STATE_MSG}`, { data: { lessonState: 1 } });
  expect(recording.start).toHaveBeenCalledExactlyOnceWith('resume');
  const data = { actualStartTime: '2026-12-31 10:00:00' };
  messages.emit(`getCustomMsg-${Kinds.BEGIN_CLASS_MSG}`, { data });
  expect(controller.getRangeTime()).toBe(5);
});

// The members had already been told state 1, so they need a second message that takes it back.
test('a begin that the server refuses is taken back for everybody', async () => {
  commands.postLessonState.mockRejectedValueOnce(new Error('refused'));
  await createController().classBegin();
  expect(sent.map(([, state]) => state)).toEqual([1, 0]);
  expect([steps, useRootStore().inClass]).toEqual([['classBeginFail'], false]);
});

// The first answer is lost in each row. `then` is the answer to the repeated order, and `holds`
// the state the server reports when asked. A refused repeat doesn't settle the matter: with state
// 1 held, a begin counts as done, since the lost request had worked. With 0 held it is taken back
// to 3, where this client started.
test.each([
  { order: 'begin', then: 'done', told: [1, undefined], says: 'classBeginSuccess', inClass: true },
  { order: 'begin', then: refusal, holds: 0, told: [1, 3], says: 'classBeginFail', inClass: false },
  { order: 'begin', then: refusal, holds: 1, told: [1, undefined], says: 'classBeginSuccess', inClass: true },
  { order: 'end', then: 'done', told: [2], says: 'classOverSuccess', inClass: false },
  { order: 'end', then: refusal, holds: 1, told: [], says: 'classOverFail', inClass: true },
  // The server is too busy to say at once what holds.
  {
    order: 'end',
    then: refusal,
    isBusy: true,
    holds: 2,
    told: [2],
    says: 'classOverSuccess',
    inClass: false,
  },
])('the answer to "$order" is lost, the next one says: $then; state $holds holds', async (row) => {
  vi.useFakeTimers();
  useRootStore().commit('setLessonState', row.order === 'begin' ? 3 : 1);
  useRootStore().commit('setCanRecord', false);
  if (row.holds !== undefined) {
    const times = { actual_start_time: '2026-12-31 10:00:00', stop_time: '2026-12-31 11:00:00' };
    entry = { ...times, lesson_state: row.holds };
  }
  commands.postLessonState.mockRejectedValueOnce(silence);
  if (row.then === refusal) commands.postLessonState.mockRejectedValueOnce(refusal);
  isBusy = row.isBusy ?? false;
  // A recorder that fails to stop must not change the outcome of ending the class.
  recording.stop.mockRejectedValue(silence);
  const controller = createController();
  const done = row.order === 'begin' ? controller.classBegin() : controller.classOver();
  await vi.advanceTimersByTimeAsync(1000);
  // While the outcome is open neither success nor failure is told; `change` shows that the answer
  // is missing.
  expect([steps, controller.change.value]).toEqual([[], 'unanswered']);
  await vi.advanceTimersByTimeAsync(10_000);
  await done;
  vi.useRealTimers();
  // The rejection set above would last into later tests, so it is undone before the remaining
  // expectations can fail.
  recording.stop.mockResolvedValue();
  expect(sent.map(([, state]) => state)).toEqual(row.told);
  expect(steps).toEqual([row.says]);
  expect([useRootStore().inClass, controller.change.value]).toEqual([row.inClass, '']);
});

// The state message puts the member in class at once. No begin message follows and `entry` says 0,
// so within 20 seconds the client leaves the class state again.
test('a begin that nobody confirms is looked up, and taken back', async () => {
  vi.useFakeTimers();
  useRootStore().commit('setLessonState', 3);
  isTeacherRole = false;
  const messages = new Messages();
  createController(messages);
  messages.emit(`getCustomMsg-${Kinds.LESSON_STATE_MSG}`, { data: { lessonState: 1 } });
  expect(useRootStore().inClass).toBe(true);
  await vi.advanceTimersByTimeAsync(20_000);
  vi.useRealTimers();
  expect(useRootStore().interactiveStage).toBe(true);
});

test('a class whose begin is confirmed while it is looked up goes on', async () => {
  vi.useFakeTimers();
  const messages = new Messages();
  createController(messages);
  messages.hear({ type: Kinds.LESSON_STATE_MSG, data: { lessonState: 1 } });
  // The question must still be open when the begin message arrives at 20 seconds. With 7 seconds
  // to answer, it has to be asked after second 13; if the controller's waiting time changes, adapt
  // these numbers, or the test proves nothing.
  answerAfterMs = 7000;
  await vi.advanceTimersByTimeAsync(20_000);
  messages.hear({ type: Kinds.BEGIN_CLASS_MSG, data: { actualStartTime: 'now', stopTime: 'later' } });
  await vi.advanceTimersByTimeAsync(10_000);
  vi.useRealTimers();
  expect(useRootStore().inClass).toBe(true);
});

// The end needs one message, where a begin needs two. The third call comes when the class is
// already over.
test('a class ends once, though teacher and assistant press at the same time', async () => {
  useRootStore().commit('setLessonState', 1);
  useRootStore().commit('setCanRecord', false);
  const controller = createController();
  await Promise.all([controller.classOver(), controller.classOver()]);
  await controller.classOver();
  expect(sent).toEqual([[Kinds.LESSON_STATE_MSG, 2]]);
  expect(useRootStore().afterClass).toBe(true);
});

// Sending is repeated until a message gets through. The 9 seconds after the connection is back
// leave room for a surplus message, which would make the list longer than three.
test('the members hear of the end as soon as there is a connection', async () => {
  vi.useFakeTimers();
  useRootStore().commit('setLessonState', 1);
  useRootStore().commit('setCanRecord', false);
  isConnected = false;
  await createController().classOver();
  await vi.advanceTimersByTimeAsync(3000);
  isConnected = true;
  await vi.advanceTimersByTimeAsync(9000);
  vi.useRealTimers();
  expect(sent.map(([, state]) => state)).toEqual([2, 2, 2]);
});

test('a class whose end the server refuses goes on, and is recorded', async () => {
  useRootStore().commit('setLessonState', 1);
  commands.postLessonState.mockRejectedValueOnce(new Error('refused'));
  await createController().classOver();
  expect([useRootStore().inClass, sent]).toEqual([true, []]);
  // `invocationCallOrder` counts across all mocks, so this shows that the recording was stopped
  // first and then started again.
  expect(recording.start.mock.invocationCallOrder[0]).toBeGreaterThan(
    recording.stop.mock.invocationCallOrder[0]!,
  );
});

test('an extension moves the planned end, unless it is refused', async () => {
  const controller = createController();
  await controller.classBegin();
  expect(controller.getOverTime()).toBe(3600);
  // Changes only what the server will answer next; the controller has to ask before it knows the
  // new end.
  const end = (time: string) => void (entry = { lesson_state: 1, stop_time: `2026-12-31 ${time}:00` });
  commands.delayClass.mockImplementationOnce(async () => end('11:30'));
  await controller.delayClass(1800);
  commands.delayClass.mockRejectedValueOnce(new Error('Too often'));
  await expect(controller.delayClass(1800)).rejects.toThrow();
  expect(controller.getOverTime()).toBe(5400);
  // The server has done it, and a colleague's message or a short break may have told the new end already.
  commands.delayClass.mockImplementationOnce(async () => {
    end('12:00');
    throw silence;
  });
  // The answer is lost, but the server now says 12:00 instead of 11:30, so the order counts as
  // done and doesn't reject. From 10:00 that makes 7200 seconds.
  await controller.delayClass(1800);
  expect(controller.getOverTime()).toBe(7200);

  // A colleague has just answered the same question.
  commands.delayClass.mockClear();
  // The server's end is already half an hour past the 12:00 known here. That fulfils the wish, so
  // no request goes out, which would have extended the class twice.
  end('12:30');
  await controller.delayClass(1800);
  expect([controller.getOverTime(), commands.delayClass.mock.calls]).toEqual([9000, []]);
});

// The message goes out before the request. If it fails, the server is never asked, and nothing has
// to be taken back.
test('a begin that reaches nobody changes nothing', async () => {
  isConnected = false;
  await createController().classBegin();
  expect([steps, commands.postLessonState.mock.calls.length]).toEqual([['sentImFail'], 0]);
});

// Here the server comes first and the message second, so a failed message makes a second request
// necessary that restores 0.
test('videos that the others still see are not hidden from whoever enters later', async () => {
  isConnected = false;
  await expect(createController().hideVideoArea(true)).resolves.toBe(false);
  expect(commands.setVideoPlace.mock.calls).toEqual([[1], [0]]);
});

test("an order about the videos that reaches nobody doesn't undo a colleague's", async () => {
  vi.useFakeTimers();
  isConnected = false;
  const controller = createController();
  const isHidden = vi.fn();
  controller.on('hideVideoArea', isHidden);
  // Not awaited yet, so that the colleague's change falls between the order and its failure. What
  // is written back is then 1, the colleague's state.
  const order = controller.hideVideoArea(false);
  useToolsModule().commit('hideVideoArea', true);
  await order;
  expect(commands.setVideoPlace.mock.calls).toEqual([[0], [1]]);
  // By then the server's older answer may have said otherwise here.
  isConnected = true;
  entry.is_hidden_video = 1;
  await vi.advanceTimersByTimeAsync(5000);
  vi.useRealTimers();
  expect(isHidden.mock.calls).toEqual([[true]]);
});

test('of two orders about the videos the room hears the later one, however slow the first request is', async () => {
  const controller = createController();
  const isHidden = vi.fn();
  controller.on('hideVideoArea', isHidden);
  const begun: ((value: void) => void)[] = [];
  // Keeps the first request open until the test calls `begun[0]`; the second one is answered at
  // once.
  commands.setVideoPlace.mockImplementationOnce(() => new Promise((end) => void begun.push(end)));
  const orders = [controller.hideVideoArea(true), controller.hideVideoArea(false)];
  await Promise.resolve();
  begun[0]!();
  expect(await Promise.all(orders)).toEqual([true, true]);
  expect(commands.setVideoPlace.mock.calls).toEqual([[1], [0]]);
  expect(isHidden.mock.calls).toEqual([[false]]);
});

// The colleague's message arrives while the own request is under way. `entry` has no hidden
// videos, so the controller tells false a second time, although its own order was true.
test('of two who order the videos at once both tell what the server has, whose answer was slower', async () => {
  const messages = new Messages();
  const controller = createController(messages);
  const isHidden = vi.fn();
  controller.on('hideVideoArea', isHidden);
  commands.setVideoPlace.mockImplementationOnce(async () => {
    const colleague = { userId: 'a1', data: { state: false } };
    messages.emit(`getCustomMsg-${Kinds.HIDE_VIDEO_AREA_MSG}`, colleague);
  });
  expect(await controller.hideVideoArea(true)).toBe(true);
  expect(isHidden.mock.calls).toEqual([[false], [false]]);
});

// The first request is lost and the second refused, yet `entry` says hidden. The order therefore
// succeeds, and the others still have to be told.
test('videos that a lost request has hidden are hidden for everybody, though the server refuses the next one', async () => {
  vi.useFakeTimers();
  const controller = createController();
  entry = { lesson_state: 1, is_hidden_video: 1 };
  commands.setVideoPlace.mockRejectedValueOnce(silence).mockRejectedValueOnce(refusal);
  const order = controller.hideVideoArea(true);
  await vi.advanceTimersByTimeAsync(5000);
  vi.useRealTimers();
  expect(await order).toBe(true);
  expect(sent).toEqual([[Kinds.HIDE_VIDEO_AREA_MSG, undefined]]);
});

test('an old answer about the podium does not undo what an administrator has changed', async () => {
  const controller = createController();
  const question = controller.getPlatformNumber();
  // Comes before the question is awaited, so the fake's answer of 0 can only be handled after this
  // change.
  controller.keepPlatformNumber(1, Infinity);
  expect(await question).toBe(6);
});

// Nothing is awaited here, so the number must be in the store as soon as the controller exists.
test('the podium has its places also while the server does not tell them', () => {
  createController();
  expect(useRootStore().platformNum).toBe(6);
});

// The columns are who leaves, whether that is a teacher, whether a teacher is in the members'
// list, and how often the recorder is stopped.
test.each([
  ['the teacher', true, true, 1],
  ['an assistant while a teacher stays', false, true, 0],
  ['the last of the teaching side', false, false, 1],
])('recording pauses when %s leaves: %#', async (_who, isTeacher, hasTeacher, pauses) => {
  isTeacherRole = isTeacher;
  useRootStore().commit('setLessonState', 1);
  const teacher = { user_id: 't1', role: 0, is_assistant: 0, is_online: 1 } as never;
  if (hasTeacher) useOperateAuthModule().addNewUser(teacher);
  await createController().closeBigClass();
  expect(recording.stop).toHaveBeenCalledTimes(pauses);
  expect(ipc.closeBigClass).toHaveBeenCalledWith('close');
});

test('a class whose server is lost can be left soon, and is recorded no longer', async () => {
  vi.useFakeTimers();
  useRootStore().commit('setLessonState', 1);
  // A logout that never ends: without a time limit, `await closed` would hang.
  logout.mockReturnValueOnce(new Promise(() => {}));
  const closed = createController().closeBigClass();
  await vi.advanceTimersByTimeAsync(5000);
  vi.useRealTimers();
  await closed;
  expect(ipc.stopShareRecord.mock.invocationCallOrder[0]).toBeLessThan(
    ipc.closeBigClass.mock.invocationCallOrder[0]!,
  );
});

test('a refresh says good-bye before the room is left, and waits for no lost server', async () => {
  vi.useFakeTimers();
  useRootStore().commit('setLessonState', 1);
  logout.mockReturnValueOnce(new Promise(() => {}));
  const stored = vi.fn();
  vi.stubGlobal('localStorage', { setItem: stored });
  const controller = createController();
  void controller.reopenClass();
  void controller.reopenClass();
  // Just short of 5 seconds the logout is still waited for and the room is kept; the last 100 ms
  // reach the limit. The second call must not log out again.
  await vi.advanceTimersByTimeAsync(4900);
  expect([controller.isReopening.value, logout.mock.calls.length, exitRoom.mock.calls.length]).toEqual([
    true,
    1,
    0,
  ]);
  await vi.advanceTimersByTimeAsync(100);
  vi.useRealTimers();
  expect(exitRoom).toHaveBeenCalledOnce();
});

// The known time is 5 seconds before the start, which would give -5. It counts as 0, and 2 seconds
// later as 2; merely cutting off negative values would still show 0 then.
test('a client that heard the server’s time late begins at 00:00:00 as well, and counts on at once', async () => {
  vi.useFakeTimers();
  usePersonalInfoModule().commit('setClassTimes', {
    actual_start_time: '',
    current_time: '2026-12-31 09:59:55',
  });
  const controller = createController();
  await controller.classBegin();
  expect(controller.getRangeTime()).toBe(0);
  vi.advanceTimersByTime(2000);
  expect(controller.getRangeTime()).toBe(2);
  vi.useRealTimers();
});

// From 10:00:00 to 10:05:00 are 300 seconds, plus the 4 after the times arrived. The 2 seconds
// before that must not count, or the result would be 306.
test('the time in class goes on while the room still loads', () => {
  vi.useFakeTimers();
  const controller = createController();
  const times = { actual_start_time: '2026-12-31 10:00:00', current_time: '2026-12-31 10:05:00' };
  vi.advanceTimersByTime(2000);
  usePersonalInfoModule().commit('setClassTimes', times);
  vi.advanceTimersByTime(4000);
  expect(controller.getRangeTime()).toBe(304);
  vi.useRealTimers();
});
