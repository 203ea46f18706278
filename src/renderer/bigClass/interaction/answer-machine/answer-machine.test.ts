// @vitest-environment happy-dom
import { nextTick } from 'vue';
import { beforeEach, expect, test, vi } from 'vitest';
import { wait } from '@common/wait';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import { useAnswerMachineModule, useOperateAuthModule, useRootStore } from '@classroom/store';
import { member, openClass } from '../../testing/open-class';

const toast = { error: vi.fn() };
// The factory reads `toast` as soon as the mocked module is first loaded, so the constant has to
// be initialised by then.
vi.mock('@foundation/ui', () => ({ toast }));
const checkToolAuth = vi.fn(async () => 'token');
const sendCloseToolMessage = vi.fn();
vi.mock('../../tool-window/tool-closing', () => ({
  useToolClose: () => ({ checkToolAuth, sendCloseToolMessage }),
}));

const send = vi.fn(async (_message: any) => true);
const startAnswerQuestion = vi.fn(async () => ({}));
const closeAnswerQuestion = vi.fn(async (_id: string) => ({}));
const finishAnswerQuestion = vi.fn(async () => ({}));
/**
 * Replies after 300 ms, while the other fakes of the service resolve without a timer.
 */
const getAnswer = () => wait(300);
const services = {
  courseManage: { sendLessonParamsByIm: send, getLessonData: () => ({ id: 'l1' }) },
  ToolService: { startAnswerQuestion, closeAnswerQuestion, finishAnswerQuestion, getAnswer },
};

/**
 * Loaded only here: `vi.mock` is hoisted, but static imports of these modules would run its
 * factory before `toast` exists.
 */
const { statisticsOf } = await import('./answers');
const { useReceivedAnswers } = await import('./use-received-answers');
const { useTeacherQuestion } = await import('./use-teacher-question');

/**
 * The right items are out of order on purpose; the first test expects them sorted as A, C.
 */
const choice = {
  answerItems: ['A', 'B', 'C'],
  answerRightItems: ['C', 'A'],
  questionType: 0,
  time: 30,
} as const;

const enterClass = () => openClass({ services });
let room: ReturnType<typeof enterClass>;
beforeEach(() => {
  room = enterClass();
  // This forgets the calls, including those made while entering, but keeps the implementations
  // given to `vi.fn`: `send` still succeeds by default.
  vi.clearAllMocks();
});

/**
 * Adds members s0, s1 and so on to the store; it isn't the `enter` of the room, which runs a
 * composable.
 */
function enter(count: number): void {
  for (let index = 0; index < count; index += 1) useOperateAuthModule().addNewUser(member(`s${index}`));
}

// The message to the class is cut to 200 ids, so its `onLineUserCount` of 210 must carry the full
// number. The request to the server keeps all ids.
test('a question to 210 students names 200 of them to the class, and all to the server', async () => {
  enter(210);
  const { startAnswer } = room.enter(useTeacherQuestion);
  await startAnswer(choice);
  const { type, data } = send.mock.calls[0]![0];
  expect(type).toBe(Kinds.SET_ANSWER_BEFORE_CLASS_MSG);
  expect(data.answerInfo).toMatchObject({ answerRightItems: ['A', 'C'], onLineUserCount: 210 });
  expect(data.answerInfo).toHaveProperty('onLineUserIds.length', 200);
  expect(startAnswerQuestion).toHaveBeenCalledWith(
    expect.objectContaining({ onLineUserIds: expect.objectContaining({ length: 210 }) }),
    'token',
  );
  expect(useAnswerMachineModule().getAnswerMachineType).toBe(1);
});

test('a question that reached nobody has not begun, and can be started again', async () => {
  useRootStore().commit('setLessonState', 1);
  // Only the first message fails. The class is told before the server, so after this failure the
  // server must not be asked, the store must hold no question, and `isSending` must be released
  // for the next attempt.
  send.mockResolvedValueOnce(false);
  const { startAnswer, isSending } = room.enter(useTeacherQuestion);
  await startAnswer(choice);
  expect(toast.error).toHaveBeenCalledOnce();
  expect(useAnswerMachineModule().getCurrentAnswerMachine).toBeNull();
  expect([isSending.value, startAnswerQuestion.mock.calls.length]).toEqual([false, 0]);
});

