/*
 * Mounts the answer machine with just enough of the class around it and measures how much work a
 * flood of answers makes. `ask` has to run first: it fills the stores with members, mounts the
 * view and opens the question. `answerAll` then sends made-up messages through the two emitters
 * `group` and `gateway`, to which the message service was given access, and `counted` tells how
 * many answers reached the store.
 */
import { createPinia, setActivePinia } from 'pinia';
import { createApp, defineComponent, h } from 'vue';
import '@foundation/theme/theme.css';
import { wait } from '@common/wait';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import {
  useAnswerMachineModule,
  useOperateAuthModule,
  usePersonalInfoModule,
  useRootStore,
} from '@classroom/store';
import type { MemberRecord } from '@common/records';
import { createPage } from '@foundation/page';
import { installFakeShell } from '@foundation/testing/fake-shell';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import AnswerMachine from '../../src/renderer/bigClass/interaction/answer-machine/AnswerMachine.vue';
import { useReceivedAnswers } from '../../src/renderer/bigClass/interaction/answer-machine/use-received-answers';
import type { ClassroomPage } from '../../src/renderer/bigClass/page';
import { ClassMessageService } from '../../src/renderer/bigClass/services/messages/class-message-service';
import { MemberLookUps } from '../../src/renderer/bigClass/services/messages/member-look-ups';
import { createSenderCheck } from '../../src/renderer/bigClass/services/messages/sender-check';

/** The teacher's answer machine in a page of its own; the test plays the students. */

const LETTERS = ['A', 'B', 'C', 'D'];
const QUESTION_ID = 'question';

const idOf = (index: number) => `lu_${index}`;
const group = new TinyEventEmitter<Record<string, unknown[]>>();
const gateway = new TinyEventEmitter<Record<string, unknown[]>>();

/** A question to so many students. */
export function ask(students: number): void {
  installFakeShell();
  document.documentElement.dataset.theme = 'dark';
  document.body.innerHTML = '<div id="live-body" style="position: relative; height: 100vh"></div>';
  const pinia = createPinia();
  // The stores are used below before any app exists, so they need an active pinia. The app gets
  // the same one and thus shows the same state.
  setActivePinia(pinia);
  const own = { user_id: 'lt_1', user_name: 'Teacher', role: 0, is_online: 1 } as MemberRecord;
  usePersonalInfoModule().initUserInfo({ ...own, role: 0 });
  useRootStore().commit('setLessonState', 1);
  const members = useOperateAuthModule();
  members.addNewUser(own);
  const ids = Array.from({ length: students }, (_, index) => idOf(index));
  for (const user_id of ids) {
    // The students have to be members before their answers come, with the same ids that `answer`
    // uses as senders.
    members.addNewUser({ ...own, user_id, user_name: `Student ${user_id}`, role: 1, is_assistant: 0 });
  }

  // The emitters take the place of the real connections, and the casts hide that they offer
  // nothing but events.
  const quorvoMsg = new ClassMessageService(
    group as never,
    gateway as never,
    createSenderCheck(new MemberLookUps(async () => {}), () => false),
  );
  const services = { quorvoMsg, user: { isStaff: () => true, isSelf: () => false } };
  const page = { ipc: {}, services } as unknown as ClassroomPage;
  // Called in the setup of a component, so that the composable can reach the provided page and
  // ends with the view.
  const view = defineComponent(() => {
    useReceivedAnswers();
    return () => h(AnswerMachine);
  });
  createApp(view).use(pinia).use(createPage(page)).mount('#live-body');
  useAnswerMachineModule().createAnswerMachine({
    ...{ id: QUESTION_ID, answerItems: LETTERS, answerRightItems: ['A'], questionType: 0, time: 60 },
    ...{ startTime: Date.now(), onLineUserIds: ids, responseUserList: [] },
  });
  useAnswerMachineModule().commit('setAnswerMachineType', 1);
}

/** Each message comes over both channels. */
function answer(index: number): void {
  // The letters go round: student 0 answers A, student 5 answers B.
  const answerInfo = {
    ...{ id: QUESTION_ID, userId: idOf(index), answer: [LETTERS[index % 4]], questionType: 0, isRight: true },
  };
  const payload = {
    data: JSON.stringify({ action: 'put', answerInfo }),
    ...{ description: String(Kinds.PUT_ANSWER_MSG), extension: '' },
  };
  // Both copies carry the same id, so three students cause six events but only three different
  // ids. The two channels name the fields differently, `ID` and `from` here, `id` and `userId`
  // there.
  const ID = `room-${idOf(index)}-${index}`;
  const sender = { from: idOf(index), to: 'room', nick: '', avatar: '' };
  group.emit('txIm-get-customMsg', { ID, ...sender, payload });
  const record = { id: ID, realId: String(index), userId: idOf(index), toId: '', payload };
  gateway.emit('quorvoIm-get-msg', { ...record, type: Kinds.PUT_ANSWER_MSG });
}

/** All students answer within this time; gives the page's own work for each frame, in milliseconds. */
export async function answerAll(students: number, duration: number): Promise<number[]> {
  const works: number[] = [];
  const begin = performance.now();
  for (let sent = 0; sent < students;) {
    await new Promise((resolve) => requestAnimationFrame(resolve));
    const start = performance.now();
    // The answers due follow from the time passed, not from the number of frames: with 1000
    // students in 2000 ms, 8 are due after 16 ms. A late frame catches up, and the minimum stops
    // at the last student.
    const due = Math.min(students, Math.ceil((students * (start - begin)) / duration));
    while (sent < due) answer(sent++);
    // Lets the view's queued update run, then reading the height forces the layout, and the timer
    // lets waiting tasks through. All of this counts as work, while the wait for the frame does
    // not.
    await Promise.resolve();
    void document.body.offsetHeight;
    await wait(0);
    works.push(performance.now() - start);
  }
  return works;
}

/**
 * Needs the question from `ask`; the value is taken as present.
 */
export const counted = () => useAnswerMachineModule().getCurrentAnswerResUser!.length;
