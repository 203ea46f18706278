import type { RoleCode } from '@common/records';

/** Fields of a member record, as messages and the server name them. */
export const MemberRecordKeys = {
  PLATFORM_STATE: 'on_platform',
  FORBID_WORD_STATE: 'is_forbid_words',
  CAMERA_STATE: 'is_forbid_camera',
  MICROPHONE_STATE: 'is_forbid_microphone',
  FORBID_BOARD_STATE: 'is_forbid_board',
  ON_BOARD_STATE: 'on_board',
  AVATAR: 'avatar',
  PLATFORM_ORDER: 'platform_order',
  USER_ID: 'user_id',
  USER_NAME: 'user_name',
  ENTER_STATE: 'enter_state',
  ONLINE: 'is_online',
  ROLE: 'role',
  REWARD: 'reward',
  REAL_USER_ID: 'real_user_id',
  TERMINAL_TYPE: 'terminal_type',
  ON_BOARD_MODE: 'on_board_mode',
  IS_ASSISTANT: 'is_assistant',
} as const;
export type MemberRecordKey = (typeof MemberRecordKeys)[keyof typeof MemberRecordKeys];

/**
 * An assistant's own client runs with role 2; in member lists the same person has role 1 and
 * `is_assistant` 1.
 */
export const RoleConstants = { TEACHER: 0, STUDENT: 1, ASSISTANT: 2 } as const satisfies Record<
  string,
  RoleCode
>;

export const isTeacherSide = (role: number): boolean =>
  role === RoleConstants.TEACHER || role === RoleConstants.ASSISTANT;
export const isTeacher = (role: number): boolean => role === RoleConstants.TEACHER;
export const isStudent = (role: number): boolean => role === RoleConstants.STUDENT;

/** Answers both ways: `TerminalNames.mac` is 2, `TerminalNames[2]` is "mac". */
export enum TerminalNames {
  windows = 1,
  mac,
  android,
  iphone,
}
