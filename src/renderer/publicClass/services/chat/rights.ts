import type { LiveSyncMessages, LiveSystemRecords } from '@common/live-messages';
import { ADMINISTRATOR } from '@platform/im/wire';
import { useMulTeachersModule, useRoomModule, isOwn } from '../../store';

/**
 * Who may send what: viewers share a group with the orders, and their clients can send anything. Kinds that no
 * table names are obeyed from the platform alone.
 */

type Role = 'platform' | 'host' | 'teacher' | 'viewer';
type Rule = (role: Role, sender: string, data: Record<string, unknown>) => boolean;

const fromPlatform: Rule = (role) => role === 'platform';
const fromTeachers: Rule = (role) => role !== 'viewer';
/** Where nobody is host, every teacher is. */
const fromHost: Rule = (role) =>
  role === 'platform' || role === 'host' || (role === 'teacher' && useRoomModule().noHost);
/** A viewer speaks for himself alone. */
const forOneself: Rule = (role, sender, { user_id }) => role !== 'viewer' || user_id === sender;

const SYNC_RULES: Partial<Record<keyof LiveSyncMessages, Rule>> = {
  requestJoinLive: fromTeachers,
  applyCanceled: fromTeachers,
  agreeOthersJoinLive: fromHost,
  refuseOthersJoinLive: fromHost,
  inviteJoinLive: fromHost,
  cancelInvite: fromHost,
  inviteQuitLive: fromHost,
  agreeJoinLive: fromTeachers,
  refuseJoinLive: fromTeachers,
  teacherQuitLive: fromTeachers,
  switchOthersCamera: fromHost,
  switchOthersMic: fromHost,
  switchToCamera: fromTeachers,
  switchToCourse: fromTeachers,
  switchBoardIndex: fromTeachers,
  deleteBoard: fromTeachers,
  deleteCourseware: fromTeachers,
  tipsScreenCapture: fromTeachers,
  stopScreenSharing: fromTeachers,
  kickSubStream: fromTeachers,
  kickSubStreamDone: fromTeachers,
  endLive: fromTeachers,
  pauseLive: fromTeachers,
  pauseStreaming: fromTeachers,
  updateOnlineList: fromTeachers,
};

const SYSTEM_RULES: Partial<Record<keyof LiveSystemRecords, Rule>> = {
  /** Viewers take back what they have written themselves. */
  deleteMineMsg: forOneself,
  aliveHeat: fromPlatform,
  showGiveLike: fromPlatform,
};

function roleOf(sender: string): Role {
  if (sender === ADMINISTRATOR) return 'platform';
  const { roomInfo } = useRoomModule();
  if (sender === roomInfo.round_table_main_user_id) return 'host';
  const isListed = useMulTeachersModule().getOnlineUsers.some(({ user_id }) => user_id === sender);
  return isOwn(sender) || isListed || sender === roomInfo.main_user_id ? 'teacher' : 'viewer';
}

export const isTeacher = (sender: string) => roleOf(sender) !== 'viewer';

/** Of what he has said: over a bad line it may arrive after he has left. */
export const hasTaught = (sender: string) =>
  isTeacher(sender) || useMulTeachersModule().seenTeachers.has(sender);

/** Senders choose the names: those of an object's own workings are in no table. */
const ruleFor = (rules: Readonly<Record<string, Rule>>, name: string, usual: Rule) =>
  Object.hasOwn(rules, name) ? rules[name]! : usual;

export const mayOrder = (kind: string, sender: string, data: object): boolean =>
  ruleFor(SYNC_RULES, kind, fromPlatform)(roleOf(sender), sender, data as Record<string, unknown>);

export const mayTell = (action: string, sender: string, data: object): boolean =>
  ruleFor(SYSTEM_RULES, action, fromTeachers)(roleOf(sender), sender, data as Record<string, unknown>);
