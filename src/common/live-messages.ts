import type { Flag } from './records';

/**
 * Messages between the clients of a live and its server: kind → payload, with the names of the wire. They may come
 * from another kind of client, so receivers check what they use.
 */

export const LIVE_SYNC = 'sync-operation';
/** `extension` of the whiteboard's records, and name of the files that carry large ones; in classes, too. */
export const BOARD_DATA = 'TXWhiteBoardExt';

/** Who has sent an order; receivers fill it in. Orders of the server have none of these. */
export interface LiveSender {
  teacherId: string;
  teacherName: string;
  teacherImg: string;
  targetTeacherId: string | null;
}

type Nothing = Record<never, never>;

/** Sent by the teachers' clients; each with the fields of its sender. */
export interface TeacherMessages {
  /** Stage of a round table: a guest asks, the host answers. Seconds; -1: no limit. */
  requestJoinLive: { countdown: number };
  applyCanceled: Nothing;
  agreeOthersJoinLive: Nothing;
  refuseOthersJoinLive: Nothing;
  /** The host asks, a guest answers. */
  inviteJoinLive: { countdown: number };
  cancelInvite: Nothing;
  agreeJoinLive: Nothing;
  refuseJoinLive: Nothing;
  inviteQuitLive: Nothing;
  teacherQuitLive: Nothing;
  /** Wanted state of the target's devices. */
  switchOthersCamera: { cameraOn: boolean | Flag };
  switchOthersMic: { micOn: boolean | Flag };

  switchToCamera: Nothing;
  switchToCourse: Nothing;
  /** `currentPage` counts from 1; `switchUser`: another teacher showed the whiteboard before. */
  switchBoardIndex: { currentPage: number; switchUser: boolean };
  deleteBoard: Nothing;
  deleteCourseware: { courseware: { file_id: string; file_name: string; file_type: string | number } };
  tipsScreenCapture: Nothing;
  stopScreenSharing: Nothing;
  /**
   * The teacher who shares a screen ends it and answers with the same time. `isReplaced`: the sender shows
   * something already, and the server's list tells whom viewers see.
   */
  kickSubStream: { timeStamp: number; isReplaced?: boolean };
  kickSubStreamDone: { timeStamp: number };
}

/** Sent by the server; the first three also by a client that closes, and the list's by the client that changed it. */
export interface ServerMessages {
  endLive: Nothing;
  pauseLive: { user_id?: string };
  pauseStreaming: Nothing;
  updateOnlineList: {
    ext_desc?: 'connect_success' | 'interrupt_connect';
    from_user_name?: string;
    action?: 'switch_device';
  };
  startLive: { from_user_id: string };
  remove_user: { from_user_id: string; request_union_id: string };
  updateCoursewareList: Nothing;
  updateWhiteboard: Nothing;
  background_change: {
    /** 2: of no concern to the room. */
    operation_type: number;
    from_user_id: string;
    from_user_name: string;
    /** 1: an administrator. */
    source_type: number;
    /** 1 picture, 2 colour. */
    background_type: number;
    background_image: string;
    /** Red, green and blue in one number. */
    background_color: number;
  };
  retweet_failed: { retweet_name: string };

  /** Students who come on stage; `timeout` in milliseconds. */
  apply_connect: LiveApplicant[];
  cancel_apply: { from_user_id: string };
  agree_apply: { to_user_id: string; timeout: number };
  invite_connect: { timeout: number };
  cancel_invite: Nothing;
  agree_invite: {
    prev_connect_mode: ConnectMode;
    connect_mode: ConnectMode;
    from_user_name: string;
    timeout: number;
  };
  /** 1: the time was over; 2: refused. */
  reject_connect: { connect_type: 1 | 2; from_user_name: string };
  timeout_connect: { to_user_name: string };
  connect_success: Nothing;
  connect_switch: { switch: Flag };
}

/** A student on stage sends pictures and sound, or sound alone. */
export const ConnectModes = { video: 1, voice: 2 } as const;
export type ConnectMode = (typeof ConnectModes)[keyof typeof ConnectModes];
/** Of a student on stage, by the field that says whether it is on. */
export type StudentDevice = 'camera_on' | 'mic_on';
/** Of a student's way to the stage: waiting for an answer, agreed and connecting, linked. */
export const ConnectStates = { none: 0, waiting: 1, agreed: 2, linked: 3 } as const;
export type ConnectState = (typeof ConnectStates)[keyof typeof ConnectStates];
/** How it began: the student applied, or a teacher invited. */
export const ConnectTypes = { applied: 1, invited: 2 } as const;
export type ConnectType = (typeof ConnectTypes)[keyof typeof ConnectTypes];

