import type { MemberRecord } from '@common/records';
import { isAssistantMember } from '@classroom/store/members';
import type { ClassroomPage } from '../page';

export type PodiumServices = Pick<ClassroomPage['services'], 'courseManage' | 'quorvoMsg' | 'quorvoTrtc'>;

export type Member = Readonly<MemberRecord>;

/** 1 student, 2 assistant. */
export const seatRoleOf = (member: Member): 1 | 2 => (isAssistantMember(member) ? 2 : 1);

export const isMember = (member?: Partial<Member> | null): member is Member =>
  Boolean(member && Object.keys(member).length > 0);
