/*
 * Answers the lesson list, the calendar and some small questions of the course home from the
 * world's data. The routes begin with the asking person and keep to lessons in which that person
 * has a role; `lessonsOf` does this here and is also handed to the course routes. Filters, paging
 * and totals work on lessons, and only then does each lesson become records, one for each wanted
 * role. The count and the calendar share one grouping by day, so they agree about the lessons of a
 * period.
 */
import type { LessonRecord, RoleCode } from '@common/records';
import { isOwnRoleStudent, RoleConstants } from '@common/roles';
import type { AreaFactory, CloudRequest, CloudServices } from '../contract';
import { dayText, secondsUntil } from '../world/clock';
import type { Lesson, Person } from '../world/model';
import { courseRoutes } from './courses';
import { byUrgency, lessonRecords, ownLesson, rolesOf } from './support/lesson-records';
import { contains, pageOf } from './support/paging';
import { askingPerson } from './support/people';
import { badFields } from './support/refusals';

/** Filter codes of the lists; they are not the codes inside the records. */
const ROLE_FILTER: Record<string, RoleCode> = {
  0: RoleConstants.TEACHER,
  1: RoleConstants.STUDENT,
  3: RoleConstants.ASSISTANT,
};
/**
 * A code without an entry, such as 0, gives `undefined`, which the list takes as no filter. Filter
 * 1 finds lessons with state 2.
 */
const STATE_FILTER: Record<string, Lesson['state']> = { 1: 2, 2: 0, 3: 1 };

/**
 * Days are compared as text further down. That follows the calendar only because year, month and
 * day have fixed widths in this order.
 */
const DAY = /^\d{4}-\d{2}-\d{2}$/;

/** Lessons and courses of the course home. */
export const lessons: AreaFactory = (services: CloudServices) => {
  const { world } = services;

  // A lesson appears once here, however many roles the person has in it.
  const lessonsOf = (person: Person) =>
    Object.values(world.data.lessons).filter((lesson) => rolesOf(lesson, person.unionid).length > 0);

  /** Records of a period by day, in the order of their start. */
  function calendar(request: CloudRequest): Map<string, Lesson[]> {
    // Cuts off a time of day, so a full timestamp serves as well as a plain day.
    const from = request.text('start_time').slice(0, 10);
    const to = request.text('end_time').slice(0, 10);
    if (!DAY.test(from) || !DAY.test(to)) throw badFields('日期格式错误', 'These are no dates');
    const days = new Map<string, Lesson[]>();
    // `lessonsOf` returns a fresh array, so sorting it leaves the world's data alone. Sorting
    // before grouping puts the days and the lessons within each day in order of time.
    for (const lesson of lessonsOf(askingPerson(world, request)).sort((a, b) => a.start_at - b.start_at)) {
      const day = dayText(lesson.start_at);
      // Both ends belong to the period. A day without lessons gets no key at all.
      if (day >= from && day <= to) days.set(day, [...(days.get(day) ?? []), lesson]);
    }
    return days;
  }

  // Marks the first record of the first lesson at each start time. Lessons at 9:00 with two roles,
  // at 9:00 with one and at 10:00 with one give 1, 0, then 0, then 1. The lessons must come in
  // display order and each must have a role, since the first record is taken as present.
  function withTimeline(day: Lesson[], person: Person): LessonRecord[] {
    const starts = new Set<string>();
    return day.flatMap((lesson) => {
      const records = lessonRecords(world, lesson, person);
      const first = records[0]!;
      const isFirst = !starts.has(first.start_time);
      starts.add(first.start_time);
      return records.map((record, index) => ({ ...record, is_show_timeline: isFirst && !index ? 1 : 0 }));
    });
  }

  return {
    routes: {
      ...courseRoutes(world, lessonsOf),

      'course/qv.big_class.lesson.user.list': (request) => {
        const person = askingPerson(world, request);
        const role = ROLE_FILTER[request.text('role_state')];
        const state = STATE_FILTER[request.text('lesson_state')];
        const search = request.text('search');
        // Kept apart from the filtered lessons, because `is_only_student_role` looks at all
        // lessons of the person. Without any lesson it is 1, as `every` holds for an empty list.
        const own = lessonsOf(person);
        const wantedRoles = (lesson: Lesson) =>
          rolesOf(lesson, person.unionid).filter((own) => role === undefined || own === role);
        const found = own
          .filter((lesson) => state === undefined || lesson.state === state)
          .filter((lesson) => wantedRoles(lesson).length > 0)
          .filter(
            (lesson) =>
              contains(lesson.title, search) || contains(world.data.courses[lesson.class_id]!.title, search),
          )
          .sort(byUrgency);
        // Pages are cut before lessons turn into records, so a page of 7 lessons can hold more
        // than 7 records but never splits a lesson. `total` counts lessons, too.
        return {
          list: pageOf(found, request.number('page', 1), request.number('pagesize', 10)).flatMap((lesson) =>
            lessonRecords(world, lesson, person, wantedRoles(lesson)),
          ),
          total: found.length,
          is_only_student_role: own.every((lesson) => rolesOf(lesson, person.unionid).every(isOwnRoleStudent))
            ? 1
            : 0,
        };
      },

      'course/qv.big_class.lesson.user.list.count': (request) =>
        Object.fromEntries([...calendar(request)].map(([day, list]) => [day, { count: list.length }])),

      'course/qv.big_class.lesson.user.list.calendar': (request) => {
        const person = askingPerson(world, request);
        return Object.fromEntries(
          [...calendar(request)].map(([day, list]) => [day, withTimeline(list, person)]),
        );
      },

      'user/qv.big_class.user.get_lesson_before_time': (request) => {
        const { lesson } = ownLesson(world, request);
        return { before_time: secondsUntil(lesson.start_at, world.now()) };
      },

      'manage/qv.big_class.account.judge': () => ({}),

      'user/qv.big_class.user.has_new_lesson': (request) => ({
        has_new_lesson: world.data.unseen.lessons.includes(request.unionid()) ? 1 : 0,
      }),
    },
  };
};
