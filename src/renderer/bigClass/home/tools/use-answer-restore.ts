/*
 * Keeps the answer machine store in step with the room's question, from two sources. `_getAnswer`
 * asks the server and hands its record to `show`, which rebuilds the question with the answers
 * given so far; room messages go through `_getAnswerMsg`, which releases, restarts or ends it.
 * Staff get the results view at once and keep a question that a message ends, while students get
 * an own answer record and have the question closed. As long as the current question counts as
 * unstored, the server's record is passed over; once it no longer does, the server is asked again.
 */
import { watch } from 'vue';
import { steadyNow } from '@common/steady-time';
import { endWithScope } from '@foundation/utilities/end-with-scope';
import {
  ImCustomMsgKinds as Kinds,
  TOOL_MESSAGES,
  ToolKindConstants as Tools,
  type ClassMessage,
  type ReleasedQuestion,
} from '@classroom/constants';
import {
  useAnswerMachineModule,
  usePersonalInfoModule,
  useRootStore,
  useToolsModule,
} from '@classroom/store';
import { bigClassKpiReport } from '@foundation/reports';
import { JUDGE_ITEMS, JUDGE_QUESTION } from '../../interaction/answer-machine/answers';
import { unstoredQuestions } from '../../interaction/answer-machine/unstored-questions';
import { useReceivedAnswers } from '../../interaction/answer-machine/use-received-answers';
import { beginTool } from '../../interaction/begin-tool';
import { useClassroom } from '../../page';
import type { StoredQuestion } from '../../services/tool-service';
import { useEntryQuestion } from '../../use-entry-question';

type AnswerMessage = ClassMessage<typeof Kinds.SET_ANSWER_MSG>;
type Question = ReleasedQuestion;

const report = (api_msg: string, fields: Record<string, unknown> = {}) =>
  bigClassKpiReport({ api_msg, ...fields }, { kpi_key: 'answerLog' });

