import type { MemberRecord } from '@common/records';
import { isAssistantMember } from '@classroom/store/members';
import { Turns } from '@foundation/utilities/turns';
import { onePerClass } from '../one-per-class';
import type { ClassroomPage } from '../page';

export type PodiumServices = Pick<
  ClassroomPage['services'],
  'courseManage' | 'quorvoMsg' | 'quorvoTrtc' | 'user'
>;

export type Member = Readonly<MemberRecord>;

/** 1 student, 2 assistant. */
export const podiumRoleOf = (member: Member): 1 | 2 => (isAssistantMember(member) ? 2 : 1);

export const isMember = (member?: Partial<Member> | null): member is Member =>
  Boolean(member && Object.keys(member).length > 0);

/** Orders about a member run one after another, whatever part of the page gives them. */
export const turnsOf = onePerClass(() => new Turns());