test('a question that a colleague ends before the server knows of it ends there, too', async () => {
  vi.useFakeTimers();
  startAnswerQuestion.mockImplementationOnce(async () => (await wait(2000), {}));
  // Resolves although no fake time has passed yet: `startAnswer` doesn't wait for the server's
  // reply, which would otherwise block this await for good.
  await room.enter(useTeacherQuestion).startAnswer(choice);
  await vi.advanceTimersByTimeAsync(2100);
  expect(finishAnswerQuestion).not.toHaveBeenCalled();
  // Ends the question in the store alone, as a colleague's message would, without a press here.
  // The server must then be told once, while the one `send` remains that of the start: the class
  // isn't told again.
  useAnswerMachineModule().commit('changeAnswerMachine', true);
  await vi.advanceTimersByTimeAsync(10_000);
  // Before the last expectation, so that its failure leaves no fake clock to the tests that
  // follow.
  vi.useRealTimers();
  expect([finishAnswerQuestion.mock.calls.length, send.mock.calls.length]).toEqual([1, 1]);
});

// The form before a start exists only here, so closing it just hides it. Once the question has
// started, closing the results must send the close message and tell the server, with the id the
// store gave it.
test('a question closes for everybody, a form that nobody else has seen only here', async () => {
  const { startAnswer, closeForm, closeResults } = room.enter(useTeacherQuestion);
  useAnswerMachineModule().showAnswerMachine();
  closeForm();
  expect(useAnswerMachineModule().isShowAnswerMachine).toBe(false);
  expect(sendCloseToolMessage).not.toHaveBeenCalled();
  await startAnswer(choice);
  const { id } = useAnswerMachineModule().getCurrentAnswerMachine!;
  closeResults();
  expect(sendCloseToolMessage).toHaveBeenCalledOnce();
  expect(closeAnswerQuestion.mock.calls).toEqual([[id]]);
});

// Each press has to compare the question it began with to the current one after waiting, or it
// would send, close or replace on behalf of q2.
test.each(['startAnswer', 'endAnswer', 'createAgain'] as const)(
  'a slow press of %s leaves the question alone that a colleague has begun since',
  async (press) => {
    const machine = useAnswerMachineModule();
    const begin = (id: string) =>
      machine.createAnswerMachine({ ...choice, id, startTime: 0, onLineUserIds: [], responseUserList: [] });
    begin('q1');
    // Not awaited: the press pauses at its first wait, and q2 replaces q1 in that gap.
    const pressed = room.enter(useTeacherQuestion)[press](choice);
    begin('q2');
    await pressed;
    expect([send.mock.calls, closeAnswerQuestion.mock.calls]).toEqual([[], []]);
    expect(machine.getCurrentAnswerMachine?.id).toBe('q2');
  },
);

// The `isRight: true` in every message must be ignored: s1 claims it, too, but gave only A where A
// and C are needed. The order of the items doesn't matter, as s2 shows.
test('answers are judged here; one that overtakes its question waits for it', async () => {
  enter(3);
  const machine = useAnswerMachineModule();
  room.enter(useReceivedAnswers);
  const answer = (userId: string, given: string[], id = 'q1') =>
    room.messages.receive(Kinds.PUT_ANSWER_MSG, {
      answerInfo: { id, userId, answer: given, isRight: true, questionType: 0 },
    });
  // No question exists yet, so this answer has to be kept until q1 is created. The next one
  // belongs to q0 and must not count for q1 or displace the first.
  answer('s0', ['A', 'C']);
  answer('s0', ['A'], 'q0');
  const question = { ...choice, id: 'q1', startTime: Date.now(), onLineUserIds: ['s0', 's1', 's2'] };
  machine.createAnswerMachine({ ...question, responseUserList: [] });
  // Gives the watchers a turn to take up the waiting answer of s0 before the others arrive.
  await nextTick();
  answer('s1', ['A']);
  // The first answer stands: this better one from s1 changes neither the verdict nor the bars.
  answer('s1', ['A', 'C']);
  answer('s2', ['C', 'A']);
  const responses = machine.getCurrentAnswerResUser!;
  expect(responses.map(({ userId, answerIsRight }) => [userId, answerIsRight])).toEqual([
    ['s0', true],
    ['s1', false],
    ['s2', true],
  ]);
  // Two of three are right, which rounds to 67. A was chosen by all three, C by s0 and s2 only,
  // and B keeps a bar of zero although nobody chose it.
  expect(statisticsOf(machine.getCurrentAnswerMachine!, responses)).toEqual({
    onlineCount: 3,
    accuracy: 67,
    bars: [
      { item: 'A', count: 3, percent: 100 },
      { item: 'B', count: 0, percent: 0 },
      { item: 'C', count: 2, percent: 67 },
    ],
  });
  // A count of 0 must not end up below the three who have answered.
  const late = statisticsOf({ ...machine.getCurrentAnswerMachine!, onLineUserCount: 0 }, responses);
  expect(late.onlineCount).toBe(3);
});
