import { computed } from 'vue';
import { useAnswerMachineModule } from '@classroom/store';
import { clockText } from './answers';
import { useSteadyNow } from '../use-steady-now';

/** After its time a question waits a moment longer for answers that are on their way. */
const GRACE_MS = 1000;

/** Time of the current question. Read from the computer's clock: it goes on while the computer sleeps. */
export function useQuestionClock() {
  const machine = useAnswerMachineModule();
  const now = useSteadyNow(250);
  const question = computed(() => machine.getCurrentAnswerMachine);
  const passed = computed(() => (question.value ? now.value - question.value.startTime : 0));
  const limit = computed(() => (question.value?.time ?? 0) * 1000);

  return {
    question,
    leftText: computed(() => clockText(machine.getAnswerIsFinish ? 0 : limit.value - passed.value)),
    isOver: computed(
      () => Boolean(question.value) && !machine.getAnswerIsFinish && passed.value >= limit.value + GRACE_MS,
    ),
  };
}
