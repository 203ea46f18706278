import type { LessonRecord, RoleCode } from '@common/records';
import { LessonStates, PODIUM_PLACES, RoleConstants } from '@foundation/constants';
import { isWithinHalfHour } from '@foundation/utilities';

/** A lesson as lists show it: one record for all roles that the user has in it. */
export interface ListedLesson extends LessonRecord {
  /** In the order in which the server named them. */
  roles: RoleCode[];
  /** The server sent more than one record of this lesson. */
  hasMultiId: boolean;
}

/** The server sends a record for each role. Merged lists can be merged again with the next page. */
export function mergeLessonRoles(records: readonly (LessonRecord | ListedLesson)[]): ListedLesson[] {
  const lessons = new Map<string, ListedLesson>();
  for (const record of records) {
    const roles = 'roles' in record ? record.roles : [record.role];
    const known = lessons.get(record.id);
    if (!known) {
      const hasMultiId = 'hasMultiId' in record && record.hasMultiId;
      lessons.set(record.id, { ...record, roles: [...roles], hasMultiId });
      continue;
    }
    // A lesson that moved to the next page between two requests comes twice in the same role.
    known.roles.push(...roles.filter((role) => !known.roles.includes(role)));
    known.hasMultiId = true;
    known.is_show_timeline ||= record.is_show_timeline;
  }
  return [...lessons.values()];
}

/** Students may enter from half an hour before the class on. */
export function isTooEarly({ lesson_state, before_time }: LessonRecord): boolean {
  return lesson_state === LessonStates.BEFORE_CLASS && !isWithinHalfHour(before_time);
}

/** Looks of the enter button. They are hints only: a press always asks the server. */
export const EnterTypes = { TOO_EARLY: 0, OPEN: 1, REPLAY: 2, NO_REPLAY: 3 } as const;
export type EnterType = (typeof EnterTypes)[keyof typeof EnterTypes];

export function enterButtonType(lesson: ListedLesson, mayStudentsEnter = !isTooEarly(lesson)): EnterType {
  if (lesson.lesson_state === LessonStates.AFTER_CLASS)
    return lesson.is_close_loop ? EnterTypes.NO_REPLAY : EnterTypes.REPLAY;
  const isStudentOnly = lesson.roles.every((role) => role === RoleConstants.STUDENT);
  return isStudentOnly && !mayStudentsEnter ? EnterTypes.TOO_EARLY : EnterTypes.OPEN;
}

/** "1v6": one teacher and the places on the podium. */
export const classSize = ({ platform_user }: LessonRecord): string =>
  `1v${PODIUM_PLACES[platform_user] ?? ''}`;
