import type { RoleCode } from '@common/records';
import { isOwnRoleStaff, isOwnRoleTeacher, ListedRoles, RoleConstants } from '@common/roles';
import type { Lesson, Person } from './model';
import type { Member, Room } from './room-model';

/** Prefixes of member ids; clients read the role from them. */
const MARKS: Record<RoleCode, string> = {
  [RoleConstants.TEACHER]: 'lt',
  [RoleConstants.STUDENT]: 'lu',
  [RoleConstants.ASSISTANT]: 'la',
};

/** How often a class can be prolonged. */
export const MOST_DELAYS = 2;

export const memberId = (lesson: Lesson, unionid: string, role: RoleCode) =>
  `${MARKS[role]}_${lesson.id}_${unionid.replace(/^un_/, '')}`;

/** User id of the recorder, which enters the audio/video room as a member of its own. */
export const recorderId = (lesson: Lesson) => `7${lesson.room_id}`;

function newMember(lesson: Lesson, person: Person, role: RoleCode): Member {
  const isStaff = isOwnRoleStaff(role);
  const forbidden = isStaff ? 0 : 1;
  return {
    user_id: memberId(lesson, person.unionid, role),
    unionid: person.unionid,
    user_name: person.nickname,
    avatar: person.headimgurl,
    real_user_id: person.real_user_id,
    role: isOwnRoleTeacher(role) ? ListedRoles.TEACHER : ListedRoles.STUDENT_OR_ASSISTANT,
    is_assistant: role === RoleConstants.ASSISTANT ? 1 : 0,
    is_online: 0,
    enter_state: 0,
    terminal_type: 1,
    on_platform: isOwnRoleTeacher(role) ? 1 : 0,
    platform_order: 0,
    is_forbid_words: isStaff ? 0 : (lesson.room?.global_forbid_words ?? 0),
    is_forbid_camera: forbidden,
    is_forbid_microphone: forbidden,
    is_forbid_board: isStaff ? 0 : (lesson.room?.global_forbid_board ?? 1),
    on_board: 0,
    on_board_mode: 0,
    reward: 0,
    drag_data: '',
  };
}

export const emptyRoom = (): Room => ({
  members: {},
  global_forbid_words: 0,
  global_forbid_microphone: 0,
  // As the members begin: the teacher's first press gives all of them the brush.
  global_forbid_board: 1,
  global_update_nickname: 0,
  is_hidden_video: 0,
  delays_left: MOST_DELAYS,
  ends_on_time: false,
  recording: 'none',
  board: {},
  tools: [],
  toolCache: {},
  signIns: [],
  sharer: '',
  multiShare: {},
  chat: [],
});

/** The room of a lesson with everybody who belongs to it. */
export function roomOf(lesson: Lesson, people: Record<string, Person>): Room {
  const room = (lesson.room ??= emptyRoom());
  for (const { unionid, role } of lesson.people) {
    const person = people[unionid];
    if (person) room.members[memberId(lesson, unionid, role)] ??= newMember(lesson, person, role);
  }
  return room;
}
