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
/**
 * Union of the values, not of the upper-case names: 'on_platform' fits, 'PLATFORM_STATE' doesn't.
 * It rests on the object's `as const`, without which the values would widen and this would be
 * plain `string`.
 */
export type MemberRecordKey = (typeof MemberRecordKeys)[keyof typeof MemberRecordKeys];
