/*
 * Carries out what a teacher orders for a question: start, end, begin anew and close. Start, end
 * and begin anew share one path, which checks the right to use the tool, tells the room, and
 * changes the local state after the message has gone out. The server is brought up to date
 * separately, so a slow server does not hold up the lesson. Closing works locally first and then
 * sends the general message that closes a tool.
 */
import { ref } from 'vue';
import { steadyNow } from '@common/steady-time';
import {
  ImCustomMsgKinds as Kinds,
  ToolKindConstants as Tools,
  type ClassMessage,
  type ClassMessages,
} from '@classroom/constants';
import { useAnswerMachineModule, useOperateAuthModule, useRootStore, useToolsModule } from '@classroom/store';
import { toast } from '@foundation/ui';
import { useClassroom } from '../../page';
import { repeatToRoom } from '../../services/messages/tell-room';
import type { Question } from '../../services/tool-service';
import { useToolClose } from '../../tool-window/tool-closing';
import { beginTool } from '../begin-tool';
import { MOST_SENT_IDS } from './answers';
import { answerMachineText } from './texts';
import { useStoredQuestion } from './use-stored-question';

/** When two questions began at once: by then the server has the one that gave way, and is overwritten. */
const STORE_AGAIN_MS = 2000;

type Draft = Pick<Question, 'answerItems' | 'answerRightItems' | 'questionType' | 'time'>;
type Order = ClassMessages[typeof Kinds.SET_ANSWER_MSG];

/** The teaching side's orders. One at a time; what goes wrong is told and can be tried again. */
export function useTeacherQuestion() {
  const { services } = useClassroom();
  const { courseManage, user } = services;
  const { checkToolAuth, sendCloseToolMessage } = useToolClose();
  const machine = useAnswerMachineModule();
  const root = useRootStore();
  const stored = useStoredQuestion();
  const isSending = ref(false);

  // A question released before class goes out as a message kind of its own; the other actions use
  // the usual kind even then.
  function toMessage(data: Order): ClassMessage {
    const isBeforeClass = data.action === 'release' && !root.inClass;
    return { type: isBeforeClass ? Kinds.SET_ANSWER_BEFORE_CLASS_MSG : Kinds.SET_ANSWER_MSG, data };
  }

  // The message is built after the check because it carries the token. `whenTold` runs if the room
  // was told; otherwise the failure text is shown and the local state stays as it was.
  async function order(
    failure: Parameters<typeof answerMachineText>[0],
    orderWith: (token: string) => Order,
    whenTold: (token: string) => void,
  ): Promise<void> {
    if (isSending.value) return;
    isSending.value = true;
    const latestId = () => machine.answerMachineList.at(-1)?.id;
    // Remembered before the check, which takes time: if another question has been added by then,
    // the order is dropped without a message.
    const before = latestId();
    try {
      const token = await checkToolAuth(Tools.ANSWER_MACHINE);
      // A colleague's next question has begun meanwhile: it was not meant.
      if (!token || latestId() !== before) return;
      if (await courseManage.sendLessonParamsByIm(toMessage(orderWith(token)))) whenTold(token);
      else toast.error(answerMachineText(failure));
    } finally {
      // Also reached by the early return and by an error, so the next order is not blocked.
      isSending.value = false;
    }
  }

  async function startAnswer(draft: Draft): Promise<void> {
    // A copy of who is online at the start. The message, the server and the local list all use it,
    // even if students come or go during the check.
    const online = [...useOperateAuthModule().getAllStudentOnLineIdList];
    const { user_id: ownId = '' } = user.getUserInfo('user_id');
    // The lesson's id and the current time make up the id. It is fixed before the order, so the
    // message, its repeats and the stored question share it.
    const question: Question = {
      ...draft,
      id: `${courseManage.getLessonData('id').id}-${Date.now()}`,
      answerRightItems: draft.answerRightItems.toSorted(),
      onLineUserIds: online,
    };
    // A repeat passes the seconds that are left as `time`, so a client that hears it late does not
    // begin with the full time. With 350 students online the message names 200 ids but gives 350
    // as the count.
    const release = (token: string, time = question.time): Order => {
      const onLineUserIds = online.slice(0, MOST_SENT_IDS);
      const answerInfo = { ...question, time, onLineUserIds, onLineUserCount: online.length };
      return { action: 'release', answerInfo: { ...answerInfo, responseUserList: [] }, token, user: ownId };
    };
    await order('startFailed', release, (token) => {
      const tell = (left: number) => repeatToRoom(services, toMessage(release(token, left)));
      const store = () => void stored.keepStart(question, token, tell);
      // A colleague may have begun a question at the same moment. `apply` runs if this begin is
      // accepted, `withdraw` if the other one counts, and `store` if this one counts and has to
      // replace the other at the server.
      beginTool(Tools.ANSWER_MACHINE, ownId, machine.isQuestionRunning, {
        store: () => setTimeout(store, STORE_AGAIN_MS),
        withdraw: () => void stored.forget(question.id),
        apply() {
          store();
          machine.commit('changeCurrentOnlineList', online);
          useToolsModule().commit('setToolUsedKey', { key: Tools.ANSWER_MACHINE, value: ownId });
          machine.createAnswerMachine({ ...question, startTime: steadyNow(), responseUserList: [] });
          machine.commit('setAnswerMachineType', 1);
        },
      });
    });
  }

  async function endAnswer(): Promise<void> {
    const question = machine.getCurrentAnswerMachine;
    if (!question || machine.getAnswerIsFinish) return;
    const { id } = question;
    // Both lists of students are left out to keep the message small; the id says which question
    // ends.
    const end = (token: string): Order => ({
      action: 'end',
      answerInfo: { ...question, onLineUserIds: [], responseUserList: [] },
      token,
    });
    // The end is kept at the server even if the current question has changed meanwhile, since this
    // one still has to be closed there.
    await order('endFailed', end, (token) => {
      // Another teacher may have gone on to the next one.
      if (machine.getCurrentAnswerMachine?.id === id) machine.commit('changeAnswerMachine', true);
      stored.keepEnd(id, token, () => repeatToRoom(services, toMessage(end(token))));
    });
  }

  function forgetQuestion(): void {
    const question = machine.getCurrentAnswerMachine;
    if (question) void stored.forget(question.id);
  }

  const createAgain = () =>
    order(
      'restartFailed',
      (token) => ({ action: 'restart', token }),
      () => {
        forgetQuestion();
        machine.commit('setAnswerMachineType', 0);
        machine.commit('changeAnswerMachine', false);
      },
    );

  /** Ends the question with its results for everybody. */
  function closeResults(): void {
    // Has to come first: it reads the id from the current question, which finishing may take away.
    forgetQuestion();
    machine.finishAnswerMachine();
    sendCloseToolMessage(Tools.ANSWER_MACHINE);
  }

  return {
    isSending,
    startAnswer,
    endAnswer,
    createAgain,
    closeResults,
    /** The form is the own client's: a colleague may be writing the next question in his. */
    closeForm: () => machine.finishAnswerMachine(),
  };
}
