/*
 * Creates the demo lessons around the current time, so that some are over, some are running and
 * some are about to begin. Each is put together from `base` for the constant fields, `schedule`
 * for what depends on the clock, and a list of people with their roles. Later spreads replace
 * earlier ones, which is how a lesson departs from the defaults. The timetables of `DEMO_COURSES`
 * supply most of the demo lessons; the rooms for practice and the running class are added by hand.
 */
import type { RoleCode } from '@common/records';
import { atClock, MINUTE } from '../clock';
import type { Lesson } from '../model';
import { DEMO_COURSES } from './courses';
import { LAST_STUDENT } from './people';

/** Fields of a lesson that move with the clock each time the server starts; all others stay. */
type Schedule = Pick<
  Lesson,
  'start_at' | 'stop_at' | 'state' | 'actual_start_at' | 'play_url' | 'is_close_loop'
>;

/** Runs whenever the server starts, with students who are there. */
export const FULL_CLASS = '50399';

/** Rooms for trying things out: they begin soon, and teacher, assistant and students may enter now. */
export const LARGE_CLASS = '51501';
const LIVE_CLASS = '51502';
const ONE_PLACE_CLASS = '51503';
/** Lessons with courseware of every kind. */
export const EQUIPPED_LESSONS = ['1001', '1002', FULL_CLASS, LARGE_CLASS, LIVE_CLASS, ONE_PLACE_CLASS];

const CLASS_MATES = ['s1', 's2', 's3', 's4', 's5', 's6', 's7', 's8'];

/**
 * Each row is a role followed by short keys: `[1, 's1', 's2']` gives `un_s1` and `un_s2`, both
 * with role 1. A person may stand in two rows, as `t1` does in lesson 1003, because member ids
 * contain the role.
 */
const people = (...rows: [role: RoleCode, ...keys: string[]][]): Lesson['people'] =>
  rows.flatMap(([role, ...keys]) => keys.map((key) => ({ unionid: `un_${key}`, role })));

/**
 * Several lessons hold this same array, so changing it in place through one of them would change
 * the others too.
 */
const WHOLE_CLASS = people([0, 't1'], [2, 'a1'], [1, ...CLASS_MATES, 't2']);

interface SeedContext {
  now: number;
  replay: string;
  cover(subject: string, variant?: string): string;
}

/**
 * The start belongs to the lesson, the stop no longer does: with 60 minutes, a start 5 minutes ago
 * gives state 1, and one exactly 60 minutes ago gives 2. `after` counts for finished lessons only,
 * so callers may pass a replay without checking the time.
 */
function schedule(start: number, minutes: number, now: number, after: Partial<Schedule> = {}): Schedule {
  const stop = start + minutes * MINUTE;
  const state = now < start ? 0 : now < stop ? 1 : 2;
  return {
    start_at: start,
    stop_at: stop,
    state,
    actual_start_at: state ? start : 0,
    play_url: '',
    is_close_loop: 0,
    ...(state === 2 ? after : {}),
  };
}

/**
 * Must be spread before the fields of the single lesson, which replace defaults such as
 * `platform_user`.
 */
const base = (id: string, room_id: string, class_id: string, title: string, cover: string) => ({
  id,
  room_id,
  class_id,
  title,
  cover,
  platform_user: 1 as Lesson['platform_user'],
  is_open_assistant_start: 0 as const,
  begun_by: '',
});

/** The lessons that everybody can rely on. */
export function fixedLessons({ now, replay, cover }: SeedContext): Lesson[] {
  const minutes = (count: number) => now + count * MINUTE;
  const math = (id: string, room: string, title: string) => base(id, room, '501', title, cover('math', id));
  return [
    {
      ...math('1001', '901001', '第 5 讲：一元一次方程的应用'),
      ...schedule(minutes(10), 60, now),
      is_open_assistant_start: 1,
      people: WHOLE_CLASS,
    },
    {
      ...base('1002', '902001', '502', '英语口语一对一：旅行中的对话', cover('english', '1002')),
      ...schedule(minutes(-5), 60, now),
      platform_user: 0,
      people: people([0, 't1'], [1, 's1']),
    },
    {
      ...math('1003', '903001', '第 6 讲：行程问题专题'),
      ...schedule(atClock(now, 1, '19:00'), 60, now),
      people: people([0, 't1'], [1, 't1', 's1']),
    },
    {
      ...math('1004', '904001', '第 3 讲：整式的加减'),
      ...schedule(atClock(now, -2, '19:00'), 60, now, { play_url: replay }),
      people: WHOLE_CLASS,
    },
    {
      ...math('1005', '905001', '第 4 讲：解方程的四个步骤'),
      ...schedule(atClock(now, -1, '19:00'), 60, now, { is_close_loop: 1 }),
      people: WHOLE_CLASS,
    },
  ];
}

