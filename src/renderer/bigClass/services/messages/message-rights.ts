import type { MemberRecord } from '@common/records';
import { ImCustomMsgKinds as Kinds, type ImCustomMsgKind } from '@common/class-message-kinds';
import { ORDERED_FIELDS } from '@classroom/constants/member-orders';
import { isStudentMember } from '@classroom/store/members';
import { isOwnAddress } from '@foundation/bridge/own-address';
import { isOwnDrawing, isSyncRecord, pictureIn } from '@platform/whiteboard/wire';

type Sender = Readonly<MemberRecord>;
interface Data {
  userInfo?: { user_id?: string };
  content?: { puppetId?: string };
  answerInfo?: { userId?: string };
  [field: string]: unknown;
}

/**
 * Whether a member may send what arrived. Kinds without a row are orders: teachers and assistants give
 * them, from everybody else they change nothing. `isMuted`: no student may open his own microphone.
 */
type Rule = (data: Data, sender: Sender, isMuted: () => boolean) => boolean;

const everybody: Rule = () => true;
const speaker: Rule = (_data, sender) => !sender.is_forbid_words;
/** The member speaks for himself, whatever the message says. */
const forOneself: Rule = (data, sender) => {
  data.userId = sender.user_id;
  data.userName = sender.user_name;
  return true;
};
const ofOneself = (data: Data, sender: Sender): boolean =>
  data.userInfo?.user_id === sender.user_id && !('all' in data);

const RULES: Partial<Record<ImCustomMsgKind, Rule>> = {
  [Kinds.TEXT_MSG]: speaker,
  [Kinds.AT_REPLY_MSG]: speaker,
  /** The discussion looks whose message it is. */
  [Kinds.CANCEL_TEXT_MSG]: everybody,
  [Kinds.STUDENT_INFO]: ofOneself,
  [Kinds.AUTH_CAMERA_MSG]: ofOneself,
  // A student may switch his microphone on only where the server allows it, whatever his client sends.
  [Kinds.AUTH_MIC_MSG]: (data, sender, isMuted) =>
    ofOneself(data, sender) && (Boolean(data.flag) || Boolean(sender.on_platform && !isMuted())),
  [Kinds.RAISE_HAND_MSG]: forOneself,
  [Kinds.PUT_ANSWER_MSG]: ({ answerInfo }, sender) => answerInfo?.userId === sender.user_id,
  [Kinds.STUDENT_RESPONDER_MSG]: forOneself,
  [Kinds.STUDENT_SIGN_IN_MSG]: forOneself,
  [Kinds.RANDOM_SELECT_MSG]: ({ action }, sender) =>
    action === 'start' && Boolean(sender.on_platform) && !sender.is_forbid_board,
  [Kinds.SCREEN_SHARE_MSG]: ({ action, content }, sender) =>
    (action === 'response' || action === 'paused') && content?.puppetId === sender.user_id,
};

export function maySend(kind: number, given: object, sender: Sender, isMuted = () => false): boolean {
  const data = given as Data;
  const isStaff = !isStudentMember(sender);
  const rule = RULES[kind as ImCustomMsgKind];
  if (isStaff) {
    // Members who speak for themselves do so on either side.
    if (rule === forOneself) forOneself(data, sender, isMuted);
    return kind === Kinds.STUDENT_INFO ? ofOneself(data, sender) : true;
  }
  return rule?.(data, sender, isMuted) ?? false;
}

/** Whether a student's whiteboard record draws, with the right to it, and changes nothing of the others'. */
export function mayDraw(record: { value?: object }, student: Sender | undefined): boolean {
  const drawn = { ...record, value: { clock: 0, ...record.value } };
  if (!student || student.is_forbid_board || !isSyncRecord(drawn)) return false;
  const picture = pictureIn(drawn);
  return isOwnDrawing(drawn, student.user_id) && (picture === undefined || isOwnAddress(picture));
}

const CLAIMS = [
  ...ORDERED_FIELDS,
  'user_name',
  'avatar',
  'role',
  'is_assistant',
  'reward',
] as const satisfies (keyof MemberRecord)[];

/** Whether a newcomer's account of himself differs from what the list says. */
export const tellsNews = (claimed: Partial<MemberRecord>, listed: Sender): boolean =>
  CLAIMS.some((field) => String(claimed[field] || 0) !== String(listed[field] || 0));

/** The record that counts: the list's, and what only the newcomer can know. */
export function checkedArrival(claimed: Partial<MemberRecord>, listed: Sender): MemberRecord {
  return { ...listed, terminal_type: claimed.terminal_type ?? listed.terminal_type, is_online: 1 };
}
