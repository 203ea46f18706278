import { defineSharedStore, setter } from '../define-shared-store';
import { StoreModulePaths } from '../paths';
import { useOperateAuthModule } from './operate-auth';

/** Questions and answers travel with whatever else their kind has. */
type Field = string | number | boolean | object | null | undefined;

export interface AnswerResponse {
  /** The question's id. */
  id: string;
  userId: string;
  [field: string]: Field;
}

export interface AnswerQuestion {
  id: string;
  responseUserList: AnswerResponse[];
  [field: string]: Field;
}

export interface OwnAnswer {
  id: string;
  [field: string]: Field;
}

export const useAnswerMachineModule = defineSharedStore(StoreModulePaths.answerMachineModule, {
  state: () => ({
    isShowAnswerMachine: false,
    hasShowAnswerMachineUsing: false,
    isFinishAnswer: false,
    /** 0 choice, 1 true or false. */
    answerMachineType: 0 as 0 | 1,
    answerMachineList: [] as AnswerQuestion[],
    selfAnswerList: [] as OwnAnswer[],
    currentOnlineList: [] as string[],
  }),
  getters: {
    getIsShowAnswerMachine: (state) => state.isShowAnswerMachine,
    getHasShowAnswerMachineUsing: (state) => state.hasShowAnswerMachineUsing,
    getAnswerIsFinish: (state) => state.isFinishAnswer,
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
    changeCurAnsState(state, { key, val, id }: { key: string; val: Field; id: string }) {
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

function addOnce<Entry extends { id: string }>(list: Entry[], entry: Entry): void {
  if (!list.some(({ id }) => id === entry.id)) list.push(entry);
}
