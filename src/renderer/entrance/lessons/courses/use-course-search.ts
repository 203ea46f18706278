/*
 * Runs a text search over courses and lessons and pages through the lessons. `onSearch` fetches
 * all courses and the first lesson page together, then hands that page to the pager, which
 * continues from page 2 on scrolling. `filter` restarts only the lessons and leaves the courses
 * alone. Both paths share `getLessons`, which reads text and filters at the moment of the request.
 */
import { ref, shallowRef } from 'vue';
import { useLoad } from '@foundation/ui';
import { useEntrance } from '../../page';
import type { RoleFilter } from '../../services/lesson-service';
import type { CourseRecord } from '../../services/course-records';
import { mergeLessonRoles, type ListedLesson } from '../enter/lesson-records';
import { mergeCourses } from './use-course-list';
import { usePages } from './use-pages';

/** Filters have codes of their own; records say it differently. */
export const StateFilters = { ALL: 0, AFTER_CLASS: 1, BEFORE_CLASS: 2, IN_CLASS: 3 } as const;
export const RoleFilters = { TEACHER: 0, STUDENT: 1, ALL: 2, ASSISTANT: 3 } as const;

const PAGE_SIZE = 10;
const ALL_COURSES = 9999;

/** Courses and lessons whose names hold the search text; the lessons can be filtered. */
export function useCourseSearch(searchStr: () => string) {
  const { services } = useEntrance();
  const courses = shallowRef<CourseRecord[]>([]);
  const lessons = shallowRef<ListedLesson[]>([]);
  const lessonTotal = ref(0);
  const lessonState = ref<number>(StateFilters.ALL);
  const role = ref<RoleFilter>(RoleFilters.ALL);

  const getLessons = (page: number) =>
    services.lesson.getLessonList(role.value, lessonState.value, page, PAGE_SIZE, searchStr());

  const { loadingRow, scrollLoad, restart } = usePages(getLessons, ({ list, total }, isFirst) => {
    lessons.value = mergeLessonRoles(isFirst ? list : [...lessons.value, ...list]);
    lessonTotal.value = total;
    // An empty page ends the list even below the total, because merged duplicates keep the count
    // short: 20 records with one pair give 19 lessons.
    return list.length > 0 && lessons.value.length < total;
  });

  const {
    isLoading: isSearching,
    failure,
    load,
  } = useLoad(
    () =>
      Promise.all([services.lesson.getCourseList(2, 1, ALL_COURSES, searchStr()), getLessons(1)] as const),
    ([found, firstLessons]) => {
      courses.value = mergeCourses(found.class_list);
      // Restarting also discards a lesson page still on its way from the previous search.
      restart(firstLessons);
    },
    () => {
      courses.value = [];
      lessons.value = [];
    },
  );

  function onSearch(): Promise<boolean> {
    // The filters are reset before loading, since the request reads them.
    lessonState.value = StateFilters.ALL;
    role.value = RoleFilters.ALL;
    return load();
  }

  function filter(choice: { lessonState?: number; role?: RoleFilter }): void {
    const { lessonState: newState = lessonState.value, role: newRole = role.value } = choice;
    if (newState === lessonState.value && newRole === role.value) return;
    lessonState.value = newState;
    role.value = newRole;
    lessons.value = [];
    // Without the restart `scrollLoad` would return at once while a page is loading or after the
    // last one.
    restart();
    void scrollLoad();
  }

  return {
    courses,
    lessons,
    lessonTotal,
    lessonState,
    role,
    isSearching,
    failure,
    loadingRow,
    scrollLoad,
    onSearch,
    filter,
  };
}
