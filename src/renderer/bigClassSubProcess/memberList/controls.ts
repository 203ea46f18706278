/*
 * Decides which rights a row of the member list offers and how they stand. `CONTROLS` is the one
 * source of the columns, and the types of controls and their names are derived from it, so a new
 * entry must get a rule under every role. `mayChange` goes by the user's role, then by the
 * control, and asks the rule found there about the member in the row.
 */
import type { OrderedField } from '@classroom/constants';
import { isAssistantMember, isStudentMember } from '@classroom/store';
import type { MemberRecord, RoleCode } from '@common/records';
import { RoleConstants } from '@foundation/constants';
import type { TextKey } from '@foundation/language';

export type Member = Readonly<MemberRecord>;

/** The columns, and the field of the record that each control changes. */
export const CONTROLS = [
  { name: 'podium', title: 'c_stage', field: 'on_platform' },
  { name: 'board', title: 'c_auth', field: 'is_forbid_board' },
  { name: 'microphone', title: 'c_microphone2', field: 'is_forbid_microphone' },
  { name: 'camera', title: 'c_camera', field: 'is_forbid_camera' },
  { name: 'chat', title: 'c_studentChat', field: 'is_forbid_words' },
] as const satisfies { name: string; title: TextKey; field: OrderedField }[];
export type Control = (typeof CONTROLS)[number];
export type ControlName = Control['name'];

type Rule = (member: Member, isOwn: boolean) => boolean;
const nobody: Rule = () => false;
const own: Rule = (_member, isOwn) => isOwn;
/**
 * Unlike `others`, this one includes the own row: a teacher may change his own microphone but not
 * his own podium.
 */
const notAssistants: Rule = (member) => !isAssistantMember(member);
const others: Rule = (member, isOwn) => !isOwn && !isAssistantMember(member);
const students: Rule = (member) => isStudentMember(member);
const studentsAndOwn: Rule = (member, isOwn) => isOwn || isStudentMember(member);

/** Whom each role may change. */
const RULES: Record<RoleCode, Record<ControlName, Rule>> = {
  [RoleConstants.TEACHER]: {
    podium: others,
    board: others,
    microphone: notAssistants,
    camera: own,
    chat: others,
  },
  [RoleConstants.ASSISTANT]: {
    podium: studentsAndOwn,
    board: students,
    microphone: studentsAndOwn,
    camera: own,
    chat: students,
  },
  [RoleConstants.STUDENT]: {
    podium: nobody,
    board: nobody,
    microphone: own,
    camera: own,
    chat: nobody,
  },
};

export const mayChange = (role: RoleCode, name: ControlName, member: Member, isOwn: boolean): boolean =>
  RULES[role][name](member, isOwn);

/** These rights have no effect while the member is off the podium. */
export const rests = (name: ControlName, member: Member): boolean =>
  name !== 'podium' && name !== 'chat' && !member.on_platform;

/**
 * `on_platform` says what is on, the other fields what is forbidden. So `on_platform: 0` means
 * off, while `is_forbid_words: 0`, or no such field, means that the chat is on.
 */
export const isOn = ({ name, field }: Control, member: Member): boolean =>
  name === 'podium' ? Boolean(member[field]) : !member[field];
