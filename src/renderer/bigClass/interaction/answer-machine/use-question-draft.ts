/*
 * Keeps the state of the form in which a question is written, until it is handed over for the
 * start. A change of kind resets the options, the right ones and the time, so picks of one kind
 * cannot carry over to the other. The lists are replaced and not changed in place, because they
 * begin as the shared constants.
 */
import { computed, ref, watch } from 'vue';
import {
  choose,
  CHOICE_QUESTION,
  FIRST_LETTERS,
  JUDGE_ITEMS,
  JUDGE_QUESTION,
  LETTER_LIMITS,
  TIMES,
  type QuestionType,
} from './answers';

/** The question that a teacher sets up: its kind, its options, the right ones and the time for the answers. */
export function useQuestionDraft() {
  const questionType = ref<QuestionType>(CHOICE_QUESTION);
  const items = ref(FIRST_LETTERS);
  const rightItems = ref<string[]>([]);
  const time = ref(TIMES[0]!.value);
  const timeText = computed(() => TIMES.find(({ value }) => value === time.value)?.label ?? '');

  watch(questionType, (type) => {
    items.value = type === JUDGE_QUESTION ? JUDGE_ITEMS : FIRST_LETTERS;
    rightItems.value = [];
    time.value = TIMES[0]!.value;
  });

  function addOption(): void {
    // The next letter follows from the last one: after 'D' comes 'E'. The list must not be empty,
    // and the upper limit is up to the caller by way of mayAdd.
    items.value = [...items.value, String.fromCharCode(items.value.at(-1)!.charCodeAt(0) + 1)];
  }

  function removeOption(): void {
    items.value = items.value.slice(0, -1);
    // An option that has gone must not remain a right one, or no student could match the answer.
    rightItems.value = rightItems.value.filter((item) => items.value.includes(item));
  }

  return {
    questionType,
    items,
    rightItems,
    time,
    timeText,
    hasLetters: computed(() => questionType.value === CHOICE_QUESTION),
    mayAdd: computed(() => items.value.length < LETTER_LIMITS.most),
    mayRemove: computed(() => items.value.length > LETTER_LIMITS.least),
    addOption,
    removeOption,
    toggleRight: (item: string) => (rightItems.value = choose(questionType.value, rightItems.value, item)),
  };
}
