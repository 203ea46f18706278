// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ref } from 'vue';
import { addDays, formatDate } from '@foundation/utilities';
import { startEntrance, SILENCE, type Answers } from '../../testing/entrance';
import { lessonRecord } from '../../testing/records';
import { formatStartTime } from '../lesson-dates';
import { markMatches } from './card-facts';
import { useCourseList } from './use-course-list';
import { RoleFilters, StateFilters, useCourseSearch } from './use-course-search';
import { useSearchHistory } from './use-search-history';
import { LoadingRows } from './use-pages';

const COURSES = 'class.list';
const LESSONS = 'lesson.user.list';

// Timers are faked so that retries and delays pass only when a test advances the clock.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});
/**
 * Advancing by zero runs the promise callbacks that are waiting without letting time pass, so no
 * delayed retry comes due.
 */
const settle = () => vi.advanceTimersByTimeAsync(0);

/** Three pages, each of two courses. */
const threePages: Answers = {
  // The page number is turned into a number before it is compared. From page 4 on the answer is an
  // empty list, which is what makes `useCourseList` report the end.
  [COURSES]: ({ page }) => ({
    class_list: Number(page) > 3 ? [] : [{ id: `${page}a` }, { id: `${page}b` }],
  }),
};

// Course 3b sits on the third page, so three requests are enough. The unknown id needs a fourth,
// since only the empty page proves that nothing more follows.
test.each([
  ['3b', '3b', 3],
  ['gone', undefined, 4],
])('a jump to the course %s loads pages until it is there or they end', async (id, selected, pages) => {
  const { enter, asked } = startEntrance(threePages);
  const select = vi.fn();
  const list = enter(() => useCourseList(select));
  await list.scrollLoad();
  expect(select.mock.lastCall?.[0].id).toBe('1a');

  select.mockClear();
  // Setting the id wakes the watcher in `useCourseList`. Each page that arrives changes the state
  // it watches, so it asks for the next one until the course is found or the list ends.
  list.jumpLesson.value = id;
  await settle();
  expect(select.mock.lastCall?.[0].id).toBe(selected);
  // Both cases end at 3b: once as the course that was found, once as the last card loaded, which
  // is revealed when the wanted one does not exist.
  expect(list.revealedId.value).toBe('3b');
  expect(list.jumpLesson.value).toBe('');
  expect(asked(COURSES)).toHaveLength(pages);
});

test('a page that failed is asked for again, ever more rarely, and a refresh starts at the first', async () => {
  let isDown = false;
  const answers = {
    [COURSES]: (fields: any) => (isDown ? Promise.reject(SILENCE) : threePages[COURSES]!(fields)),
  };
  const { enter, asked } = startEntrance(answers);
  const list = enter(() => useCourseList(() => {}));
  await list.scrollLoad();
  isDown = true;
  await list.scrollLoad();
  expect(list.loadingRow.value).toBe(LoadingRows.FAILED);
  await vi.advanceTimersByTimeAsync(60_000);
  // One request for page 1, one failed for page 2 and three retries within the minute make five.
  expect(asked(COURSES)).toHaveLength(5);
  isDown = false;
  window.dispatchEvent(new Event('online'));
  await settle();
  // The page counter moves only on success, so the retry after the `online` event asks for page 2
  // again and appends it without a gap.
  expect(list.courses.value.map(({ id }) => id)).toEqual(['1a', '1b', '2a', '2b']);

  // The old rows stay until page 1 arrives and takes their place. The refresh loads by itself here
  // because the list is not empty.
  list.refresh();
  await settle();
  expect(list.courses.value.map(({ id }) => id)).toEqual(['1a', '1b']);
});

