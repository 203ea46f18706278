import { computed, ref } from 'vue';
import { usePublicClass } from '../../page';
import { usePublicClassStore } from '../../store';

/** Tells the presenter of slides that this page still has steps to play. Closed, it comes back on another page. */
export function useStepHint() {
  const { shown } = usePublicClass().services.board;
  const live = usePublicClassStore();
  const page = computed(() => `${shown.fileId} ${shown.index}`);
  const closedOn = ref('');
  return {
    isHintShown: computed(
      () => live.useCourseIsMe && shown.stepCount > shown.step + 1 && closedOn.value !== page.value,
    ),
    closeHint: () => (closedOn.value = page.value),
  };
}
