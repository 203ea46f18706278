// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useOperateAuthModule, useToolsModule } from '@classroom/store';
import { FailureCodes, HttpFailure } from '@foundation/http';
import { member, openClass } from '../../testing/open-class';

const toast = { error: vi.fn(), info: vi.fn() };
vi.mock('@foundation/ui', () => ({ toast }));
const sendCloseToolMessage = vi.fn();
vi.mock('../../tool-window/tool-closing', () => ({
  useToolClose: () => ({ checkToolAuth: async () => 'token', sendCloseToolMessage }),
}));
vi.mock('../use-podium-button', () => ({ usePodiumButton: () => vi.fn() }));

/**
 * True means that the room has heard the message; single tests answer false or late.
 */
const send = vi.fn(async (_message: unknown) => true);
const ToolService = {
  updateToolState: vi.fn(async () => ({})),
  getResponderResult: vi.fn(async () => ({ lesson_user_id: 's1', username: 'Li' })),
  clickToResponse: vi.fn(async () => ({ is_success: 0 })),
  // No tool is open at the server, which lets a close whose answer was lost be taken as done.
  getToolState: async () => ({ list: [] }),
};
/**
 * Imported after the constants above, which the hoisted mocks read when their modules are first
 * loaded.
 */
const { useStudentResponder, useTeacherResponder } = await import('./use-responder');

let room: ReturnType<typeof enterClass>;
const enterClass = () =>
  openClass({ services: { courseManage: { sendLessonParamsByIm: send }, ToolService } });
beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  room = enterClass();
  for (const id of ['s1', 's2']) useOperateAuthModule().addNewUser(member(id));
  // With `restart` the window is open and its race not yet begun; without it, as some tests use it
  // below, the window closes.
  useToolsModule().initResponder({ restart: true });
});
afterEach(() => vi.useRealTimers());
/**
 * The states that were sent to the server, in order, with failed requests among them.
 */
const storedStates = () =>
  (ToolService.updateToolState.mock.calls as unknown as [kind: number, state: number][]).map(
    ([, state]) => state,
  );
/**
 * What the room was told, in order, with messages that didn't get through among them.
 */
const actions = () =>
  send.mock.calls.map(([message]) => (message as { data: { action: string } }).data.action);

test('a race that the server has closed closes for everybody, although its answer is lost', async () => {
  const teacher = room.enter(useTeacherResponder);
  const silence = new HttpFailure({ url: '', msg: 'Failed to fetch', code: FailureCodes.NO_ANSWER });
  ToolService.updateToolState.mockRejectedValueOnce(silence);
  const closing = teacher.close();
  // Leaves time for the question to the server that follows the silence. The single stored 0 shows
  // that the close itself wasn't sent twice.
  await vi.advanceTimersByTimeAsync(5000);
  await closing;
  expect([storedStates(), actions(), useToolsModule().responder.isOpen]).toEqual([[0], ['close'], false]);
});

test('a race whose window is closed while it begins is shown again', async () => {
  const teacher = room.enter(useTeacherResponder);
  const start = teacher.startResponder();
  // Closes the window in the store while the request to start is still on its way; the finished
  // start has to open it again.
  useToolsModule().initResponder();
  await start;
  expect(useToolsModule().responder).toMatchObject({ isOpen: true, isStart: true });
});

test('a race ends when all have answered; its result is asked for until it comes', async () => {
  const teacher = room.enter(useTeacherResponder);
  await teacher.startResponder();
  // The first request for the result fails. The race then stays 'running', since nobody knows yet
  // who was first.
  ToolService.getResponderResult.mockRejectedValueOnce({});
  // Both students have pressed, so the race is over before its time.
  useToolsModule().commit('updateResponder', { responsedCount: 2 });
  await vi.advanceTimersByTimeAsync(100);
  expect(teacher.step.value).toBe('running');
  // The next look of the three-second interval asks again and gets Li.
  await vi.advanceTimersByTimeAsync(3000);
  expect([teacher.step.value, teacher.responder.value.resultUserName]).toEqual(['end', 'Li']);
  expect(actions()).toEqual(['start', 'end']);
});

