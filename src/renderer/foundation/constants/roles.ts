import type { RoleCode } from '@common/records';

/**
 * An assistant's own client runs with role 2; in member lists the same person has role 1 and
 * `is_assistant` 1.
 */
export const RoleConstants = { TEACHER: 0, STUDENT: 1, ASSISTANT: 2 } as const satisfies Record<
  string,
  RoleCode
>;

/* These ask about the own role only: a member of the list is judged by its whole record. */
export const isOwnRoleStaff = (role: number): boolean =>
  role === RoleConstants.TEACHER || role === RoleConstants.ASSISTANT;
export const isOwnRoleTeacher = (role: number): boolean => role === RoleConstants.TEACHER;
export const isOwnRoleStudent = (role: number): boolean => role === RoleConstants.STUDENT;

/** Answers both ways: `TerminalNames.mac` is 2, `TerminalNames[2]` is "mac". */
export enum TerminalNames {
  windows = 1,
  mac,
  android,
  iphone,
}
