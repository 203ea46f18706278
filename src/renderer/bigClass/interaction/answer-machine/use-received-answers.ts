/*
 * Listens for the answers that students send to the room and adds them to the responses of the
 * current question. An answer with another id waits in a list until the current question changes;
 * then those that match are taken in and the rest are dropped. Once the question has finished,
 * nothing more is added.
 */
import { onScopeDispose, watch } from 'vue';
import { steadyNow } from '@common/steady-time';
import { ImCustomMsgKinds as Kinds, type ClassMessages } from '@classroom/constants';
import { useAnswerMachineModule } from '@classroom/store';
import { useClassroom } from '../../page';
import { isSameAnswer } from './answers';

type Answer = ClassMessages[typeof Kinds.PUT_ANSWER_MSG]['answerInfo'];

/** One student can send answers to questions that never come. */
const MOST_EARLY = 1000;

/** Checks and collects the students' answers. One that arrives before its question is queued. */
export function useReceivedAnswers(): void {
  const { services } = useClassroom();
  const machine = useAnswerMachineModule();
  let early: Answer[] = [];

  function take({ id, userId, answer }: Answer): void {
    const question = machine.getCurrentAnswerMachine;
    if (!question || machine.getAnswerIsFinish) return;
    const { answerItems, answerRightItems, questionType, startTime } = question;
    // Whether it is right is judged here from the answer as sent; the sender's own verdict is not
    // read. Unknown items are left out of what is kept but still count in the comparison: with 'A'
    // right, ['A', 'X'] is kept as ['A'] and is wrong.
    machine.addResponseAnswerUser({
      id,
      userId,
      answer: answerItems.filter((item) => answer.includes(item)),
      questionType,
      answerIsRight: isSameAnswer(answer, answerRightItems),
      speedTime: Math.max(0, steadyNow() - startTime),
    });
  }

  const stop = services.quorvoMsg.on(`getCustomMsg-${Kinds.PUT_ANSWER_MSG}`, ({ data }) => {
    const { answerInfo } = data;
    // The data comes from another client, and the steps below need a list.
    if (!Array.isArray(answerInfo.answer)) return;
    if (answerInfo.id === machine.getCurrentAnswerMachine?.id) take(answerInfo);
    else early = [...early, answerInfo].slice(-MOST_EARLY);
  });
  onScopeDispose(stop);

  watch(
    () => machine.getCurrentAnswerMachine?.id,
    (id) => {
      const waiting = early.filter((answer) => answer.id === id);
      // Emptied on each change of the id, also when the question goes away, so leftovers do not
      // pile up.
      early = [];
      waiting.forEach(take);
    },
  );
}
