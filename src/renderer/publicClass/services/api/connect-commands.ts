/*
 * Sends the commands that connect students to the stage and reads their answers. Commands under
 * `connect/` go to the live, while a student's status, his presence and the list of watchers are
 * asked of the shop. States and modes pass through number readers before callers compare them.
 * Inviting a student and accepting an application are also reported, once the server has answered.
 */
import { eachOf, numbersOf } from '@common/wire-numbers';
import { readApplicant, readCoHost, type Applicant, type CoHost } from '../../records';
import { useRoomModule } from '../../store';
import { me, ownFace, ownLive, postToLive, postToShop } from './posts';
import { report } from './video-call-reports';

/** A person as invitations name them. */
export interface Face {
  id: string;
  name: string;
  avatar: string;
}

interface StudentStatus {
  connect_state: number;
  connect_type: number;
}

interface People<Entry> {
  list: Entry[];
  total: number;
}

const readState = numbersOf<{ state: number }>('state');
const APPLICANTS_A_PAGE = 200;
const connect = <Answer = unknown>(command: string, fields: Record<string, unknown> = {}) =>
  postToLive<Answer>(`connect/${command}`, fields);

/**
 * Only the entries go through `read`; the total stays as the server sent it. `answer?.list` also
 * copes with an answer of null.
 */
const readPeople =
  <Entry>(read: (entry: Entry) => Entry) =>
  (answer: People<Entry>): People<Entry> => ({ ...answer, list: eachOf(read)(answer?.list) });

/** Students on the way to the stage. */
export const connectCommands = {
  /** Students may apply while `state` is not 0. */
  getConnectSwitch: () => connect<{ state: number }>('get_connect_switch').then(readState),
  // Answers with the state that the server returns, not with the one that was asked for.
  setConnectSwitch: (state: 0 | 1) =>
    connect<{ state: number }>('set_connect_switch', { ...me(), state }).then(readState),
  /** `source`: 1 from the list of students, "2" from the chat; `mode`: 1 video, 2 voice. */
  async inviteConnect(source: 1 | '2', from: Face, invited: Face, mode: 1 | 2): Promise<void> {
    await connect('invite_connect', {
      from_user_id: from.id,
      from_user_name: from.name,
      from_user_avatar: from.avatar,
      source,
      invite_user_id: invited.id,
      invite_user_name: invited.name,
      invite_user_avatar: invited.avatar,
      connect_mode: mode,
    });
    // Reached only when the post succeeds; a failed one rejects the promise first and leaves no
    // report.
    report('invite_connect', from.id, invited.id, '讲师邀请学员连麦');
  },
  // Each command names the student by a field of its own: `cancel_invite_user_id` here,
  // `refuse_userid` and `interrupt_userid` below. They can't be exchanged.
  cancelInviteConnect: (userId: string) =>
    connect('cancel_invite_connect', { ...me(), cancel_invite_user_id: userId }),
  // The teacher who agrees is the sender and the applicant the receiver, in the request as in the
  // report.
  async agreeApplyConnect(applicantId: string): Promise<void> {
    const { user_id: from_user_id } = me();
    await connect('agree-applied', { from_user_id, ...ownFace(), to_user_id: applicantId });
    report('agree_applied', from_user_id, applicantId, '讲师接受学员申请');
  },
  refuseApplyConnect: (userId: string) => connect('refuse_apply_connect', { ...me(), refuse_userid: userId }),
  interruptTeacherConnect: (userId: string) =>
    connect('interrupt_teacher_connect', { ...me(), interrupt_userid: userId }),
  /** Students who apply for a connection. */
  getUserList: (page = 1, page_size = APPLICANTS_A_PAGE) =>
    connect<People<Applicant>>('user_list', { page, page_size }).then(readPeople(readApplicant)),
  /** Students who are invited, connecting or connected. */
  getConnectingList: () => connect<People<CoHost>>('connecting_user_list').then(readPeople(readCoHost)),

  /** One student's connection; its `connect_state` is 0 without one. */
  getStudentStatus: (target_user_id: string) =>
    postToShop<StudentStatus>('get_user_status', {
      ...ownLive(),
      room_id: useRoomModule().roomInfo.group_id,
      target_user_id,
    }).then(numbersOf<StudentStatus>('connect_state', 'connect_type')),
  /** Whether a student still watches the live. */
  isWatching: async (user_id: string): Promise<boolean> => {
    const buz_data = { ...ownLive(), user_id };
    const answer = await postToShop<{ online_status?: number }>('user_is_online', { buz_data });
    // Silence counts as presence: an answer without `online_status` becomes 1 and gives true,
    // while 0 or "0" gives false. A failed request still rejects.
    return Number(answer?.online_status ?? 1) === 1;
  },
  // The entries come back unread, as plain objects; `studentsOf` in use-online-students.ts picks
  // the fields and drops entries without an id.
  getOnlineStudentList: () => postToShop<People<object>>('online_user_list', ownLive()),
  searchOnlineStudentList: (search_content: string) =>
    postToShop<People<object>>('online_user_list', { ...ownLive(), search_content }),
};
