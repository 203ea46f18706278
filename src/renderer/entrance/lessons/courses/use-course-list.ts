import { computed, ref, shallowRef, watch } from 'vue';
import { useEntrance } from '../../page';
import type { CourseRecord } from '../../services/course-records';
import { LoadingRows, usePages } from './use-pages';

const PAGE_SIZE = 10;

/**
 * Removes duplicates: a course that moved to the next page between two requests, or has the user in two
 * roles, comes twice.
 */
export const mergeCourses = (courses: readonly CourseRecord[]): CourseRecord[] => [
  ...new Map(courses.map((course) => [course.id, course])).values(),
];

/** All courses of the user. `select` is told about the first one and about those that were jumped to. */
export function useCourseList(select: (course: CourseRecord) => void) {
  const { services } = useEntrance();
  const courses = shallowRef<CourseRecord[]>([]);
  /** A course that waits for its page to be loaded. */
  const jumpLesson = ref('');
  /** The card to bring into view. */
  const revealedId = ref('');
  let hasSelected = false;

  const { loadingRow, failure, scrollLoad, restart } = usePages(
    (page) => services.lesson.getCourseList(2, page, PAGE_SIZE),
    ({ class_list }, isFirst) => {
      courses.value = mergeCourses(isFirst ? class_list : [...courses.value, ...class_list]);
      if (!hasSelected && class_list[0]) select(class_list[0]);
      hasSelected ||= class_list.length > 0;
      return class_list.length > 0;
    },
  );

  watch([jumpLesson, courses, loadingRow], ([id]) => {
    if (!id) return;
    const found = courses.value.find((course) => course.id === id);
    if (!found && loadingRow.value !== LoadingRows.NO_MORE) {
      if (loadingRow.value === LoadingRows.NOTHING) void scrollLoad();
      return;
    }
    if (found) select(found);
    revealedId.value = (found ?? courses.value.at(-1))?.id ?? '';
    jumpLesson.value = '';
  });

  return {
    courses,
    loadingRow,
    failure,
    jumpLesson,
    revealedId,
    noCourse: computed(() => loadingRow.value === LoadingRows.NO_MORE && courses.value.length === 0),
    scrollLoad,
    refresh() {
      restart();
      // The observer at the end of an empty list loads it by itself.
      if (courses.value.length > 0) void scrollLoad();
    },
  };
}