/** `role_type` of a member. */
export const RoleTypes = { host: 0, teacher: 1, student: 2 } as const;
/** Teachers and linked students share one stage. */
export const LARGEST_STAGE = 6;

export interface LiveApplicant {
  from_user_id: string;
  from_user_name: string;
  from_user_avatar: string;
  connect_mode: ConnectMode;
}

/** Custom messages of the teachers' group, by their `description`. */
export type LiveSyncMessages = TeacherMessages & ServerMessages;

/** `content_type` of chat records. */
export const ChatKind = {
  purchased: -1,
  text: 0,
  picture: 2,
  voice: 3,
  reward: 4,
  file: 5,
  audio: 6,
  otherAudio: 7,
  video: 8,
  otherVideo: 9,
  goods: 10,
  card: 11,
  coupon: 12,
  tip: 13,
  buying: 20,
  sharing: 21,
  entering: 22,
  livePreview: 30,
  position: 64,
  vote: 81,
  voteEnded: 83,
  questionnaire: 86,
  questionnaireEnded: 88,
  redPacket: 98,
  lottery: 121,
} as const;

/** Lines that tell what became of a red packet. */
export const RED_PACKET_NOTICES: readonly number[] = [99, 100, 103];

/** Shown for a moment and never kept. */
export const BUBBLE_KINDS: readonly number[] = [
  ChatKind.purchased,
  ChatKind.buying,
  ChatKind.sharing,
  ChatKind.entering,
];

/** Kinds that viewers write. All others come from teachers, or from the shop when somebody really has bought or won. */
export const VIEWER_KINDS: readonly number[] = [
  ...[ChatKind.text, ChatKind.picture, ChatKind.voice, ChatKind.position],
  ...BUBBLE_KINDS,
];

/** The compressed picture, then twice the full one. */
export type PictureContent = [ChatPicture, ChatPicture, ChatPicture];
interface ChatPicture {
  DownUrl: string;
}

/** A chat record on its way: JSON text in the viewers' group, and a copy over the gateway. */
export interface LiveChatRecord {
  /** Text, or what the kind needs. */
  msg_content: unknown;
  content_type: number;
  /** The same in both copies. */
  msg_tag?: string;
  more_info: unknown;
  explainCanShowMsg: boolean | '';
  /** The message that this one answers; "" without one. */
  src_msg_content: unknown;
  src_nick_name: string;
  src_wx_avatar?: string;
  src_user_id: string;
  src_comment_id: string;
  src_type: number;
  /** 0 plain, 1 question, 2 answered question. */
  type: number;
  /** 0: only the sender sees it. */
  is_show: number;
  show_type?: number;
  app_id: string;
  alive_id: string;
  user_id: string;
  /** 1 teaching side, 0 viewer. */
  user_type: number;
  wx_avatar: string;
  wx_nickname: string;
  user_title: string;
  is_can_exceptional: number;
  is_public: number;
  comment_id: string;
}

interface TeacherNotice {
  teacherId: string;
  teacherName: string;
  teacherImg: string;
}

/** System records of the viewers' group with `system_type` 0, by their `system_action`. */
export interface LiveSystemRecords {
  /** Another teacher takes the live over. */
  tickTeacher: TeacherNotice & { beforeClass?: true; client?: string };
  pauseLive: TeacherNotice;
  stopAlive: Nothing;
  cancelCourseware: Nothing;
  showOnWall: Nothing;
  cancelOnWall: Nothing;
  showCanRecord: Nothing;
  cancelCanRecord: Nothing;
  forbidTalk: Nothing;
  cancelAllForbid: Nothing;
  forbidUserInfo: { user_id: string };
  cancelForbidUser: { user_id: string };
  deleteMineMsg: { user_id: string; comment_id: string };
  deleteUserInfo: { user_id: string; comment_id: string };
  updateMsgType: { comment_id: string; type: number | string };
  /** `time` in seconds. */
  teacherSignInV2: { sign_id: string; time: number };
  teacherSignForceEnd: Nothing;
  aliveHeat: { heat: number };
  showGiveLike: { totalLike: number };
  luckDrawPrize: Record<string, unknown>;
}

export type LiveSystemRecord = {
  [Action in keyof LiveSystemRecords]: {
    system_type: 0;
    system_action: Action;
    msg_tag?: string;
  } & LiveSystemRecords[Action];
}[keyof LiveSystemRecords];
