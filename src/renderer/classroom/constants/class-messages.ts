import type { Flag, LessonRecord, MemberRecord } from '@common/records';
import type { BoardPlacement } from './board-tiles';
import { ImCustomMsgKinds as Kinds } from '@common/class-message-kinds';
import type { MEMBER_ORDERS, RightField, RightForAll } from './member-orders';
import type { ScreenShareEnums } from './screen-share';
import type { ToolKind, ToolKindConstants } from '@common/class-tools';

type Member = Readonly<MemberRecord>;

/** Flags of rights forbid: 1 takes a right away, 0 gives it. */
interface RightOfOne<Field extends keyof MemberRecord> {
  userInfo: Member;
  stateType: Field;
  flag: Flag;
}
/** `all` true: everybody has the right, and `flag` is 0. */
interface RightOfAll<Field extends keyof MemberRecord> {
  userInfo?: undefined;
  all: boolean;
  stateType?: Field;
  flag: Flag;
  /** Students for whom something else was ordered since: they keep what they have. */
  except?: readonly string[];
}
/** A message for each right that can be given and taken away. */
type RightMessages = {
  [Field in RightField as (typeof MEMBER_ORDERS)[Field]['kind']]:
    RightOfOne<Field> | (Field extends RightForAll ? RightOfAll<Field> : never);
};

/** A chat message with pictures, mentions or a quote. */
export interface RichChat {
  /** All of it as text. */
  content: string;
  atUserList?: string[];
  srcId?: string;
  srcContent?: string;
  srcUserName?: string;
  srcUserId?: string;
  /** Texts and pictures: a list in JSON. */
  allContent?: string;
}

/** A question of the answer machine, as it travels. */
export interface ReleasedQuestion {
  id: string;
  answerItems: readonly string[];
  answerRightItems: readonly string[];
  /** 0 choice, 1 true or false. */
  questionType: number;
  /** The first of them, when there are more than a message holds. */
  onLineUserIds: string[];
  onLineUserCount?: number;
  /** Always empty here: each client fills its own. */
  responseUserList: [];
  /** Seconds. */
  time: number;
}

type QuestionOrder =
  | { action: 'release'; answerInfo: ReleasedQuestion; token?: string; user?: string }
  | { action: 'end'; answerInfo?: ReleasedQuestion; token?: string }
  | { action: 'restart'; token?: string };

/** Steps of a share of one or several screens. */
export interface ShareOrder {
  action: keyof typeof ScreenShareEnums.actions | 'follow-switch';
  content?: Partial<{
    controllerId: string;
    /** The member whose screen is shown, and the one before. */
    puppetId: string;
    prePuppetId: string;
    userId: string;
    reSelect: boolean;
    selectTabType: string;
    isAllowControl: boolean;
    currentSwitchStatus: number;
    newCurrentSwitchStatus: number;
    checkedUsers: string[];
    isPaused: boolean;
  }>;
  config?: Partial<{ allDeal: boolean; processor: string[]; perspectiveFollow: boolean }>;
}

/**
 * Content of each kind of message. Only a kind with a row can be sent or heard: a module with messages of its own
 * adds its rows. What arrives was written by somebody else's client, so receivers check what they use.
 */
