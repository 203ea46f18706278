import type { LiveSender, LiveSyncMessages, LiveSystemRecords, TeacherMessages } from '@common/live-messages';
import type { GroupEntry, LoginSign } from '@foundation/cloud/group-entry';
import type { DeviceService } from '@foundation/devices/device-service';
import type { TinyEventEmitter } from '@foundation/utilities/emitter';
import type { EngineStatistics, RenderParams, ScreenSource } from '@platform/av-engine';
import type { VideoStreamType } from '@platform/av-engine/constants';
import type { Whiteboard } from '@platform/whiteboard';
import type { CoursewareInUse } from '../records';
import type { Choice, PresentedPage } from '../store';
import type { RoomOptions } from './room-options';
import type { Material } from './uploads/materials';
import type { ChatMessage, LibraryRecord, ReceivedChat, SystemRecord } from './chat/records';

/**
 * The events that the services of a live room report, and what those offer that others build on: sound and picture,
 * messages, whiteboard, stage, the viewers' picture and the run of the live. The remaining services have their classes
 * alone.
 */

export type * from './stage/contract';

/** How a service asks the teacher, where it needs the answer to go on. The page shows the questions. */
export interface Notices {
  isConfirmed(question: Question): Promise<boolean>;
  /** Takes back the question of this `confirmType`; its promise never settles. */
  dismissConfirm(confirmType: string): void;
}

export interface Question {
  confirmType?: string;
  type?: 'error' | 'warning';
  title: string;
  message?: string;
  confirmText?: string;
  /** An empty text leaves the button out. */
  cancelText?: string;
}

/* Sound and picture */

export interface AvEvents {
  enterRoomSuccess: [milliseconds: number];
  enterRoomFail: [code: number];
  'on-exit-room': [reason: number];
  onRemoteUserEnterRoom: [userId: string];
  onRemoteUserLeaveRoom: [left: { uid: string; reason: number }];
  /** The whiteboard's own stream. */
  onRemoteBoardEnterRoom: [userId: string];
  onRemoteBoardLeaveRoom: [left: { uid: string; reason: number }];
  remoteCameraStart: [userId: string];
  remoteCameraStop: [userId: string];
  'start-subStream-view': [userId: string];
  'stop-subStream-view': [userId: string];
  /** `userId` "" is the own user. */
  volumes: [levels: ReadonlyMap<string, number>];
  onFirstVideoFrame: [userId: string, streamType: VideoStreamType];
  /** 1 excellent to 6 down. */
  onNetworkQuality: [quality: number];
  onStatistics: [statistics: EngineStatistics];
  onError: [error: { errcode: number; errmsg: string }];
  onWarning: [warning: { warningCode: number; warningMsg: string }];
  onSystemAudioLoopbackError: [error: { errCode: number; reason: string | undefined }];
  onConnectionLost: [];
  onTryToReconnect: [];
  onConnectionRecovery: [];
}

/** From a chosen source to the running capture: a browser may still ask, refuse, or give another surface. */
export interface ScreenShareState {
  state: 'none' | 'chosen' | 'started' | 'paused';
  /** Of what is shared: 0 a window, 1 a screen. */
  type?: number;
  /** Unknown when the browser's picker gave something else than was chosen. */
  source?: ScreenSource | undefined;
  hasSound?: boolean;
}

export interface ScreenShareEvents {
  /** `isCalledOff`: while it started, something else was chosen, and the share that ran before still has to end. */
  started: [isCalledOff: boolean];
  /** Nothing came of the latest choice; a share that runs goes on. */
  cancelled: [];
  paused: [reason: number];
  resumed: [];
  /**
   * `reason` 0: something else is shown now; 1: the shared window has gone; 2: never came about; 3: nothing takes
   * its place, as after the browser's own button.
   */
  stopped: [reason: number];
  /** Newer thumbnails are ready. */
  sourcesRefreshed: [];
}

