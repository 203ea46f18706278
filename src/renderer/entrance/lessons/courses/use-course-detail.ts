/*
 * Loads the course behind the current selection and, for a course of class type `COURSE`, its
 * lessons grouped by state. A change of selection starts a load through the watcher, and
 * `getCourseDetail` repeats it on demand. Course and timetable are stored together once both have
 * arrived, so a new course is not shown with the lessons of the old one.
 */
import { shallowRef, watch } from 'vue';
import { ClassTypes, LessonStates } from '@foundation/constants';
import { useLoad } from '@foundation/ui';
import { useEntrance } from '../../page';
import type { CourseRecord } from '../../services/course-records';
import { mergeLessonRoles, type ListedLesson } from '../enter/lesson-records';

/** A course, or a lesson of the course to show. */
export type Selected = CourseRecord | ListedLesson;

/** In the order of the timetable: running lessons first. */
const SHOWN_STATES = [LessonStates.IN_CLASS, LessonStates.BEFORE_CLASS, LessonStates.AFTER_CLASS];
const ALL_LESSONS = 9999;

export interface Timetable {
  state: (typeof SHOWN_STATES)[number];
  lessons: ListedLesson[];
}

/**
 * A lesson names its course in `class_id`; a course record has that id as its own.
 */
const courseIdOf = (chosen: Selected): string => ('class_id' in chosen ? chosen.class_id : chosen.id);

/** Details of the chosen course. They are kept when a refresh fails. */
export function useCourseDetail(selected: () => Selected | undefined) {
  const { lesson } = useEntrance().services;
  const detail = shallowRef<CourseRecord>();
  const timetable = shallowRef<Timetable[]>([]);

  async function askTimetable({ app_id, id }: CourseRecord): Promise<Timetable[]> {
    const answers = await Promise.all(
      SHOWN_STATES.map((state) => lesson.getCourseLessonList(app_id, id, state, 2, 1, ALL_LESSONS)),
    );
    // `Promise.all` keeps the order of the requests, so the index pairs each state with its
    // answer.
    return SHOWN_STATES.map((state, index) => ({
      state,
      lessons: mergeLessonRoles(answers[index]!.lesson),
    }));
  }

  const { isLoading, failure, load } = useLoad(
    async () => {
      const chosen = selected()!;
      const course = await lesson.getCourseDetail(chosen.app_id, courseIdOf(chosen));
      return { course, lessons: course.class_type === ClassTypes.COURSE ? await askTimetable(course) : [] };
    },
    ({ course, lessons }) => {
      detail.value = course;
      timetable.value = lessons;
    },
    () => {
      // Old details survive a failure only if they belong to the selected course.
      if (detail.value?.id !== courseIdOf(selected()!)) detail.value = undefined;
    },
  );

  async function getCourseDetail(): Promise<void> {
    if (selected()) await load();
  }

  watch(selected, getCourseDetail, { immediate: true });
  return { detail, timetable, isLoading, failure, getCourseDetail };
}