export interface ClassMessages extends RightMessages {
  /** Takes one's own message back. */
  [Kinds.CANCEL_TEXT_MSG]: { realId: string; userId: string; msgId: string };
  [Kinds.RAISE_HAND_MSG]: { userId: string; userName: string };
  [Kinds.UPTO_PLATFORM_MSG]: RightOfOne<'on_platform'>;
  [Kinds.FORBIDDEN_WORD_MSG]: { userId: string; stateType: 'is_forbid_words'; flag: Flag };
  /** True: nobody but teachers and assistants may write. */
  [Kinds.FORBIDDEN_WORD_ALL_MSG]: { flag: boolean; userInfo: { userId: string; userName: string } };
  [Kinds.AT_REPLY_MSG]: RichChat;
  [Kinds.UPTO_ON_BOARD_MSG]: {
    userInfo: Member;
    flag: Flag;
    onBoardDetail: BoardPlacement & { dragAction?: string | number };
  };
  [Kinds.BATCH_ON_BOARD_MSG]: { userList: Member[]; stateType: 'on_board'; flag: Flag };
  [Kinds.REWARD_MSG]: { userId: string; userName: string; rewardNum: number; action: 'add' | 'reduce' };
  [Kinds.AUTH_BOARD_ISMP4]: { all: boolean };
  /** Before class, whoever opened a video or music plays it alone. */
  [Kinds.COURSEWARE_BEFORE_CLASS_MSG]: {
    userId: string;
    courseWareType: typeof ToolKindConstants.AUDIO | typeof ToolKindConstants.VIDEO;
  };
  [Kinds.LESSON_STATE_MSG]: {
    lessonState: LessonRecord['lesson_state'];
    userId?: string;
    userName?: string;
  };
  [Kinds.BEGIN_CLASS_MSG]: { actualStartTime: string; stopTime?: string };
  [Kinds.STUDENT_INFO]: { userInfo: Member };
  [Kinds.HIDE_VIDEO_AREA_MSG]: { state: boolean };
  /** Teachers and assistants among themselves: who begins, ends and prolongs the class. */
  [Kinds.NOTIFICATION_TEACHER_MSG]:
    | { action: 'classBegin'; operationObject: Member }
    | { action: 'classBeginFail'; operationObject: Member | null; errorInfo: { msg: string; code?: number } }
    | { action: 'classOver'; userId: string; userName: string }
    | { action: 'delayClass'; operationObject: Member }
    /** The planned end: "18:30". */
    | { action: 'notDelayClass'; operationObject: Member; stopTime: string };
  [Kinds.SET_ANSWER_MSG]: QuestionOrder;
  [Kinds.SET_ANSWER_BEFORE_CLASS_MSG]: QuestionOrder;
  [Kinds.PUT_ANSWER_MSG]: {
    action: 'put';
    /** `id` is the question's. */
    answerInfo: { id: string; userId: string; answer: string[]; questionType: number; isRight: boolean };
  };
  [Kinds.SHOW_RESPONDER_MSG]:
    | { action: 'open' | 'close' | 'restart'; key?: string; token?: string }
    | { action: 'start'; key: string; userId: string }
    | { action: 'end'; userId: string; userName: string };
  [Kinds.STUDENT_RESPONDER_MSG]: { action: 'answer'; userId: string };
  [Kinds.ATTENDANCE_MSG]:
    /** Seconds. */
    | { action: 'start'; key: string; userId: string; duration?: number }
    | { action: 'end'; userId: string; token?: string; autoEnd?: boolean };
  [Kinds.STUDENT_SIGN_IN_MSG]: { action: 'sign'; userId: string };
  [Kinds.COUNTDOWN_MSG]: {
    /** Left, or for "reset" and "restart" the whole time. */
    second: number;
    actionType: 'start' | 'pause' | 'resume' | 'reset' | 'restart' | 'stop';
    token?: string;
    user: string;
  };
  [Kinds.RANK_LIST_MSG]: { action: 'open' | 'close'; token?: string; user?: string };
  [Kinds.RANDOM_SELECT_MSG]:
    | { action: 'open' | 'close'; key?: string; token?: string; user?: string }
    | { action: 'start'; result: { userId: string }; userList: { userId: string }[] };
  /** Somebody closed a tool that another had opened. */
  [Kinds.TOOL_CLOSE_MSG]: { closeUser: string; openUser: string; toolType: ToolKind };
  /** Parts of the board's width and height: "0.25". */
  [Kinds.TOOL_MOVE_MSG]: { toolType: ToolKind; topPercent: string; leftPercent: string };
  [Kinds.SCREEN_SHARE_MSG]: ShareOrder;
  /** The music with this id on the board was closed. */
  [Kinds.CLOSE_MUSIC_MSG]: { elementId: string };
  /**
   * Whether students' pages of a file follow, and how far they may turn them if not. Without an id it is
   * about the shown file.
   */
  [Kinds.BOARD_SYNC_MSG]: { boardSyncStatus: boolean; maxPage: number; fileId?: string };
  [Kinds.CAROUSEL_MSG]: {
    action: 'sync-carousel' | 'open-carousel';
    carouselData: { isOpenCarousel: boolean | Flag; carouselMode: number; seconds: number };
  };
}

export type ClassMessageKind = keyof ClassMessages;

/** A message to the room, or to one member alone. */
export type ClassMessage<Kind extends ClassMessageKind = ClassMessageKind> = {
  [One in Kind]: { type: One; data: ClassMessages[One]; userId?: string };
}[Kind];
