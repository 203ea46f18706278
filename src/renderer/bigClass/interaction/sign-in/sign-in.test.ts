// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useToolsModule } from '@classroom/store';
import { FailureCodes, HttpFailure } from '@foundation/http';
import { openClass } from '../../testing/open-class';

/**
 * Shared by all tests, which count here what the user was told.
 */
const toast = { error: vi.fn(), warning: vi.fn(), success: vi.fn() };
vi.mock('@foundation/ui', async () => ({
  ...{ toast, isConfirmed: async () => true, dismissConfirm() {} },
  useRecovery: (await import('@foundation/ui/loading/use-recovery')).useRecovery,
}));
// Permission is granted at once, so the tests begin with the requests that follow it.
vi.mock('../../tool-window/tool-closing', () => ({
  useToolClose: () => ({ checkToolAuth: async () => 'token' }),
}));

/**
 * A request without an answer: it may have reached the server. The other failures below stand for
 * a refusal.
 */
const silence = new HttpFailure({ url: '', msg: 'Failed to fetch', code: FailureCodes.NO_ANSWER });
/**
 * True means that the class has heard the message; a test queues false for one that reached
 * nobody.
 */
const send = vi.fn(async (_message: { data: { action: string } }) => true);
const updateToolState = vi.fn(async (..._values: unknown[]) => ({}));
const signAttendance = vi.fn(async () => ({}));
const services = {
  courseManage: { sendLessonParamsByIm: send },
  ToolService: {
    addTool: async () => ({ unique_key: 'k1' }),
    updateToolState,
    signAttendance,
    // Without `exist` no sign-in is running for the server, so an end whose answer was lost counts
    // as done, and its message may be repeated.
    getAttendanceInit: async () => ({}),
  },
};
/**
 * Loaded after the constants above: `vi.mock` is hoisted, but its factory reads `toast` when the
 * mocked module is first imported.
 */
const { useStudentSignIn } = await import('./use-student-sign-in');
const { useTeacherSignIn } = await import('./use-teacher-sign-in');

const enterClass = () => openClass({ services });
let room: ReturnType<typeof enterClass>;
beforeEach(() => {
  vi.useFakeTimers();
  // Clears the recorded calls but keeps the implementations, so a test that sets a lasting one has
  // to set it back.
  vi.clearAllMocks();
  room = enterClass();
  useToolsModule().commit('setAttendanceState', { isOpen: true });
});
afterEach(() => vi.useRealTimers());

test('a sign-in begins only when the class has heard of it, and the class hears of its end', async () => {
  const teacher = room.enter(useTeacherSignIn);
  teacher.duration.value = 30_000;
  send.mockResolvedValueOnce(false);
  await teacher.handleStart();
  // The class was not told, so the last request ends the own sign-in 'k1' on the server, and
  // nothing has started here.
  expect([teacher.state.value.isStart, updateToolState.mock.lastCall]).toEqual([false, [9, 3, 'k1']]);
  await teacher.handleStart();
  expect(teacher.state.value).toMatchObject({ isStart: true, leftTime: 30_000 });

  // The first message of the end is lost as well. The sign-in still ends here, and the message is
  // repeated within the five seconds.
  send.mockClear().mockResolvedValueOnce(false);
  await teacher.handleStop();
  await vi.advanceTimersByTimeAsync(5000);
  expect(teacher.state.value.isEnd).toBe(true);
  expect(send.mock.calls.map(([{ data }]) => data.action)).toEqual(['end', 'end']);
});

test('a sign-in of which the class was not told ends for those who came back into it', async () => {
  const teacher = room.enter(useTeacherSignIn);
  teacher.duration.value = 30_000;
  // The first false is for the start, the second for the first message that takes it back. The
  // next one is heard, so exactly two ends follow.
  send.mockResolvedValueOnce(false).mockResolvedValueOnce(false);
  await teacher.handleStart();
  await vi.advanceTimersByTimeAsync(5000);
  expect(send.mock.calls.map(([{ data }]) => data.action)).toEqual(['start', 'end', 'end']);
});

test('a sign-in that is refused gives the place back that it has taken from a colleague’s', async () => {
  const tools = useToolsModule();
  const teacher = room.enter(useTeacherSignIn);
  teacher.duration.value = 30_000;
  // While the request is under way, a colleague's sign-in 'k0' starts running here. As that key
  // differs from the new 'k1', the retreat sets 'k0' in use again instead of ending 'k1'.
  updateToolState.mockImplementationOnce(async () => {
    tools.commit('setToolUniqueKey', { key: 9, value: 'k0' });
    tools.commit('setAttendanceState', { isStart: true });
    throw new Error('refused');
  });
  await teacher.handleStart();
  expect([updateToolState.mock.lastCall, teacher.state.value.isStart]).toEqual([[9, 2, 'k0'], true]);
});

