/*
 * Checks how records of one lesson are merged into one entry with several roles, and which kind of
 * entry button follows from the merged lesson's state, roles and time left.
 */
import { expect, test } from 'vitest';
import type { LessonRecord, RoleCode } from '@common/records';
import { lessonRecord } from '../../testing/records';
import { enterButtonType, EnterTypes, mergeLessonRoles } from './lesson-records';

test('pages merged one by one give the same as all at once', () => {
  const rows: [id: string, role: RoleCode][] = [
    ['a', 0],
    ['b', 1],
    ['a', 1],
    ['b', 1],
  ];
  // Only the third record, lesson a as student, has the timeline flag. It must reach the merged
  // entry although that keeps role 0.
  const records = rows.map(([id, role], index) =>
    lessonRecord({ id, role, is_show_timeline: index === 2 ? 1 : 0 }),
  );
  const atOnce = mergeLessonRoles(records);
  expect(atOnce).toMatchObject([
    { id: 'a', role: 0, roles: [0, 1], hasMultiId: true, is_show_timeline: 1 },
    { id: 'b', role: 1, roles: [1], hasMultiId: true },
  ]);
  // Here entries that are already merged go in again beside raw records, as when a list grows, and
  // must keep the roles collected so far.
  const byPage = mergeLessonRoles([...mergeLessonRoles(records.slice(0, 2)), ...records.slice(2)]);
  expect(byPage).toEqual(atOnce);
});

/**
 * 1860 seconds are 31 minutes, just outside the half hour; exactly 1800 is already allowed.
 */
const early = { lesson_state: 0, before_time: 1860 } as const;

test.each<[string, Partial<LessonRecord>[], number]>([
  ['a student far ahead', [{ ...early, role: 1 }], EnterTypes.TOO_EARLY],
  ['a student half an hour ahead', [{ ...early, role: 1, before_time: 1800 }], EnterTypes.OPEN],
  [
    'student and teacher in one',
    [
      { ...early, role: 1 },
      { ...early, role: 0 },
    ],
    EnterTypes.OPEN,
  ],
  ['a class that runs', [{ role: 1 }], EnterTypes.OPEN],
  ['a finished class', [{ lesson_state: 2 }], EnterTypes.REPLAY],
  ['a finished class without replay', [{ lesson_state: 2, is_close_loop: 1 }], EnterTypes.NO_REPLAY],
])('the way in for %s', (_name, records, type) => {
  expect(enterButtonType(mergeLessonRoles(records.map(lessonRecord))[0]!)).toBe(type);
});
