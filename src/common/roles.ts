import type { MemberRecord, RoleCode } from './records';

/** What somebody is in a lesson: the own role, of the user of a client as of a caller at the server. */
export const RoleConstants = { TEACHER: 0, STUDENT: 1, ASSISTANT: 2 } as const satisfies Record<
  string,
  RoleCode
>;

export const isOwnRoleStaff = (role: number): boolean =>
  role === RoleConstants.TEACHER || role === RoleConstants.ASSISTANT;
export const isOwnRoleTeacher = (role: number): boolean => role === RoleConstants.TEACHER;
export const isOwnRoleStudent = (role: number): boolean => role === RoleConstants.STUDENT;

/** `role` in a record of the members' list, where only `is_assistant` tells assistants from students. */
export const ListedRoles = { TEACHER: 0, STUDENT_OR_ASSISTANT: 1 } as const satisfies Record<
  string,
  RoleCode
>;

type Listed = Readonly<Pick<MemberRecord, 'role' | 'is_assistant'>>;
export const isTeacherMember = (member: Listed): boolean =>
  member.role === ListedRoles.TEACHER && !member.is_assistant;
export const isAssistantMember = (member: Listed): boolean => Boolean(member.is_assistant);
export const isStudentMember = (member: Listed): boolean =>
  member.role === ListedRoles.STUDENT_OR_ASSISTANT && !member.is_assistant;
