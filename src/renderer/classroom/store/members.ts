import type { Flag, MemberRecord } from '@common/records';

export { isAssistantMember, isStudentMember, isTeacherMember } from '@common/roles';

export type Members = Record<string, MemberRecord>;

/** The own record carries more than those of the others. */
export interface OwnRecord extends MemberRecord {
  stop_time: string;
  global_update_nickname: Flag;
  is_open_assistant_start: Flag;
  lesson_state: 0 | 1 | 2;
  /** Where a lesson is held again and again: which of its classes this is. */
  class_no?: number;
  is_hidden_video: Flag;
  global_forbid_words: Flag;
  global_forbid_microphone: Flag;
  global_forbid_board: Flag;
  /* Two readings of the server's clock. */
  current_time: string;
  actual_start_time: string;
}

/** One field of a member's record and its new value. */
export type MemberChange = {
  [Field in keyof MemberRecord]: { stateType: Field; flag: MemberRecord[Field] };
}[keyof MemberRecord];

/** Ids come from other people's clients, so only real entries count. */
export function findMember(members: Members, userId: string): MemberRecord | undefined {
  return Object.hasOwn(members, userId) ? members[userId] : undefined;
}

export function applyChanges(member: Partial<MemberRecord>, changes: readonly MemberChange[] = []): void {
  for (const { stateType, flag } of changes) {
    if (stateType) Object.assign(member, { [stateType]: flag });
  }
}

const TEACHER_MARK = 'lt_';

/**
 * Decides between two members who begin the same thing before they hear of each other: a teacher's before an
 * assistant's, else the lower id's. It needs nothing but the ids, so all clients agree, in whatever order the
 * messages reach them.
 */
export function goesFirst(userId: string, otherId: string): boolean {
  const isTeacher = userId.startsWith(TEACHER_MARK);
  if (isTeacher !== otherId.startsWith(TEACHER_MARK)) return isTeacher;
  return userId < otherId;
}
