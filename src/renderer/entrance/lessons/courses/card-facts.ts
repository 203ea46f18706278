import { ClassTypes } from '@foundation/constants';
import { t } from '@foundation/language';
import type { CourseRecord } from '../../services/course-records';
import { classSize, mergeLessonRoles, type ListedLesson } from '../enter/lesson-records';
import { formatStartTime } from '../lesson-dates';
import type { Selected } from './use-course-detail';

/** Content of a card in the list of courses and in the search. */
interface CardFacts {
  id: string;
  title: string;
  cover: string;
  isSeries: boolean;
  /** Of a lesson in a series. */
  courseTitle?: string;
  /** Without one there is no mark on the cover. */
  state?: number;
  shop_logo: string;
  shop_name: string;
  time: string;
  /** Lessons that run or begin soon, with a way in. */
  nextLessons: ListedLesson[];
}

export const cardFacts = (record: Selected): CardFacts =>
  'hasMultiId' in record ? lessonCard(record) : courseCard(record);

function courseCard(course: CourseRecord): CardFacts {
  const isSeries = course.class_type === ClassTypes.COURSE;
  const { start_time, lesson_start_at, stop_time, lesson_stop_at, lesson } = course;
  const next = isSeries
    ? [...(course.proceed_lesson ?? []), ...(course.wait_lesson ?? [])]
    : lesson?.id
      ? [lesson]
      : [];
  return {
    id: course.id,
    title: course.title,
    cover: course.img_url_compressed,
    isSeries,
    shop_logo: course.shop_logo,
    shop_name: course.shop_name,
    time: course.is_exist_lesson
      ? formatStartTime(start_time || lesson_start_at, stop_time || lesson_stop_at)
      : t('noCourse'),
    nextLessons: mergeLessonRoles(next),
  };
}

function lessonCard(lesson: ListedLesson): CardFacts {
  const isSeries = lesson.class_type === ClassTypes.COURSE;
  return {
    id: lesson.id,
    title: lesson.title,
    cover: lesson.img_url_compressed,
    isSeries,
    courseTitle: isSeries ? lesson.class_title : undefined,
    state: lesson.lesson_state,
    shop_logo: lesson.shop_logo,
    shop_name: lesson.shop_name,
    time: `${formatStartTime(lesson.start_time, lesson.stop_time)} · ${classSize(lesson)}`,
    nextLessons: [],
  };
}

/** The title in pieces; those at odd places match the search text, each in its own letters. */
export function markMatches(title: string, search = ''): string[] {
  if (!search) return [title];
  const literal = search.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
  return title.split(new RegExp(`(${literal})`, 'gi'));
}
