/*
 * Lets a student pick options and send the answer to the current question. Picks live in the
 * store's record of the own answer, so this code keeps nothing but the flag for a running send. On
 * submit the room is told first; after that the local record is closed, the answer joins the
 * collected responses, and the server is told in the background.
 */
import { computed, ref } from 'vue';
import { steadyNow } from '@common/steady-time';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import { useAnswerMachineModule } from '@classroom/store';
import { bigClassIpc } from '@classroom/bridge';
import { untilAnswered } from '@foundation/http';
import { toast } from '@foundation/ui';
import { useClassroom } from '../../page';
import { choose, isSameAnswer } from './answers';
import { answerMachineText } from './texts';

/** A student answers once. */
export function useOwnAnswer() {
  const { services } = useClassroom();
  const { courseManage, ToolService, user } = services;
  const machine = useAnswerMachineModule();
  const own = computed(() => machine.getCurrentSelfAnswer);
  const isSending = ref(false);
  // Guards both select and submit: there must be a question, no answer yet and no send under way.
  // A failed send opens it again with the picks kept, so the student can retry.
  const isOpen = computed(() => Boolean(own.value) && !own.value?.hasAnswer && !isSending.value);

  function select(item: string): void {
    if (!own.value || !isOpen.value) return;
    const { id, questionType, selectItems } = own.value;
    machine.commit('changeCurAnsState', {
      ...{ key: 'selectItems', id },
      val: choose(questionType, selectItems, item),
    });
  }

  async function submit(): Promise<void> {
    if (!own.value || !isOpen.value || own.value.selectItems.length === 0) return;
    // Copied before the wait, because the current question may be another one by the time the send
    // returns. The commits below therefore go by this id.
    const { id, questionType, startTime, answerRightItems } = own.value;
    // Sorted into a copy; the picks in the store keep the order in which they were made.
    const answer = own.value.selectItems.toSorted();
    const isRight = isSameAnswer(answer, answerRightItems);
    const { user_id: userId = '' } = user.getUserInfo('user_id');
    const answerInfo = { id, userId, answer, questionType, isRight };
    isSending.value = true;
    const isTold = await courseManage.sendLessonParamsByIm({
      type: Kinds.PUT_ANSWER_MSG,
      data: { action: 'put', answerInfo },
    });
    isSending.value = false;
    if (!isTold) {
      toast.error(answerMachineText('submitFailed'));
      return;
    }
    // Taken after the send, so the time that the message needed counts as well.
    const speedTime = steadyNow() - startTime;
    machine.commit('changeCurAnsState', { id, key: 'selectItems', val: answer });
    machine.commit('changeCurAnsState', { id, key: 'answerIsRight', val: isRight });
    machine.commit('changeCurAnsState', { id, key: 'speedTime', val: speedTime });
    machine.commit('changeCurAnsState', { id, key: 'hasAnswer', val: true });
    machine.addResponseAnswerUser({ id, userId, answer, questionType, answerIsRight: isRight, speedTime });
    // The question may have ended meanwhile; the next one begins with its options.
    if (own.value?.id === id) machine.commit('setAnswerMachineType', 1);
    const store = () => ToolService.submitAnswer({ id, userId, answer, isRight: isRight ? 1 : 0 });
    const isRunning = () => machine.getCurrentAnswerMachine?.id === id;
    // Not awaited: the room has the answer already, so a failure to store it is logged and the
    // student sees no error.
    untilAnswered(store, isRunning).catch(bigClassIpc.logFailure);
  }

  return { own, isSending, isOpen, select, submit };
}
