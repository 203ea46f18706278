/*
 * Turns a system record of the live into the event of the room that it stands for. Each entry
 * takes the record of its action and gives a tuple, the event's name followed by its values; it
 * emits nothing and keeps no state, so that is left to whoever looks the action up.
 */
import type { LiveSystemRecords } from '@common/live-messages';
import type { ImEvents } from '../contract';

/**
 * A union with one tuple for each event, so the compiler checks name and values together.
 */
type Told = { [Name in keyof ImEvents]: [name: Name, ...value: ImEvents[Name]] }[keyof ImEvents];

/** Records to everybody in the live: action → event of the room. */
export const SYSTEM_EVENTS: {
  /**
   * Apart from the excluded one, an action without an entry doesn't compile.
   */
  [Action in Exclude<keyof LiveSystemRecords, 'cancelCourseware'>]: (
    record: LiveSystemRecords[Action],
  ) => Told;
} = {
  tickTeacher: (record) => ['tickTeacher', record],
  // The null comes after the spread and so replaces a target that the record brings.
  pauseLive: (record) => ['pauseLive', { ...record, targetTeacherId: null }],
  stopAlive: () => ['stop_alive'],
  showOnWall: () => ['change_show_on_wall', 1],
  cancelOnWall: () => ['change_show_on_wall', 0],
  showCanRecord: () => ['change_can_record', 1],
  cancelCanRecord: () => ['change_can_record', 0],
  forbidTalk: () => ['change_forbid_talk', 1],
  cancelAllForbid: () => ['change_forbid_talk', 0],
  forbidUserInfo: (record) => ['forbid_user_info', record],
  cancelForbidUser: (record) => ['cancel_forbid_user', record],
  deleteMineMsg: (record) => ['cancel_mine_msg', record],
  deleteUserInfo: (record) => ['delete_user_info', record],
  // A type "1" arrives as 1, and other fields are dropped.
  updateMsgType: ({ comment_id, type }) => ['update_msg_type', { comment_id, type: Number(type) }],
  teacherSignInV2: (record) => ['teacherSignInV2', record],
  teacherSignForceEnd: () => ['teacherSignForceEnd'],
  aliveHeat: ({ heat }) => ['change_heat_num', Number(heat)],
  showGiveLike: ({ totalLike }) => ['change_like_num', Number(totalLike)],
  luckDrawPrize: (record) => ['getNewPrizeMsg', record],
};

/** Notices of the material library. */
export const LIBRARY_ACTIONS = new Set(
  ['pic', 'file', 'audio', 'video']
    .flatMap((kind) => [`upload_${kind}_report`, `delete_${kind}_report`])
    .concat('sort_pic_report'),
);