test.each([
  ['closes', 'before', () => useToolsModule().initResponder()],
  [
    'begins anew',
    'running',
    () => {
      // Begins again, perhaps under the same key: the fresh race isn't over, and by that the late
      // result is known to belong to the old one.
      useToolsModule().initResponder({ restart: true });
      useToolsModule().commit('updateResponder', { isStart: true });
    },
  ],
])('a race that somebody %s while its result is on the way ends unheard', async (_what, step, change) => {
  const teacher = room.enter(useTeacherResponder);
  await teacher.startResponder();
  let answer = (_result: { lesson_user_id: string; username: string }) => {};
  // Keeps the result back until the test calls `answer`, so that the change falls between question
  // and answer.
  ToolService.getResponderResult.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  useToolsModule().commit('updateResponder', { responsedCount: 2 });
  await vi.advanceTimersByTimeAsync(100);
  change();
  // Comes too late for its race: no 'end' may be told, and the step stays as the change left it.
  answer({ lesson_user_id: '', username: '' });
  await vi.advanceTimersByTimeAsync(100);
  expect([actions(), teacher.step.value]).toEqual([['start'], step]);
});

test('a race that is closed while its end is being told stays closed', async () => {
  const teacher = room.enter(useTeacherResponder);
  await teacher.startResponder();
  // The message of the end takes a second to get through, and the close falls into that second.
  send.mockReturnValueOnce(new Promise((done) => setTimeout(() => done(true), 1000)));
  useToolsModule().commit('updateResponder', { responsedCount: 2 });
  await vi.advanceTimersByTimeAsync(100);
  await teacher.close();
  // When the end is confirmed the race is no longer current, so the store isn't marked as ended
  // and the step stays 'before'.
  await vi.advanceTimersByTimeAsync(1000);
  expect([actions(), teacher.step.value]).toEqual([['start', 'end', 'close'], 'before']);
});

test('a start whose answer is lost is asked for again, and then told', async () => {
  const teacher = room.enter(useTeacherResponder);
  const silence = new HttpFailure({ url: '', msg: 'Failed to fetch', code: FailureCodes.NO_ANSWER });
  // Two silences in a row; the third request gets through with the usual answer.
  ToolService.updateToolState.mockRejectedValueOnce(silence).mockRejectedValueOnce(silence);
  const started = teacher.startResponder();
  await vi.advanceTimersByTimeAsync(1000);
  // While the outcome is unknown the room hears nothing and the teacher's side stays busy.
  expect([actions(), teacher.isBusy.value]).toEqual([[], true]);
  await vi.advanceTimersByTimeAsync(3000);
  await started;
  // One 'start' for three requests, and no error shown for silences that were overcome.
  expect([actions(), teacher.step.value, toast.error.mock.calls]).toEqual([['start'], 'running', []]);
});

test('a start that is refused after a silence leaves no race at the server', async () => {
  const teacher = room.enter(useTeacherResponder);
  const silence = new HttpFailure({ url: '', msg: 'Failed to fetch', code: FailureCodes.NO_ANSWER });
  const refusal = new HttpFailure({ url: '', msg: 'Not now', code: 500 });
  // The silent request may have begun the race at the server even though the second one is
  // refused.
  ToolService.updateToolState.mockRejectedValueOnce(silence).mockRejectedValueOnce(refusal);
  void teacher.startResponder();
  await vi.advanceTimersByTimeAsync(5000);
  expect([actions(), teacher.step.value]).toEqual([['restart'], 'before']);
  // Two attempts to start store 2; the 1 after them takes back what may have begun, and the room
  // is told 'restart'.
  expect(storedStates()).toEqual([2, 2, 1]);
});