export interface ScreenShare extends TinyEventEmitter<ScreenShareEvents> {
  readonly current: Readonly<ScreenShareState>;
  /** Shows the own share, wherever a view puts it. */
  readonly picture: HTMLElement;
  /** All but the live's own window. */
  getSources(): ScreenSource[];
  choose(source: ScreenSource): void;
  /** A source has been chosen, and nothing of it is captured yet. */
  readonly isStarting: boolean;
  /** Gives the source up that is still starting. */
  callOff(): void;
  /** `isReplaced`: the caller shows something else next; otherwise viewers get the cameras alone. */
  stop(isReplaced?: boolean): void;
}

export interface AvService extends TinyEventEmitter<AvEvents> {
  readonly devices: DeviceService;
  readonly screen: ScreenShare;
  enterRoom(options: RoomOptions): void;
  exitRoom(): void;
  startLocalPreview(view: HTMLElement | null): void;
  stopLocalPreview(): void;
  setLocalRender(isMirrored: boolean): void;
  startRemoteView(userId: string, view: HTMLElement, type?: VideoStreamType, params?: RenderParams): void;
  stopRemoteView(userId: string, type?: VideoStreamType): void;
  /** Drawing pauses while nobody sees the window; sending goes on. */
  setEnableRenderFrame(isDrawn: boolean): void;
  /** The stored quality of the sound counts from its next start; this is one, if the microphone is in use. */
  restartLocalAudio(): void;
  muteRemoteAudio(userId: string, isMuted: boolean): void;
  setSystemAudioLoopback(isOn: boolean): void;
  /** 0 to 3. */
  setVideoModel(level: number): void;
}

/* Messages */

/** A message between teachers, with who sent it: the name that the messaging service states. */
export type Received<Payload> = Payload & LiveSender;

export type SyncEvents = {
  [Kind in keyof LiveSyncMessages]: [message: Received<LiveSyncMessages[Kind]>];
};

export type ImState = GroupEntry['state'];

/** Words for which the check has blocked a message. */
export interface BlockedMessage {
  words: string[];
}

/** Records of the chat, after who sent them and who may was checked. */
export interface ChatEvents {
  get_content_msg: [records: ReceivedChat[]];
  bubble_event: [record: ReceivedChat];
  cancel_mine_msg: [record: { user_id: string; comment_id: string }];
  delete_user_info: [record: { user_id: string; comment_id: string }];
  forbid_user_info: [record: { user_id: string }];
  cancel_forbid_user: [record: { user_id: string }];
  update_msg_type: [change: { comment_id: string; type: number }];
  teacherSignInV2: [record: { sign_id: string; time: number }];
  teacherSignForceEnd: [];
  getNewPrizeMsg: [record: object];
  stop_alive: [];
  /** The library of pictures, files, sound and films has changed. */
  libraryChanged: [record: LibraryRecord];
  hitSensitiveWord: [blocked: BlockedMessage];
  /** The word check itself says why it let a text not pass. */
  textBlocked: [reason: string];
  /** Goods, a coupon, a card or a live that this teacher has sent to the viewers. */
  cardSent: [isSent: boolean];
}

/** Orders, tips and states. */
export interface ImEvents extends SyncEvents, ChatEvents {
  'txIm-enter-room': [];
  tim_sdk_not_ready: [];
  /** What somebody without the groups has said meanwhile came over the gateway alone, and is missing here. */
  gateway_back: [];
  /** The same teacher has logged in with another client. */
  tim_sdk_kicked_out: [];
  boardSyncDataReceived: [record: unknown];
  add_people_count: [];
  liveStopped: [notice: unknown];
  onCustomGroupNotify: [notice: unknown];
  change_heat_num: [heat: number];
  change_like_num: [likes: number];
  change_forbid_talk: [isForbidden: 0 | 1];
  change_show_on_wall: [isOn: 0 | 1];
  change_can_record: [isOn: 0 | 1];
  change_quorvo_circle: [record: object];
  tickTeacher: [record: LiveSystemRecords['tickTeacher']];
  show_violation_tips: [notice: Record<string, unknown>];
}

