/** Kinds of the messages that clients of one big class send each other. */
export const ImCustomMsgKinds = {
  TEXT_MSG: 1,
  CANCEL_TEXT_MSG: 3,
  FORBIDDEN_WORD_MSG: 4,
  RAISE_HAND_MSG: 5,
  UPTO_PLATFORM_MSG: 6,
  AUTH_CAMERA_MSG: 7,
  AUTH_MIC_MSG: 8,
  UPTO_ON_BOARD_MSG: 9,
  AUTH_BOARD_MSG: 10,
  /** The board shows a video: drawing is locked for everybody. */
  AUTH_BOARD_ISMP4: 11,
  LESSON_STATE_MSG: 12,
  STUDENT_PLATFORM_LIST: 13,
  STUDENT_INFO: 14,
  BEGIN_CLASS_MSG: 15,
  SET_ANSWER_MSG: 17,
  PUT_ANSWER_MSG: 18,
  COUNTDOWN_MSG: 19,
  REWARD_MSG: 20,
  RANK_LIST_MSG: 21,
  SHOW_RESPONDER_MSG: 22,
  STUDENT_RESPONDER_MSG: 23,
  RANDOM_SELECT_MSG: 24,
  BATCH_ON_BOARD_MSG: 25,
  FORBIDDEN_WORD_ALL_MSG: 26,
  AT_REPLY_MSG: 27,
  SCREEN_SHARE_MSG: 28,
  CLOSE_MUSIC_MSG: 30,
  /** Never sent: key of the right that is on while the teacher shares the screen. */
  SCREEN_CAPTURE_AUTH: 31,
  HIDE_VIDEO_AREA_MSG: 32,
  TOOL_MOVE_MSG: 33,
  TOOL_CLOSE_MSG: 34,
  COURSEWARE_BEFORE_CLASS_MSG: 35,
  /** Heeded only until the class begins. */
  SET_ANSWER_BEFORE_CLASS_MSG: 37,
  BOARD_SYNC_MSG: 38,
  NOTIFICATION_TEACHER_MSG: 40,
  CAROUSEL_MSG: 41,
  ATTENDANCE_MSG: 42,
  STUDENT_SIGN_IN_MSG: 43,
} as const;
export type ImCustomMsgKind = (typeof ImCustomMsgKinds)[keyof typeof ImCustomMsgKinds];

/** Field `state` of a chat message. */
export const ChatMessageStates = {
  SENDING: -1,
  INITIAL: 0,
  FAILED: 1,
  SENT: 2,
  MSG_IMAGE_SENDING_STATUS: 3,
  IMAGE_FAILED: 4,
} as const;
export type ChatMessageState = (typeof ChatMessageStates)[keyof typeof ChatMessageStates];

/** The first try and one more. */
export const MAXIMUM_SENDS = 2;

/** Lines of the chat list that never travel. */
export const LocalChatKinds = {
  MSG_IMAGE_TYPE: 101,
  MSG_ENTER_TIPS: 200,
  MSG_WARN_TIPS: 201,
  FORBIDDEN_WORD_TIP: 202,
  SENSITIVE_WORD_TIP: 203,
} as const;