function practiceLessons({ now, cover }: SeedContext): Lesson[] {
  // The room id wraps the lesson id, 51501 becoming 9515011. With seven digits it can't meet the
  // six-digit rooms of the fixed lessons.
  const lesson = (id: string, title: string, startsIn: number) => ({
    ...base(id, `9${id}1`, '515', title, cover('training', id)),
    ...schedule(now + startsIn * MINUTE, 60, now),
    is_open_assistant_start: 1 as const,
  });
  const everybody = Array.from({ length: LAST_STUDENT }, (_, index) => `s${index + 1}`);
  return [
    {
      ...lesson(LARGE_CLASS, '年级大课：月考试卷讲评', 12),
      platform_user: 4,
      people: people([0, 't1'], [2, 'a1'], [1, ...everybody]),
    },
    {
      ...lesson(LIVE_CLASS, '公开示范课：光为什么会拐弯', 14),
      live_type: 1,
      people: WHOLE_CLASS,
    },
    {
      ...lesson(ONE_PLACE_CLASS, '一对二辅导：轮流上台', 16),
      platform_user: 0,
      people: people([0, 't1'], [2, 'a1'], [1, 's1', 's2']),
    },
  ];
}

/** Members of a lesson in which the first teacher has these roles. */
function cast(roles: RoleCode[]): Lesson['people'] {
  // Without role 0 the second teacher takes the class, so there is exactly one. `[0, 1]` makes
  // `t1` both teacher and student, and `[2]` puts `t1` beside `a1` as an assistant.
  const teacher = roles.includes(0) ? 't1' : 't2';
  const students = roles.includes(1) ? ['t1', 's1', 's2'] : CLASS_MATES.slice(0, 5);
  return people([0, teacher], [2, ...(roles.includes(2) ? ['t1'] : []), 'a1'], [1, ...students]);
}

/** Replays of finished lessons: mostly there, the newest still being made, now and then none. */
function afterwards(start: number, index: number, { now, replay }: SeedContext): Partial<Schedule> {
  // Measured from the start, not the end. Lessons still to come give a negative difference and
  // leave here as well.
  if (now - start < 24 * 60 * MINUTE) return {};
  // Indexes 3, 8 and 13 get no replay, which are the fourth, ninth and fourteenth lesson of a
  // course.
  return index % 5 === 3 ? { is_close_loop: 1 } : { play_url: replay };
}

export function demoLessons(context: SeedContext): Lesson[] {
  const { now, cover } = context;
  const lessons = DEMO_COURSES.flatMap(({ id: courseId, subject, timetable }) =>
    (timetable?.titles ?? []).map((title, index): Lesson => {
      // The assertion holds because without a timetable the list of titles is empty and this
      // callback doesn't run.
      const { first, every, clock, minutes, places, roles } = timetable!;
      // Two digits keep the ids of a course equally long: the first lesson of 504 is 50401.
      const id = `${courseId}${String(index + 1).padStart(2, '0')}`;
      const start = atClock(now, first + every * index, clock);
      return {
        ...base(id, `9${id}1`, courseId, title, cover(subject, id)),
        ...schedule(start, minutes, now, afterwards(start, index, context)),
        platform_user: places,
        people: cast(roles),
      };
    }),
  );
  // Starts so soon that its card changes while somebody looks: students may enter half an hour before.
  lessons.push({
    ...base('50699', '9506991', '506', '研修答疑：线上课堂的第一分钟', cover('training', 'soon')),
    ...schedule(now + 35 * MINUTE, 45, now),
    platform_user: 4,
    people: cast([1]),
  });
  // Began 18 minutes ago and lasts 90, so it has 72 minutes left whenever the lessons are seeded.
  lessons.push({
    ...base(FULL_CLASS, '9503991', '503', '随堂答疑：受力分析图怎么画', cover('physics', 'running')),
    ...schedule(now - 18 * MINUTE, 90, now),
    platform_user: 2,
    people: cast([0]),
  });
  lessons.push(...practiceLessons(context));
  return lessons;
}
