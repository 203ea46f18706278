import type { MemberRecord } from '@common/records';
import { isAssistantMember } from '@classroom/store/members';
import { failureText } from '@foundation/http';
import { toast } from '@foundation/ui/toast/toast';
import { Turns } from '@foundation/utilities/turns';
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

/** One for each class: orders about a member run one after another, whatever part of the page gives them. */
const turns = new WeakMap<object, Turns>();
export function turnsOf({ courseManage }: Pick<PodiumServices, 'courseManage'>): Turns {
  const own = turns.get(courseManage) ?? new Turns();
  turns.set(courseManage, own);
  return own;
}

/** An order whose answer was lost goes on by itself; until then the user knows why nothing is seen. */
export const tellSilence = (failure: unknown): void => void toast.warning(failureText(failure));
