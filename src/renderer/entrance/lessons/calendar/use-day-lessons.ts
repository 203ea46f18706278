/*
 * Keeps the lessons of the chosen day: a change of day empties the list and loads it again, and a
 * failed load empties it too.
 */
import { computed, shallowRef, watch, type Ref } from 'vue';
import { useLoad } from '@foundation/ui';
import { useEntrance } from '../../page';
import { mergeLessonRoles, type ListedLesson } from '../enter/lesson-records';
import { dayKey } from './month';

/** The lessons of a day, loaded anew when another one is chosen. */
export function useDayLessons(selectedDay: Readonly<Ref<Date>>) {
  const { services } = useEntrance();
  const todayLessons = shallowRef<ListedLesson[]>([]);
  // As a text, the key stays equal for another Date of the same day, so that starts no new load.
  const day = computed(() => dayKey(selectedDay.value));
  const clear = () => (todayLessons.value = []);

  const { isLoading, failure, load } = useLoad(
    () => services.lesson.getLessonCalendar(day.value, day.value),
    (days) => (todayLessons.value = mergeLessonRoles(days?.[day.value] ?? [])),
    clear,
  );

  watch(
    day,
    () => {
      // Clears before loading, so the previous day's lessons or failure never stand under the new
      // day.
      clear();
      failure.value = '';
      void load();
    },
    { immediate: true },
  );
  return { todayLessons, isLoading, failure, getTodayLessons: load };
}
