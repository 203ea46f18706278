import { onScopeDispose, readonly, ref, watch, type Ref } from 'vue';
import { RoleConstants } from '@foundation/constants';
import { HALF_HOUR_SECONDS } from '@foundation/utilities';
import { isTooEarly, type ListedLesson } from './lesson-records';

/** Lists are loaded anew before a later start comes near. */
const LONGEST_TIMER_SECONDS = 2 * 3600;

/** Whether students may enter the lesson yet. A timer updates it for lessons that start soon. */
export function useEarlyEntry(lesson: () => ListedLesson): Readonly<Ref<boolean>> {
  const isAllowEnterRoom = ref(false);
  let timer: ReturnType<typeof setTimeout> | undefined;

  watch(
    lesson,
    (shown) => {
      clearTimeout(timer);
      isAllowEnterRoom.value = !isTooEarly(shown);
      const isNear = shown.before_time < LONGEST_TIMER_SECONDS;
      if (isAllowEnterRoom.value || !isNear || !shown.roles.includes(RoleConstants.STUDENT)) return;
      const wait = (shown.before_time - HALF_HOUR_SECONDS) * 1000;
      timer = setTimeout(() => (isAllowEnterRoom.value = true), wait);
    },
    { immediate: true },
  );
  onScopeDispose(() => clearTimeout(timer));
  return readonly(isAllowEnterRoom);
}
