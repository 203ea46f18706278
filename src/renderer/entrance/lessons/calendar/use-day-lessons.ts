import { ref, shallowRef, watch, type Ref } from 'vue';
import { failureText } from '@foundation/http';
import { latestOnly } from '@foundation/utilities';
import { useEntrance } from '../../page';
import { useRecovery } from '../../use-recovery';
import { mergeLessonRoles, type ListedLesson } from '../enter/lesson-records';
import { dayKey } from './month';

/** The lessons of a day, loaded anew when another one is chosen. */
export function useDayLessons(selectedDay: Readonly<Ref<Date>>) {
  const { services } = useEntrance();
  const todayLessons = shallowRef<ListedLesson[]>([]);
  const isLoading = ref(false);
  const failure = ref('');
  const begin = latestOnly();

  async function getTodayLessons(): Promise<void> {
    const isLatest = begin();
    const key = dayKey(selectedDay.value);
    isLoading.value = true;
    try {
      const days = await services.lesson.getLessonCalendar(key, key);
      if (!isLatest()) return;
      todayLessons.value = mergeLessonRoles(days[key] ?? []);
      failure.value = '';
    } catch (error) {
      if (!isLatest()) return;
      todayLessons.value = [];
      failure.value = failureText(error);
    }
    isLoading.value = false;
  }

  watch(
    () => dayKey(selectedDay.value),
    () => {
      todayLessons.value = [];
      failure.value = '';
      void getTodayLessons();
    },
    { immediate: true },
  );
  useRecovery(() => failure.value !== '', getTodayLessons);
  return { todayLessons, isLoading, failure, getTodayLessons };
}
