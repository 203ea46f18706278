import { onScopeDispose, readonly, ref, watch, type Ref } from 'vue';
import { EARLY_ENTRY_MINUTES, EARLY_ENTRY_TIMER_MINUTES, RoleConstants } from '@foundation/constants';
import { isTooEarly, type ListedLesson } from './lesson-records';

/** Whether students may enter the lesson; for one that is near it turns true by itself when the time comes. */
export function useEarlyEntry(lesson: () => ListedLesson): Readonly<Ref<boolean>> {
  const isAllowEnterRoom = ref(false);
  let timer: ReturnType<typeof setTimeout> | undefined;

  watch(
    lesson,
    (shown) => {
      clearTimeout(timer);
      isAllowEnterRoom.value = !isTooEarly(shown);
      const isNear = shown.before_time / 60 < EARLY_ENTRY_TIMER_MINUTES;
      if (isAllowEnterRoom.value || !isNear || !shown.roles.includes(RoleConstants.STUDENT)) return;
      const wait = (shown.before_time - EARLY_ENTRY_MINUTES * 60) * 1000;
      timer = setTimeout(() => (isAllowEnterRoom.value = true), wait);
    },
    { immediate: true },
  );
  onScopeDispose(() => clearTimeout(timer));
  return readonly(isAllowEnterRoom);
}
