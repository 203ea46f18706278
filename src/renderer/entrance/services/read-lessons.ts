import type { LessonRecord, StaffEntry } from '@common/records';
import { eachOf } from '@common/wire-numbers';
import type { CourseRecord, LessonPage } from './course-records';

const listOf = <Entry>(list: Entry[] | undefined): Entry[] =>
  Array.isArray(list) ? eachOf<Entry>((entry) => entry)(list) : [];

/** One lesson whose people are no list would take the whole day's lessons with it. */
const readLesson = (lesson: LessonRecord): LessonRecord => ({
  ...lesson,
  teachers: listOf<StaffEntry>(lesson.teachers),
  assistants: listOf<StaffEntry>(lesson.assistants),
});
const readLessons = (lessons: LessonRecord[] | undefined) => listOf(lessons).map(readLesson);

export const readDays = (days: Record<string, LessonRecord[]>): Record<string, LessonRecord[]> =>
  Object.fromEntries(Object.entries(days ?? {}).map(([day, lessons]) => [day, readLessons(lessons)]));

export const readLessonPage = (page: LessonPage): LessonPage => ({ ...page, list: readLessons(page.list) });

export const readCourseLessons = (answer: { lesson: LessonRecord[] }) => ({
  lesson: readLessons(answer.lesson),
});

export const readCourse = (course: CourseRecord): CourseRecord => ({
  ...course,
  proceed_lesson: course.proceed_lesson && readLessons(course.proceed_lesson),
  wait_lesson: course.wait_lesson && readLessons(course.wait_lesson),
  lesson: course.lesson && readLesson(course.lesson),
});
