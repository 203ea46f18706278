import { defineSharedStore, setter } from '../define-shared-store';
import { StoreModulePaths } from '../paths';
import { useOperateAuthModule } from './operate-auth';

interface Choice {
  id: string;
  /** Letters, or "1" and "0" for true or false. */
  answerItems: readonly string[];
  answerRightItems: readonly string[];
  /** 0 choice, 1 true or false. */
  questionType: number;
  /** Seconds to answer in. */
  time: number;
  /** By this computer's clock, in ms since the epoch. */
  startTime: number;
}

export interface AnswerResponse {
  id: string;
  userId: string;
  answer: readonly string[];
  questionType: number;
  answerIsRight: boolean;
  /** Milliseconds it took. */
  speedTime: number;
}

export interface AnswerQuestion extends Choice {
  onLineUserIds: readonly string[];
  /** The ids may be fewer. */
  onLineUserCount?: number;
  responseUserList: AnswerResponse[];
}

/** The student's own: what is chosen, and once it is sent, how it went. */
interface OwnAnswer extends Choice {
  selectItems: string[];
  hasAnswer: boolean;
  answerIsRight: boolean;
  /** Milliseconds it took. */
  speedTime: number;
}

export const useAnswerMachineModule = defineSharedStore(StoreModulePaths.answerMachineModule, {
  state: () => ({
    isShowAnswerMachine: false,
    hasShowAnswerMachineUsing: false,
    isFinishAnswer: false,
    /** 0 the form or the question, 1 the results. */
    answerMachineType: 0 as 0 | 1,
    answerMachineList: [] as AnswerQuestion[],
    selfAnswerList: [] as OwnAnswer[],
    currentOnlineList: [] as string[],
  }),
  getters: {
    getIsShowAnswerMachine: (state) => state.isShowAnswerMachine,
    getHasShowAnswerMachineUsing: (state) => state.hasShowAnswerMachineUsing,
    getAnswerIsFinish: (state) => state.isFinishAnswer,
    /** Students can answer it. */
    isQuestionRunning: (state) => state.hasShowAnswerMachineUsing && !state.isFinishAnswer,
    getAnswerMachineType: (state) => state.answerMachineType,
    getSelfAnswerList: (state) => state.selfAnswerList,
    getCurrentOnlineList: (state) => state.currentOnlineList,
    /* The last entries, while the machine is in use. */
    getCurrentAnswerMachine: (state) => currentOf(state, state.answerMachineList),
    getCurrentSelfAnswer: (state) => currentOf(state, state.selfAnswerList),
    getCurrentAnswerResUser: (state) =>
      state.hasShowAnswerMachineUsing ? (state.answerMachineList.at(-1)?.responseUserList ?? []) : null,
  },
  commits: {
    setAnswerMachineState: setter('isShowAnswerMachine'),
    setHsShowAnswerMachineUsingState: setter('hasShowAnswerMachineUsing'),
    changeAnswerMachine: setter('isFinishAnswer'),
    setAnswerMachineType: setter('answerMachineType'),
    changeCurrentOnlineList: setter('currentOnlineList'),
    addAnswerMachineList(state, question: AnswerQuestion) {
      addOnce(state.answerMachineList, question);
    },
    addSelfAnswerList(state, answer: OwnAnswer) {
      addOnce(state.selfAnswerList, answer);
    },
    addResponseAnswerUserToList(state, response: AnswerResponse) {
      state.answerMachineList.at(-1)?.responseUserList.push(response);
    },
    changeCurAnsState<Key extends keyof OwnAnswer>(
      state: { selfAnswerList: OwnAnswer[] },
      { key, val, id }: { key: Key; val: OwnAnswer[Key]; id: string },
    ) {
      const answer = state.selfAnswerList.at(-1);
      if (answer?.id === id) answer[key] = val;
    },
  },
  actions: {
    createAnswerMachine(question: AnswerQuestion): void {
      const { commit } = useAnswerMachineModule();
      commit('changeAnswerMachine', false);
      commit('addAnswerMachineList', question);
      commit('setAnswerMachineState', true);
      commit('setHsShowAnswerMachineUsingState', true);
    },
    showAnswerMachine(): void {
      const machine = useAnswerMachineModule();
      if (!machine.hasShowAnswerMachineUsing && !machine.isShowAnswerMachine) {
        machine.commit('setAnswerMachineState', true);
      }
    },
    /** One answer for each student who is online, to the current question only. */
    addResponseAnswerUser(response: AnswerResponse): void {
      const machine = useAnswerMachineModule();
      const question = machine.answerMachineList.at(-1);
      const isOnline = useOperateAuthModule().getAllStudentOnLineIdList.includes(response.userId);
      const hasAnswered = question?.responseUserList.some(({ userId }) => userId === response.userId);
      if (question?.id === response.id && isOnline && !hasAnswered) {
        machine.commit('addResponseAnswerUserToList', response);
      }
    },
    finishAnswerMachine(): void {
      const { commit } = useAnswerMachineModule();
      commit('setAnswerMachineState', false);
      commit('setHsShowAnswerMachineUsingState', false);
      commit('changeAnswerMachine', true);
    },
  },
});

function currentOf<Entry>(machine: { hasShowAnswerMachineUsing: boolean }, list: Entry[]): Entry | null {
  return (machine.hasShowAnswerMachineUsing && list.at(-1)) || null;
}

/**
 * At the end, where the current one stands. The server may know of an earlier start: a short break has held the
 * question back.
 */
function addOnce<Entry extends Choice>(list: Entry[], entry: Entry): void {
  const place = list.findIndex(({ id }) => id === entry.id);
  const [known = entry] = place < 0 ? [] : list.splice(place, 1);
  known.startTime = Math.min(known.startTime, entry.startTime);
  list.push(known);
}
