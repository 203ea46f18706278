import { ref, shallowRef, watch } from 'vue';
import { LessonStates } from '@foundation/constants';
import { failureText } from '@foundation/http';
import { latestOnly } from '@foundation/utilities';
import { useEntrance } from '../../page';
import type { CourseRecord } from '../../services/course-records';
import { useRecovery } from '../../use-recovery';
import { mergeLessonRoles, type ListedLesson } from '../enter/lesson-records';

/** A course, or a lesson that stands for its course. */
export type Selected = CourseRecord | ListedLesson;

/** In the order in which a timetable shows them: what runs comes first. */
const SHOWN_STATES = [LessonStates.IN_CLASS, LessonStates.BEFORE_CLASS, LessonStates.AFTER_CLASS];
const ALL_LESSONS = 9999;

export interface Timetable {
  state: (typeof SHOWN_STATES)[number];
  lessons: ListedLesson[];
}

/** The chosen course with all that belongs to it. It stays when loading it again fails. */
export function useCourseDetail(selected: () => Selected | undefined) {
  const { services } = useEntrance();
  const detail = shallowRef<CourseRecord>();
  const timetable = shallowRef<Timetable[]>([]);
  const isLoading = ref(false);
  const failure = ref('');
  const begin = latestOnly();

  async function getTimetable({ app_id, id }: CourseRecord): Promise<Timetable[]> {
    const answers = await Promise.all(
      SHOWN_STATES.map((state) => services.lesson.getCourseLessonList(app_id, id, state, 2, 1, ALL_LESSONS)),
    );
    return SHOWN_STATES.map((state, index) => ({
      state,
      lessons: mergeLessonRoles(answers[index]!.lesson),
    }));
  }

  async function getCourseDetail(): Promise<void> {
    const chosen = selected();
    if (!chosen) return;
    const isLatest = begin();
    const courseId = 'class_id' in chosen ? chosen.class_id : chosen.id;
    isLoading.value = true;
    try {
      const course = await services.lesson.getCourseDetail(chosen.app_id, courseId);
      const lessons = course.class_type === 1 ? await getTimetable(course) : [];
      if (!isLatest()) return;
      detail.value = course;
      timetable.value = lessons;
      failure.value = '';
    } catch (error) {
      if (!isLatest()) return;
      failure.value = failureText(error);
      if (detail.value?.id !== courseId) detail.value = undefined;
    }
    isLoading.value = false;
  }

  watch(selected, getCourseDetail, { immediate: true });
  useRecovery(() => failure.value !== '', getCourseDetail);
  return { detail, timetable, isLoading, failure, getCourseDetail };
}
