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

const DESCRIBED_KINDS = [3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 17, 18, 22, 23, 24, 26, 40];

/** The description that travels with a message; older clients know these alone. */
export function describeImKind(kind: ImCustomMsgKind): string | undefined {
  if (!DESCRIBED_KINDS.includes(kind)) return undefined;
  return Object.entries(ImCustomMsgKinds).find(([, code]) => code === kind)?.[0];
}

export const AnswerActions = { release: 'release', end: 'end', restart: 'restart' } as const;
export const PUT_ANSWER_ACTION = 'put';
export const RandomSelectActions = { open: 'open', close: 'close', start: 'start' } as const;
export const ResponderActions = {
  open: 'open',
  start: 'start',
  close: 'close',
  restart: 'restart',
  end: 'end',
} as const;
export const AttendanceActions = { start: 'start', end: 'end' } as const;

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

/** Names of the message service's elements. */
export const ImElementTypes = {
  TEXT: 'TIMTextElem',
  FACE: 'TIMFaceElem',
  IMAGE: 'TIMImageElem',
  CUSTOM: 'TIMCustomElem',
  SOUND: 'TIMSoundElem',
  FILE: 'TIMFileElem',
  LOCATION: 'TIMLocationElem',
  GROUP_TIP: 'TIMGroupTipElem',
  CUSTOM_GROUP_NOTIFY: 'TIMGroupSystemNoticeElem',
} as const;

export const GroupTipOperations = {
  JOIN: 1,
  QUIT: 2,
  KICK: 3,
  SET_ADMIN: 4,
  CANCEL_ADMIN: 5,
  MODIFY_GROUP_INFO: 6,
  MODIFY_MEMBER_INFO: 7,
} as const;
