/*
 * Holds the state of a month calendar: today, the chosen day, the month on show and the lesson
 * counts of its days. The weeks follow from the shown month, and a change of weeks or chosen day
 * loads the counts anew. A timer moves today on at midnight and sets itself again until the scope
 * ends.
 */
import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue';
import { useLoad } from '@foundation/ui';
import { addDays } from '@foundation/utilities';
import { useEntrance } from '../../page';
import { dayKey, isSameMonth, monthOf, startOfDay, visibleCalendar, type Month } from './month';

const STEPS = { prev: -1, next: 1 } as const;

/** A month with the number of lessons on each day, and the day that was chosen in it. */
export function useCalendar() {
  const { services } = useEntrance();
  const today = shallowRef(startOfDay(new Date()));
  const selectedDay = shallowRef(today.value);
  const shownMonth = ref<Month>(monthOf(today.value));
  const monthLessonNumbers = shallowRef<Record<string, { count: number }>>({});
  const weeks = computed(() => visibleCalendar(shownMonth.value));
  let midnight: ReturnType<typeof setTimeout> | undefined;

  const { load: getThisMonthLessonNumber } = useLoad(
    () => {
      // The range covers the whole grid, so days of the neighbour months get their counts too.
      const days = weeks.value.flat();
      return services.lesson.getLessonCount(dayKey(days[0]!), dayKey(days.at(-1)!));
    },
    // Some servers answer nothing when there is nothing.
    (numbers) => (monthLessonNumbers.value = numbers ?? {}),
  );

  function chooseDay(day: Date): void {
    selectedDay.value = day;
    shownMonth.value = monthOf(day);
  }

  function switchMonth(direction: keyof typeof STEPS): void {
    const { year, month } = shownMonth.value;
    // Date carries the month over the year: month 11 of 2025 plus 1 becomes month 0 of 2026.
    shownMonth.value = monthOf(new Date(year, month + STEPS[direction], 1));
  }

  /** Updates today after midnight; the chosen day stays. */
  function refresh(): void {
    // Must come before waitForMidnight, which reckons the next midnight from today.
    today.value = startOfDay(new Date());
    waitForMidnight();
    void getThisMonthLessonNumber();
  }

  function waitForMidnight(): void {
    // refresh can also be called from outside, which would otherwise leave two timers running.
    clearTimeout(midnight);
    // The delay runs to the start of the next calendar day, since a day with a clock change does
    // not last 24 hours.
    midnight = setTimeout(refresh, addDays(today.value, 1).getTime() - Date.now());
  }

  // Choosing a day changes both sources, but the watcher runs once for them.
  watch([weeks, selectedDay], getThisMonthLessonNumber, { immediate: true });
  waitForMidnight();
  onScopeDispose(() => clearTimeout(midnight));

  return {
    today,
    selectedDay,
    shownMonth,
    weeks,
    monthLessonNumbers,
    showReturnToday: computed(
      () =>
        !isSameMonth(shownMonth.value, monthOf(today.value)) ||
        dayKey(selectedDay.value) !== dayKey(today.value),
    ),
    chooseDay,
    switchMonth,
    returnToday: () => chooseDay(today.value),
    refresh,
  };
}