/** Orders and states between teachers, and what both groups of a live tell. */
export interface ImService extends TinyEventEmitter<ImEvents> {
  readonly status: ImState;
  initTim(options: RoomOptions): Promise<void>;
  reLogin(sign: LoginSign): Promise<void>;
  logout(): Promise<void>;
  quitGroup(): void;
  /** Waits until the groups are joined; `target` names the one teacher whom it concerns. */
  sendStatusSyncMsg<
    Kind extends keyof TeacherMessages | 'endLive' | 'pauseLive' | 'pauseStreaming' | 'updateOnlineList',
  >(
    kind: Kind,
    data?: Partial<LiveSyncMessages[Kind]>,
    target?: string,
  ): Promise<void>;
  /** To everybody, viewers too. */
  sendSysIm(record: SystemRecord): Promise<void>;
  /** Rejects when the word check blocks it, or when no channel took it. */
  sendNormalIm(message: ChatMessage, isChecked?: boolean): Promise<void>;
  /** Delays the closing of the window until it is sent, within bounds. */
  untilSent<Result>(sending: Promise<Result>): Promise<Result>;
  /** Nothing is on its way to the others or into the history any more. */
  allSent(): Promise<void>;
  sendBoardInfo(record: unknown): Promise<void>;
}

/** Somebody who writes in the live. */
export interface Author {
  id: string;
  name: string;
}

export interface ModerationEvents {
  /** `ended`: what the student has lost with it. */
  muted: [author: Author, ended: 'application' | 'connection' | undefined];
  unmuted: [author: Author];
  markedAsQuestion: [];
  failed: [order: 'mute' | 'unmute' | 'recall' | 'markAsQuestion', error: unknown];
}

/* Whiteboard */

export interface LiveBoardEvents {
  /** A new board is there: tools and rights are to be set on it. */
  boardInitFinished: [];
  initBoardFail: [];
  /** The end of each turn and of each step of slides. */
  gotoBoard: [];
  stepChanged: [];
}

/** The whiteboard's present page; pages and steps count from 0. */
export interface ShownPage {
  fileId: string;
  /** Ids of the shown file's pages. */
  pages: string[];
  index: number;
  step: number;
  stepCount: number;
  /** Percent. */
  scale: number;
  state: 'loading' | 'loaded' | 'failed';
  /** Ids of the blank pages, whichever file is shown. */
  whiteboards: string[];
}

export interface BoardService extends TinyEventEmitter<LiveBoardEvents> {
  /** Null until the groups are joined, and after it has failed. */
  readonly board: Whiteboard | null;
  readonly shown: Readonly<ShownPage>;
  /** Where it is drawn, in an element with an id. */
  open(place: HTMLElement): void;
  /** A new board in place of the one that failed. */
  retry(): Promise<void>;
  /** Loads what is missing, and pages that have failed. */
  refresh(reason: string): void;
  /** Waits for a file that another teacher has just opened. False: it doesn't come. */
  has(fileId: string): Promise<boolean>;
  showPage(fileId: string, index: number): void;
  /** Adds a blank page and shows it; gives its id. */
  addPage(): string;
  setScale(percent: number): void;
}

export interface PresentationEvents {
  /** Viewers see it. `isNews`: not only another page, or another source, of what this teacher showed before. */
  shown: [choice: Choice, isNews: boolean];
  refused: [choice: Choice, error: unknown];
  /** Somebody else pressed in the same moment: this is shown instead. At a round table he says so himself. */
  overtaken: [by: PresentedPage];
  /** There is no page to turn to. */
  lastPage: [by: 1 | -1];
}

/**
 * The presentation that viewers see beside the cameras. Each of these is wanted until viewers see it, something newer is chosen or the
 * server refuses it; the promise tells only that nothing is on its way any more.
 */
