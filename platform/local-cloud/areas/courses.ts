/*
 * Answers the three course requests of the local cloud: the list of courses, one course in detail,
 * and the lessons of a course. Each begins with the asking person, whose lessons `coursesOf` sorts
 * by urgency and groups by course; `courseRecord` then turns a course with its lessons into the
 * answer. That order matters further on, as the first lesson stands for the state and times of the
 * whole course.
 */
import type { CloudRequest, Routes } from '../contract';
import { MINUTE, timeText } from '../world/clock';
import type { Course, Lesson, Person } from '../world/model';
import type { World } from '../world/world';
import { byUrgency, lessonRecords } from './support/lesson-records';
import { contains, pageOf } from './support/paging';
import { askingPerson } from './support/people';
import { notThere } from './support/refusals';

const ABOUT_TO_START = 30 * MINUTE;

/** Courses of the course home; each shows the lessons of the asking person only. */
export function courseRoutes(world: World, lessonsOf: (person: Person) => Lesson[]): Routes {
  // A running lesson is near, and so is a waiting one that starts within 30 minutes: in 20 minutes
  // yes, in 45 no. A waiting lesson whose start has passed gives a negative difference and counts
  // too.
  const isNear = (lesson: Lesson) =>
    lesson.state === 1 || (lesson.state === 0 && lesson.start_at - world.now() <= ABOUT_TO_START);

  function coursesOf(person: Person): { course: Course; lessons: Lesson[] }[] {
    // Sorted once for all courses; filtering keeps the order, so `lessons[0]` is the most urgent
    // one in each course.
    const lessons = lessonsOf(person).sort(byUrgency);
    // A course without lessons for this person stays in the list when the person owns it.
    return Object.values(world.data.courses)
      .map((course) => ({ course, lessons: lessons.filter((lesson) => lesson.class_id === course.id) }))
      .filter(({ course, lessons }) => lessons.length > 0 || course.owner === person.unionid)
      .sort((left, right) => {
        const [one, other] = [left.lessons[0], right.lessons[0]];
        // With a lesson on one side only, that course comes first: 0 - 1 is negative. Two courses
        // without lessons give 0 and keep their order.
        return one && other ? byUrgency(one, other) : (one ? 0 : 1) - (other ? 0 : 1);
      });
  }

  function courseRecord(course: Course, lessons: Lesson[], person: Person) {
    const shop = world.data.shops[course.app_id]!;
    // `lessonRecords` gives a list for each lesson, which is flattened here.
    const records = (list: Lesson[]) => list.flatMap((lesson) => lessonRecords(world, lesson, person));
    // Undefined for a course without lessons, which then gets state 0 and empty times.
    const next = lessons[0];
    return {
      id: course.id,
      app_id: course.app_id,
      class_type: course.class_type,
      title: course.title,
      summary: course.summary,
      org_content: course.details,
      img_url_compressed: course.cover,
      shop_logo: shop.logo,
      shop_name: shop.name,
      class_state: next?.state ?? 0,
      lesson_count: lessons.length,
      is_exist_lesson: next ? 1 : 0,
      start_time: next ? timeText(next.start_at) : '',
      stop_time: next ? timeText(next.stop_at) : '',
      proceed_lesson: records(course.class_type === 1 ? lessons.filter((lesson) => lesson.state === 1) : []),
      wait_lesson: records(
        course.class_type === 1 ? lessons.filter((lesson) => lesson.state === 0 && isNear(lesson)) : [],
      ),
    };
  }

  function findCourse(request: CloudRequest) {
    const person = askingPerson(world, request);
    // Searches the person's own courses, so a course of others is answered like one that doesn't
    // exist.
    const found = coursesOf(person).find(({ course }) => course.id === request.text('class_id'));
    if (!found) throw notThere('课程不存在', 'There is no such course');
    return { person, ...found };
  }

  return {
    'class_manage/qv.big_class.class.list': (request) => {
      const person = askingPerson(world, request);
      const found = coursesOf(person).filter(({ course }) => contains(course.title, request.text('search')));
      // Cut after the search, while `total` below counts all matches, not just this page.
      const page = pageOf(found, request.number('page', 1), request.number('pagesize', 10));
      return {
        class_list: page.map(({ course, lessons }) => {
          // A course of type 2 shows its first lesson in `lesson`; type 1 uses the lists in
          // `courseRecord` instead.
          const only = course.class_type === 2 ? lessons[0] : undefined;
          // The list offers this lesson as a way in, so it stands here only while that makes sense.
          const lesson = only && isNear(only) ? lessonRecords(world, only, person)[0] : {};
          return { ...courseRecord(course, lessons, person), lesson };
        }),
        total: found.length,
      };
    },

    'class_manage/qv.big_class.client.class.detail': (request) => {
      const { person, course, lessons } = findCourse(request);
      // Unlike in the list, the lesson is given here however far away it is.
      const only = course.class_type === 2 ? lessons[0] : undefined;
      return {
        ...courseRecord(course, lessons, person),
        lesson: only ? lessonRecords(world, only, person)[0] : {},
      };
    },

    'course/qv.big_class.lesson.user.class.lesson_list': (request) => {
      const { person, lessons } = findCourse(request);
      // Without the field the state is -1, and a negative state lets every lesson through; 0 is a
      // real state and filters.
      const state = request.number('lesson_state', -1);
      const found = lessons
        .filter((lesson) => state < 0 || lesson.state === state)
        .filter((lesson) => contains(lesson.title, request.text('search_content')));
      const page = pageOf(found, request.number('page_index', 1), request.number('page_size', 10));
      // `total` counts the lessons that were found, before paging.
      return { lesson: page.flatMap((lesson) => lessonRecords(world, lesson, person)), total: found.length };
    },
  };
}
