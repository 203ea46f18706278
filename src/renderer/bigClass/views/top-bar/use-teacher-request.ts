import { onScopeDispose, ref, watch } from 'vue';
import { useRootStore } from '@classroom/store';
import { toast } from '@foundation/ui';
import { topBarText } from './texts';

const LONGEST_REPLY_MS = 20_000;

/** An assistant's wish to begin or end the class, until the teacher's client has carried it out. */
export function useTeacherRequest() {
  const root = useRootStore();
  const isPending = ref(false);
  let timer: ReturnType<typeof setTimeout> | undefined;

  function settle(): void {
    clearTimeout(timer);
    isPending.value = false;
  }
  watch(() => root.lessonState, settle);
  onScopeDispose(settle);

  return {
    isPending,
    settle,
    wait(): void {
      settle();
      isPending.value = true;
      timer = setTimeout(() => {
        settle();
        toast.warning(topBarText('noReply'));
      }, LONGEST_REPLY_MS);
    },
  };
}

export type TeacherRequest = ReturnType<typeof useTeacherRequest>;