test.each([
  ['stays at the server once it runs here', { isStart: true }, [[2, 1], ['start'], 'running']],
  ['is taken back though its time is over', { isEnd: true }, [[2, 1, 1], ['start', 'restart'], 'before']],
])('a race that nobody was told of %s', async (_what, learned, expected) => {
  const teacher = room.enter(useTeacherResponder);
  // The server has accepted the start, but the room wasn't told, so the race has to be taken back.
  send.mockResolvedValueOnce(false);
  const silence = new HttpFailure({ url: '', msg: 'Failed to fetch', code: FailureCodes.NO_ANSWER });
  // The start is stored; the answer to taking it back is lost, which leaves room for news from
  // elsewhere.
  ToolService.updateToolState.mockResolvedValueOnce({}).mockRejectedValueOnce(silence);
  const started = teacher.startResponder();
  await vi.advanceTimersByTimeAsync(1000);
  // Arrives during the silence. A race that now runs here isn't taken back a second time; one that
  // has only ended is, hence the second 1 and the 'restart'.
  useToolsModule().commit('updateResponder', learned);
  await vi.advanceTimersByTimeAsync(5000);
  await started;
  expect([storedStates(), actions(), teacher.step.value]).toEqual(expected);
});

test('the window stays open as long as nobody has heard of its end', async () => {
  const teacher = room.enter(useTeacherResponder);
  // Without word to the room the window stays open with one error, so that the teacher can close
  // it again.
  send.mockResolvedValueOnce(false);
  await teacher.close();
  expect([useToolsModule().responder.isOpen, toast.error.mock.calls.length]).toEqual([true, 1]);
  await teacher.close();
  // Counted over both attempts: the failed one hasn't sent the closing message.
  expect([useToolsModule().responder.isOpen, sendCloseToolMessage.mock.calls.length]).toEqual([false, 1]);
});

test("a slow new beginning doesn't stop the race that a colleague has begun since", async () => {
  const teacher = room.enter(useTeacherResponder);
  // A finished race, from which the teacher begins anew.
  useToolsModule().commit('updateResponder', { isStart: true, isEnd: true });
  // The server takes three seconds, in which the colleague's race begins.
  ToolService.updateToolState.mockReturnValueOnce(new Promise((done) => setTimeout(() => done({}), 3000)));
  void teacher.restart();
  useToolsModule().initResponder({ restart: true });
  useToolsModule().commit('updateResponder', { isStart: true });
  await vi.advanceTimersByTimeAsync(3000);
  // The late answer belongs to the old race: the room isn't told to restart, and the running race
  // goes on.
  expect([actions(), teacher.step.value]).toEqual([[], 'running']);
});

test('students have seven seconds after the countdown, and one answer', async () => {
  const student = room.enter(useStudentResponder);
  useToolsModule().commit('updateResponder', { isStart: true });
  // With 200 ms of the three-second countdown left, a press has no effect and the count shows 1.
  await vi.advanceTimersByTimeAsync(2800);
  await student.responderByStudent();
  expect([student.step.value, student.readyCount.value]).toEqual(['ready', 1]);
  // At 3200 ms the race is open. The first press counts and leads to 'wait'; the second sends
  // nothing more.
  await vi.advanceTimersByTimeAsync(400);
  await student.responderByStudent();
  await student.responderByStudent();
  expect(student.step.value).toBe('wait');
  expect(room.messages.sent).toHaveLength(1);
});

test('who has missed the end of a race has the whole time of the next one', async () => {
  const student = room.enter(useStudentResponder);
  const teacher = room.enter(useTeacherResponder);
  const start = () => {
    useToolsModule().initResponder({ restart: true });
    // With 8 seconds left the race is already two seconds in, so its countdown has one more second
    // to go.
    useToolsModule().commit('updateResponder', { isStart: true, leftTime: 8 });
  };
  start();
  await vi.advanceTimersByTimeAsync(2000);
  await student.responderByStudent();
  expect(student.step.value).toBe('wait');
  // The next race begins with no end told for the last one, so the 'wait' of the old answer must
  // not carry over.
  start();
  await vi.advanceTimersByTimeAsync(2000);
  // Two seconds in at the start and two more since make 4: past the countdown, and counted from
  // this race alone.
  expect([student.step.value, Math.round(teacher.seconds.value)]).toEqual(['running', 4]);
});