test('a sign-in whose answer is lost begins and ends all the same', async () => {
  const teacher = room.enter(useTeacherSignIn);
  teacher.duration.value = 30_000;
  // With the one queued in the loop the start loses two answers in a row, the stop only one.
  updateToolState.mockRejectedValueOnce(silence);
  const steps = [];
  for (const press of [teacher.handleStart, teacher.handleStop]) {
    updateToolState.mockRejectedValueOnce(silence);
    // Not awaited: the repeats wait for timers, which stand still until the next line moves the
    // clock.
    void press();
    await vi.advanceTimersByTimeAsync(7000);
    steps.push([teacher.state.value.isStart, teacher.state.value.isEnd]);
  }
  expect(steps).toEqual([
    [true, false],
    [false, true],
  ]);
  expect(toast.error).not.toHaveBeenCalled();
});

test('a sign-in whose window is closed while it begins is shown again', async () => {
  const teacher = room.enter(useTeacherSignIn);
  teacher.duration.value = 30_000;
  const start = teacher.handleStart();
  // Closes the window while the start still waits for its first answer; `apply` opens it again at
  // the end.
  teacher.handleCloseOrFold();
  await start;
  expect(teacher.state.value).toMatchObject({ isOpen: true, isStart: true });
});

test('a sign-in whose time runs out without a network ends when that is back, and complains rarely', async () => {
  const teacher = room.enter(useTeacherSignIn);
  teacher.duration.value = 30_000;
  await teacher.handleStart();
  // Each try to end is refused from here on. The 30 seconds run out halfway through the minute,
  // and the rest of it shows how often the teacher is warned.
  updateToolState.mockRejectedValue({});
  await vi.advanceTimersByTimeAsync(60_000);
  expect(teacher.state.value.isEnd).toBe(false);
  expect(toast.warning.mock.calls.length).toBeLessThan(5);
  updateToolState.mockResolvedValue({});
  // The end is tried again on this event itself: the clock moves by 0 ms afterwards.
  dispatchEvent(new Event('online'));
  await vi.advanceTimersByTimeAsync(0);
  expect(teacher.state.value.isEnd).toBe(true);
});

test('a student who missed an end has the whole time of the next sign-in, then the window closes', async () => {
  const tools = useToolsModule();
  const student = room.enter(useStudentSignIn);
  // `isStart` is true already at the second call, as the end was missed. The new key is what tells
  // the two sign-ins apart.
  const start = (key: string) => {
    tools.commit('setAttendanceState', { isStart: true, duration: 30_000, leftTime: 30_000 });
    tools.commit('setToolUniqueKey', { key: 9, value: key });
  };
  start('k1');
  await vi.advanceTimersByTimeAsync(20_000);
  start('k2');
  await vi.advanceTimersByTimeAsync(20_000);
  // 20 of the 30 seconds of 'k2' are over. Counted from 'k1' it would be 40, and the time would
  // have run out.
  expect(student.clockText.value).toBe('00:10');
  await vi.advanceTimersByTimeAsync(10_500);
  expect(student.state.value).toMatchObject({ isOpen: true, isEnd: true, isAutoEnd: true });
  await vi.advanceTimersByTimeAsync(4000);
  expect(student.state.value.isOpen).toBe(false);
});

test('a student whose answer is lost has signed in all the same', async () => {
  const student = room.enter(useStudentSignIn);
  // The first try gets no answer and the next is refused. The student is still told of success,
  // once, and the window closes.
  signAttendance.mockRejectedValueOnce(silence).mockRejectedValueOnce({ msg: 'Not now' });
  void student.handleSignIn();
  await vi.advanceTimersByTimeAsync(5000);
  expect([toast.success.mock.calls.length, student.state.value.isOpen]).toEqual([1, false]);
});

// The presses are functions because `room` is set in `beforeEach`, after this table has been
// built.
test.each([
  ['a student', signAttendance, () => room.enter(useStudentSignIn).handleSignIn()],
  ['the teacher', updateToolState, () => room.enter(useTeacherSignIn).handleStop()],
])('a late answer to %s leaves the next sign-in open', async (_whom, request, press) => {
  const tools = useToolsModule();
  const start = (key: string) => {
    tools.commit('setToolUniqueKey', { key: 9, value: key });
    tools.commit('setAttendanceState', { isStart: true, isEnd: false, duration: 30_000, leftTime: 30_000 });
  };
  start('k1');
  // The answer comes after 3 seconds, while 'k2' has been running since the first. It belongs to
  // 'k1' and must neither close nor end what is shown now.
  request.mockReturnValueOnce(new Promise((done) => setTimeout(() => done({}), 3000)));
  void press();
  await vi.advanceTimersByTimeAsync(1000);
  start('k2');
  await vi.advanceTimersByTimeAsync(3000);
  expect(tools.attendance).toMatchObject({ isOpen: true, isStart: true, isEnd: false });
});
