// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest';
import { ref } from 'vue';
import { startEntrance } from '../../testing/entrance';
import { lessonRecord } from '../../testing/records';
import { dayKey, visibleCalendar } from './month';
import { useCalendar } from './use-calendar';
import { useDayLessons } from './use-day-lessons';

const COUNT = 'lesson.user.list.count';
const DAY = 'lesson.user.list.calendar';

// The time zone is stubbed through the environment and would otherwise reach the following tests.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
});

// Months count from 0. February 2026 starts on a Sunday and fills four weeks, yet five are shown.
// August starts on a Saturday, so its grid begins on 26 July; 35 days later it is 30 August, still
// the same month, which calls for a sixth week.
test.each([
  ['Asia/Shanghai', 2026, 1, '2026-02-01', 5],
  ['Asia/Shanghai', 2026, 7, '2026-07-26', 6],
  // The clock goes forward at midnight, and back.
  ['America/Havana', 2026, 2, '2026-03-01', 5],
  ['America/Havana', 2026, 10, '2026-11-01', 5],
  ['America/Los_Angeles', 2026, 10, '2026-11-01', 5],
])('%s, month %d-%d: every day stands once', (zone, year, month, first, weeks) => {
  vi.stubEnv('TZ', zone);
  const days = visibleCalendar({ year, month }).flat();
  const start = Date.parse(first);
  // The expected days are counted in UTC, where each has 24 hours, so the clock changes of the
  // tested zone cannot distort them.
  const expected = Array.from({ length: weeks * 7 }, (_, index) =>
    new Date(start + index * 86_400_000).toISOString().slice(0, 10),
  );
  expect(days.map(dayKey)).toEqual(expected);
});

test('a day of a neighbour month takes the calendar there, and today leads back', async () => {
  vi.useFakeTimers({ now: new Date(2026, 0, 15, 12) });
  const { enter, asked } = startEntrance();
  const calendar = enter(useCalendar);
  calendar.chooseDay(new Date(2025, 11, 30));
  await vi.advanceTimersByTimeAsync(0);
  expect(calendar.shownMonth.value).toEqual({ year: 2025, month: 11 });
  expect(calendar.showReturnToday.value).toBe(true);
  // 1 December 2025 is a Monday, so the grid starts on Sunday, 30 November, and its 35 days end on
  // 3 January.
  expect(asked(COUNT).at(-1)).toMatchObject({ start_time: '2025-11-30', end_time: '2026-01-03' });

  // This already shows January, but 30 December is still the chosen day, so only returnToday makes
  // the way back disappear.
  calendar.switchMonth('next');
  calendar.returnToday();
  expect(calendar.shownMonth.value).toEqual({ year: 2026, month: 0 });
  expect(calendar.showReturnToday.value).toBe(false);
});

test('midnight moves today, not the chosen day', async () => {
  vi.useFakeTimers({ now: new Date(2026, 0, 15, 23, 59) });
  const { enter } = startEntrance();
  const calendar = enter(useCalendar);
  // From 23:59 this reaches midnight exactly, when the timer is due.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(dayKey(calendar.today.value)).toBe('2026-01-16');
  expect(dayKey(calendar.selectedDay.value)).toBe('2026-01-15');
});

test('a day shows its own lessons, whatever comes late, and recovers from a failure', async () => {
  vi.useFakeTimers({ now: new Date(2026, 0, 15, 12) });
  let isDown = false;
  const { enter } = startEntrance({
    [DAY]: async ({ start_time: day = '' }) => {
      if (isDown) throw new TypeError('Failed to fetch');
      // The first day's answer arrives after that of the 16th and must not replace its lessons.
      if (day === '2026-01-15') await new Promise((resolve) => setTimeout(resolve, 500));
      return { [day]: [lessonRecord({ title: day })] };
    },
  });
  const { calendar, lessons } = enter(() => {
    const calendar = useCalendar();
    return { calendar, lessons: useDayLessons(calendar.selectedDay) };
  });
  const titles = () => lessons.todayLessons.value.map(({ title }) => title);
  calendar.chooseDay(new Date(2026, 0, 16));
  await vi.advanceTimersByTimeAsync(1000);
  expect(titles()).toEqual(['2026-01-16']);

  isDown = true;
  // Called directly, because the day has not changed and the watcher would not load again.
  await lessons.getTodayLessons();
  expect([titles(), lessons.failure.value]).toEqual([[], '网络异常，请检查网络']);
  isDown = false;
  // Nobody asks again here: the load repeats itself after a failure, and its success empties the
  // failure text.
  await vi.advanceTimersByTimeAsync(10_000);
  expect([titles(), lessons.failure.value]).toEqual([['2026-01-16'], '']);
});

test('a lesson whose people are no list hides none of the others', async () => {
  vi.useFakeTimers({ now: new Date(2026, 0, 15, 12) });
  // Lists of people that are a text or null must become empty lists; the null among the records is
  // dropped without harming its neighbours.
  const broken = { ...lessonRecord({ id: '1' }), assistants: 'none', teachers: null };
  const { enter } = startEntrance({
    [DAY]: () => ({ '2026-01-15': [broken, lessonRecord({ id: '2' }), null] }),
  });
  // The faked clock makes this 15 January, the day under which the lessons are answered.
  const { todayLessons } = enter(() => useDayLessons(ref(new Date())));
  await vi.advanceTimersByTimeAsync(0);
  expect(todayLessons.value.map(({ id, assistants }) => [id, assistants])).toEqual([
    ['1', []],
    ['2', []],
  ]);
});