/** The running question: as the server keeps it for late comers, and as it is released, ended and taken back. */
export function useAnswerRestore() {
  const { services } = useClassroom();
  const { quorvoMsg, ToolService } = services;
  const machine = useAnswerMachineModule();
  const self = usePersonalInfoModule();
  const root = useRootStore();
  // Registered here, not in the tool's own window: answers arrive while that is still loading.
  useReceivedAnswers();

  const unstored = unstoredQuestions(services);
  const isUnstored = () => unstored.has(machine.getCurrentAnswerMachine?.id ?? '');
  // Set by each `show`: true when the server's answer was dropped because the question here was
  // still unstored. The watch below asks again only in that case.
  let isPassedOver = false;

  /** `isReturn`: a question may be shown here, and have ended or gone on meanwhile. */
  function show(stored: Partial<StoredQuestion>, isReturn: boolean): void {
    isPassedOver = isUnstored();
    if (isPassedOver) return;
    if (!stored.question_id) {
      // A teacher may be writing the next question.
      if (isReturn && (!self.selfIsStaff || machine.getAnswerMachineType === 1)) close();
      return;
    }
    const { question_id: id, question_type: questionType = 0, time_used: used = 0, list = [] } = stored;
    // The server gives only seconds used and seconds left, so the start is placed on this client's
    // steady clock. With 20 s used and 40 s left, `startTime` lies 20,000 ms back and `time` is
    // 60, which puts the end 40 s ahead.
    const question = {
      id,
      // The keys "1" and "0" lose their order in an object.
      answerItems: questionType === JUDGE_QUESTION ? JUDGE_ITEMS : Object.keys(stored.answer_items ?? {}),
      answerRightItems: stored.right_answer ?? [],
      questionType,
      startTime: steadyNow() - used * 1000,
      time: used + (stored.left_time ?? 0),
    };
    const responseUserList = list.map((entry) => ({
      id,
      userId: entry.user_id,
      answer: entry.answer,
      answerIsRight: Boolean(entry.is_right),
      questionType,
      speedTime: entry.time_used * 1000,
    }));
    // A student without an entry, or with an empty answer, gets `hasAnswer: false` below and so
    // comes back to the question, not to its results.
    const own = responseUserList.find(({ userId }) => userId === self.getSelfUserId);
    const selectItems = own?.answer ?? [];
    if (!self.selfIsStaff) {
      machine.commit('addSelfAnswerList', {
        ...question,
        selectItems,
        hasAnswer: selectItems.length > 0,
        answerIsRight: own?.answerIsRight ?? false,
        speedTime: own?.speedTime ?? 0,
      });
    }
    const onLineUserIds = stored.online_user_ids ?? [];
    machine.createAnswerMachine({ ...question, onLineUserIds, responseUserList });
    if (stored.is_finished) machine.commit('changeAnswerMachine', true);
    // Has to come after the own record is committed above, because `getCurrentSelfAnswer` is read
    // from the store. Staff get the results in either case.
    const hasResults = self.selfIsStaff || machine.getCurrentSelfAnswer?.hasAnswer;
    machine.commit('setAnswerMachineType', hasResults ? 1 : 0);
    if (isReturn) responseUserList.forEach(machine.addResponseAnswerUser);
  }
  const _getAnswer = useEntryQuestion({
    ask: () => ToolService.getAnswer(),
    show,
    changedBy: TOOL_MESSAGES[Tools.ANSWER_MACHINE].kinds,
    isContestable: true,
  });
  // A colleague may have ended it in the break that has kept it from the server.
  watch(isUnstored, (isStill) => !isStill && isPassedOver && void _getAnswer(true));

  const stateOfMachine = () => ({
    getSelfAnswerList: machine.getSelfAnswerList,
    getAnswerIsFinish: machine.getAnswerIsFinish,
    getCurrentAnswerMachine: machine.getCurrentAnswerMachine,
    getHasShowAnswerMachineUsing: machine.getHasShowAnswerMachineUsing,
    getIsShowAnswerMachine: machine.getIsShowAnswerMachine,
  });

  // Starts a question with its full `time` counted from now on this client, and with no answers
  // yet. A repeat of the running question therefore has to stop at the first check: it would set
  // the clock back to the beginning and drop the answers gathered so far.
  function release(question: Question, opener = ''): void {
    // The teacher's client repeats the question for members who have entered since.
    if (machine.isQuestionRunning && machine.getCurrentAnswerMachine?.id === question.id) return;
    report('接受到答题器要展示2', { report_data: question, lesson_state: root.lessonState });
    const started = { ...question, startTime: steadyNow(), responseUserList: [] };
    if (self.selfIsStaff) {
      machine.createAnswerMachine(started);
      machine.commit('setAnswerMachineType', 1);
      useToolsModule().commit('setToolUsedKey', { key: Tools.ANSWER_MACHINE, value: opener });
      return;
    }
    if (!root.inClass) return;
    report('接受到答题器要展示3', stateOfMachine());
    // The results of the last question may still be shown.
    machine.commit('setAnswerMachineType', 0);
    // Picked by name, so that `responseUserList` and whatever else the message carried stay out of
    // the student's own record.
    const { id, answerItems, answerRightItems, questionType, time, startTime } = started;
    machine.commit('addSelfAnswerList', {
      ...{ id, answerItems, answerRightItems, questionType, time, startTime },
      selectItems: [],
      hasAnswer: false,
      answerIsRight: false,
      speedTime: 0,
    });
    machine.createAnswerMachine(started);
    report('接受到答题器要展示4', stateOfMachine());
  }

  // Whatever is neither `release` nor `restart` counts as an end. An end that names a question is
  // obeyed only if that question is the current one: while "b" runs, a late end for "a" is
  // dropped. An end without `answerInfo` applies to whatever is current.
  function _getAnswerMsg(message: Pick<AnswerMessage, 'data'>): void {
    const { data } = message;
    report('接受到答题器状态1', { report_content: JSON.stringify(message), status: data.action });
    // Each teacher ends a question whose time is over: the last of them may come when the next one runs.
    const current = machine.getCurrentAnswerMachine?.id;
    if (data.action === 'end' && data.answerInfo && data.answerInfo.id !== current) return;
    if (data.action === 'release') {
      const { answerInfo, user = '' } = data;
      if (!answerInfo) return;
      const apply = () => release(answerInfo, user);
      beginTool(Tools.ANSWER_MACHINE, user, machine.isQuestionRunning, { apply });
    } else if (data.action === 'restart') {
      // Goes on with the question already in the store: `answerInfo` is not read, and no new start
      // time is set here.
      machine.commit('setAnswerMachineType', 0);
      machine.commit('changeAnswerMachine', false);
      report('接受到答题器重新开始2', stateOfMachine());
    } else end();
  }

  // For staff the question is only marked as finished, and the view stays as it is; for students
  // it goes away altogether.
  function end(): void {
    if (self.selfIsStaff) machine.commit('changeAnswerMachine', true);
    else close();
  }

  // Serves `show` as well, when the server has no question any more after a break. The report
  // comes last, so it logs the state after closing.
  function close(): void {
    machine.finishAnswerMachine();
    machine.commit('setAnswerMachineType', 0);
    report('接受到答题器要关闭2', stateOfMachine());
  }

  endWithScope(
    quorvoMsg.on(`getCustomMsg-${Kinds.SET_ANSWER_MSG}`, _getAnswerMsg),
    quorvoMsg.on(`getCustomMsg-${Kinds.SET_ANSWER_BEFORE_CLASS_MSG}`, (message) => {
      // Orders of this kind count only while class has not begun. A student's `release` stops at
      // its own `inClass` check as well.
      if (!root.inClass) _getAnswerMsg(message);
    }),
  );

  return { _getAnswer };
}
