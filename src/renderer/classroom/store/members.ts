import type { Flag, MemberRecord } from '@common/records';

export type Members = Record<string, MemberRecord>;

/** The own record carries a few fields more than those of the others. */
export interface OwnRecord extends MemberRecord {
  stop_time: string;
  global_update_nickname: Flag;
  is_open_assistant_start: Flag;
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

/** Everybody in the members' list who is neither teacher nor assistant. */
export const isStudentRecord = (member: Readonly<MemberRecord>): boolean =>
  member.role === 1 && !member.is_assistant;