test('a search finds courses and lessons; filters ask with their own codes', async () => {
  const { enter, asked } = startEntrance({
    [COURSES]: () => ({ class_list: [{ id: 'c' }] }),
    [LESSONS]: ({ page }) => ({ total: 3, list: [lessonRecord({ id: `l${page}` })] }),
  });
  const text = ref('algebra');
  const search = enter(() => useCourseSearch(() => text.value));
  // The search brings lesson page 1 along with the courses, so the scroll that follows asks for
  // page 2.
  await search.onSearch();
  await search.scrollLoad();
  expect(search.lessons.value.map(({ id }) => id)).toEqual(['l1', 'l2']);

  // No answer is awaited between these calls. The second choice supersedes the request of the
  // first, and the third changes nothing and must send no request, which leaves four in all.
  search.filter({ lessonState: StateFilters.IN_CLASS });
  search.filter({ role: RoleFilters.ASSISTANT });
  search.filter({ role: RoleFilters.ASSISTANT });
  await settle();
  expect(
    asked(LESSONS).map(({ search: wanted, page, lesson_state, role_state }) => [
      wanted,
      page,
      lesson_state,
      role_state,
    ]),
  ).toEqual([
    ['algebra', '1', '0', '2'],
    ['algebra', '2', '0', '2'],
    ['algebra', '1', '3', '2'],
    ['algebra', '1', '3', '3'],
  ]);
  expect(search.lessons.value.map(({ id }) => id)).toEqual(['l1']);
});

// The list callbacks read `length` without a check, so null has to become an empty list before it
// reaches them; otherwise the failure text would not be empty.
test('lists that the server leaves out are empty', async () => {
  const { enter } = startEntrance({
    [COURSES]: () => ({ class_list: null }),
    [LESSONS]: () => ({ list: null, total: null }),
  });
  const list = enter(() => useCourseList(() => {}));
  await list.scrollLoad();
  expect([list.loadingRow.value, list.noCourse.value]).toEqual([LoadingRows.NO_MORE, true]);
  const search = enter(() => useCourseSearch(() => 'algebra'));
  await search.onSearch();
  expect([search.failure.value, search.courses.value, search.lessonTotal.value]).toEqual(['', [], 0]);
});

// After 1 to 11 the oldest, 1, has dropped out. Remembering 5 moves it to the front instead of
// adding a second one, and removing 11 leaves nine.
test('ten searches are remembered for each user, the latest first', () => {
  localStorage.setItem('otherssearchHistory', '["theirs"]');
  localStorage.setItem('un_t1searchHistory', 'broken');
  const { enter } = startEntrance({}, { unionid: 'un_t1' });
  const { history, remember, remove } = enter(useSearchHistory);
  for (let number = 1; number <= 11; number += 1) remember(String(number));
  remember('5');
  remove('11');
  expect(history.value).toEqual(['5', '10', '9', '8', '7', '6', '4', '3', '2']);
  // A second call starts from storage, which shows that every change was written there.
  expect(enter(useSearchHistory).history.value).toEqual(history.value);
});

// The first piece is empty because the title begins with a match. An unescaped plus sign would be
// read as a repetition and take only the 1.
test('matches are marked literally and keep their letters', () => {
  expect(markMatches('ABC (abc) a.c', 'abc')).toEqual(['', 'ABC', ' (', 'abc', ') a.c']);
  expect(markMatches('1+1=2', '1+')).toEqual(['', '1+', '1=2']);
});

test.each([
  [0, '今天 09:00-10:00'],
  [1, '明天 09:00-10:00'],
  [40, '07-11 09:00-10:00'],
  [300, '2027-03-28 09:00-10:00'],
])('a lesson in %d days is at %s', (days, text) => {
  // Month 5 is June, so it is 1 June, 23:00. Nine the next morning is only ten hours away yet must
  // read as tomorrow, so calendar days count and not spans of 24 hours.
  vi.setSystemTime(new Date(2026, 5, 1, 23));
  const day = formatDate('yyyy-MM-dd', addDays(new Date(), days));
  expect(formatStartTime(`${day} 09:00:00`, `${day} 10:00:00`)).toBe(text);
});
