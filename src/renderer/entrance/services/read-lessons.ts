/*
 * Brings server answers about lessons into the shape that the pages rely on, so that they can loop
 * over lists without checking. The exported readers take a whole answer and pass its lessons down
 * through readLessons to readLesson.
 */
import type { LessonRecord, StaffEntry } from '@common/records';
import { eachOf } from '@common/wire-numbers';
import type { CourseRecord, LessonPage, LivePage } from './course-records';

/**
 * The callback returns entries unchanged; eachOf is used only for how it treats the list.
 */
const recordsOf = <Entry>(list: Entry[] | undefined): Entry[] => eachOf<Entry>((entry) => entry)(list);

/** One lesson whose people are no list would take the whole day's lessons with it. */
const readLesson = (lesson: LessonRecord): LessonRecord => ({
  ...lesson,
  teachers: recordsOf<StaffEntry>(lesson.teachers),
  assistants: recordsOf<StaffEntry>(lesson.assistants),
});
const readLessons = (lessons: LessonRecord[] | undefined) => recordsOf(lessons).map(readLesson);

/**
 * Object.entries throws on null, hence the empty object for an empty answer.
 */
export const readDays = (days: Record<string, LessonRecord[]>): Record<string, LessonRecord[]> =>
  Object.fromEntries(Object.entries(days ?? {}).map(([day, lessons]) => [day, readLessons(lessons)]));

/**
 * Spreading null adds nothing, so an empty answer still gives a page, with total 0.
 */
export const readLessonPage = (page: LessonPage): LessonPage => ({
  ...page,
  list: readLessons(page?.list),
  total: page?.total || 0,
});

export const readLivePage = (page: LivePage): LivePage => ({
  lists: recordsOf(page?.lists),
  total: page?.total || 0,
});

export const readCourseLessons = (answer: { lesson: LessonRecord[] }) => ({
  lesson: readLessons(answer?.lesson),
});

/**
 * The guards keep an absent list absent instead of turning it into an empty one.
 */
export const readCourse = (course: CourseRecord): CourseRecord => ({
  ...course,
  proceed_lesson: course.proceed_lesson && readLessons(course.proceed_lesson),
  wait_lesson: course.wait_lesson && readLessons(course.wait_lesson),
  lesson: course.lesson && readLesson(course.lesson),
});

export const readCourses = (answer: { class_list: CourseRecord[] }) => ({
  class_list: recordsOf(answer?.class_list).map(readCourse),
});