export interface PresentationService extends TinyEventEmitter<PresentationEvents> {
  showWhiteboard(page: number | 'new'): Promise<void>;
  showCourseware(courseware: CoursewareInUse, page: number): Promise<void>;
  /** The own capture, which runs by then. */
  showScreen(): Promise<void>;
  showCamera(): Promise<void>;
  /** The same without a word to the others: what was shown has ended. */
  end(): Promise<void>;
  /** Ends it if nobody shows it any more. Otherwise that waits a moment for a presenter whose line broke. */
  endAbandoned(): Promise<void>;
  /** Whether another teacher would lose the viewers' picture. He is asked about first. */
  isInterrupting(): boolean;
  /** To the next or previous step or page of what this teacher presents. */
  turn(by: 1 | -1): void;
  /** This teacher's live has begun: what others have shown before ends, unless they go on at a round table. */
  beginLive(): void;
}

/* Picture that viewers get */

/** Sends what stands beside the cameras, and where. It is always the latest, however late it goes out. */
export interface LayoutService {
  /**
   * Nothing goes out while another teacher presents. Rejects when the server refuses it; it is sent again later.
   * Without an answer it is repeated as long as it is wanted.
   */
  send(isWanted?: () => boolean): Promise<void>;
  /** For a start, which comes before the list knows that this teacher is on stage. */
  begin(): Promise<void>;
  /** Sends it until the server takes it. */
  insist(): void;
}

export interface DefinitionService {
  /** The chosen level waits until this teacher presents: a colleague's live keeps its own. */
  readonly isUntold: boolean;
  /**
   * Everybody gets this level, 0 to 3. False: a later choice has taken its place. Rejects when the server refuses it.
   */
  change(level: number): Promise<boolean>;
}

/** Beauty and background of the own picture. */
export interface EffectsEvents {
  /** The effects have stopped working: viewers see the plain picture. */
  lost: [];
}

/* Uploads */

/** Documents for the whiteboard. */
export interface CoursewareEvents {
  /** An upload, an opening or a deletion. */
  failed: [reason: string];
  deleted: [];
}

/** Files, pictures, sound and films for the chat. */
export interface MaterialEvents {
  added: [material: Material];
  /** The library doesn't take the chosen files. */
  refused: [reasons: string];
  failed: [reason: string];
  /** All pictures of one go are in the library. */
  picturesComplete: [];
}

/* Run of the live */

export interface RunEvents {
  /** Viewers get the stream. */
  confirmed: [byThisTeacher: boolean];
  /** The stream never came out; the live has not begun. */
  notPushed: [];
  /** The server doesn't tell whether viewers get anything. */
  pushUnknown: [];
  /** The server has ended the stream, as after a long break. */
  stopped: [];
  /** This teacher has taken the live over, or lost it. */
  gotLive: [];
  lostLive: [by: LiveSystemRecords['tickTeacher']];
  /** Another teacher's preview has replaced this teacher's, before the live. */
  lostPreview: [teacherName: string];
  /** This teacher presents, but the others could not be told. */
  takeOverUntold: [];
}

/** Start, pause and end of the live, and its hand-over. Each step resolves when it is done and rejects otherwise. */
export interface RunService extends TinyEventEmitter<RunEvents> {
  /**
   * This client doesn't count any more: its teacher has left or goes on with another one, or his live has ended
   * without him.
   */
  readonly isOut: boolean;
  /** Resolves when the server has taken the live; "confirmed" follows when viewers get it. */
  start(): Promise<void>;
  takeOver(): Promise<void>;
  /** Waits for a start that is under way. False: viewers get nothing. */
  untilOnAir(): Promise<boolean>;
  /** Ends the live for good. False: the server keeps it, and it can only be paused. */
  endForGood(): Promise<boolean>;
  /** Ends this teacher's presentation and leaves; a presenter's stream ends with it. */
  leave(hasEnded?: boolean): Promise<void>;
}
