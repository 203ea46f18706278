/*
 * Turns stored lessons into the records that clients list, and decides whether the asker belongs
 * to a lesson. Both start from the lesson's `people` entries: they give the roles, an empty list
 * of roles means a refusal, and each role becomes one record. Courses, shops and staff are looked
 * up in the world at each call, so nothing is cached or changed here. The comparator at the end
 * works on lessons, not on the records.
 */
import type { LessonRecord, RoleCode, StaffEntry } from '@common/records';
import { RoleConstants } from '@common/roles';
import type { CloudRequest } from '../../contract';
import { secondsUntil, timeText } from '../../world/clock';
import { find } from '../../world/find';
import type { Lesson, Person } from '../../world/model';
import type { World } from '../../world/world';
import { noRight, notThere } from './refusals';

/**
 * Somebody with two entries, say teacher and assistant, gets both roles.
 */
export const rolesOf = (lesson: Lesson, unionid: string): RoleCode[] =>
  lesson.people.filter((entry) => entry.unionid === unionid).map(({ role }) => role);

/** The lesson that a request names, for those who belong to it. */
export function ownLesson(world: World, request: CloudRequest): { lesson: Lesson; roles: RoleCode[] } {
  const lesson = find(world.data.lessons, request.text('lesson_id'));
  if (!lesson) throw notThere('课节不存在', 'There is no such class');
  // `unionid()` refuses by itself when nobody is logged in, so an empty list means a known person
  // outside the lesson.
  const roles = rolesOf(lesson, request.unionid());
  if (!roles.length) throw noRight('你不在这节课中', 'You are not in this class');
  return { lesson, roles };
}

/**
 * An entry whose person is absent from `people` drops out: `flatMap` flattens the empty list to
 * nothing.
 */
function staff(world: World, lesson: Lesson, role: RoleCode): StaffEntry[] {
  return lesson.people
    .filter((entry) => entry.role === role)
    .flatMap(({ unionid }) => world.data.people[unionid] ?? [])
    .map(({ unionid, real_user_id, nickname, headimgurl }) => ({
      id: unionid,
      real_user_id,
      user_name: nickname,
      avatar: headimgurl,
    }));
}

/** One record for each role that the person has in the lesson. */
export function lessonRecords(
  world: World,
  lesson: Lesson,
  person: Person,
  roles = rolesOf(lesson, person.unionid),
): LessonRecord[] {
  // The course and its shop must exist: `!` checks nothing at run time, and a missing course
  // throws on the next line.
  const course = world.data.courses[lesson.class_id]!;
  const shop = world.data.shops[course.app_id]!;
  return roles.map((role) => ({
    id: lesson.id,
    lesson_id: lesson.id,
    class_id: lesson.class_id,
    room_id: lesson.room_id,
    app_id: course.app_id,
    real_user_id: person.real_user_id,
    title: lesson.title,
    class_title: course.title,
    class_type: course.class_type,
    img_url_compressed: lesson.cover,
    shop_logo: shop.logo,
    shop_name: shop.name,
    role,
    lesson_state: lesson.state,
    before_time: secondsUntil(lesson.start_at, world.now()),
    start_time: timeText(lesson.start_at),
    stop_time: timeText(lesson.stop_at),
    platform_user: lesson.platform_user,
    play_url: lesson.state === 2 ? lesson.play_url : '',
    is_close_loop: lesson.is_close_loop,
    teachers: staff(world, lesson, RoleConstants.TEACHER),
    assistants: staff(world, lesson, RoleConstants.ASSISTANT),
  }));
}

/** Running ones first, then what comes next, then the past, newest first. */
export function byUrgency(
  left: Pick<Lesson, 'state' | 'start_at'>,
  right: Pick<Lesson, 'state' | 'start_at'>,
): number {
  // The lower rank comes first. State 0 against state 2 gives 1 - 2 = -1, so the left one leads.
  const rank = { 1: 0, 0: 1, 2: 2 };
  if (left.state !== right.state) return rank[left.state] - rank[right.state];
  // Starts of 100 and 200 give 100 in state 2, which puts the later one first, and -100 otherwise.
  return left.state === 2 ? right.start_at - left.start_at : left.start_at - right.start_at;
}
