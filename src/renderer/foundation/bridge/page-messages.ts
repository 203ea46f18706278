import type { CaptureSource, MessagesToPages } from '@common/channels';

/** A commit of the big class's store, on its way to a window that mirrors the module. */
export interface MirroredCommit {
  commit: string;
  payload: unknown;
}

/** A sub-window asks the big class to act: a message kind or a command name with its data. */
export interface SubWindowRequest {
  type: number | string;
  data?: unknown;
}

/** What a sub-window asks for when it opens: store path → keys; answered as path → {key: value}. */
export type InitialDataRequest = Record<string, string[]>;
export type InitialData = Record<string, Record<string, unknown>>;

type StoreChange = [change: MirroredCommit | SubWindowRequest];
type Initialized = [data: InitialDataRequest | InitialData];
type RecordMessage = [message: { type: string; data: unknown }];

/** Page → page: channel → values. Add a line for every new message between windows. */
export interface MessagesBetweenPages {
  'member-list-initialized': Initialized;
  'interaction-initialized': Initialized;
  'screen-share-status-bar-initialized': Initialized;
  'screen-share-window-select-initialized': Initialized;
  'resend-init-data': [];

  'user-module-update': StoreChange;
  'text-message-update': StoreChange;
  'auth-module-update': StoreChange;
  'global-module-update': StoreChange;
  'personal-user-info-update': StoreChange;
  'screen-share-module-update': StoreChange;
  'global-module': StoreChange;
  'interaction-module-update': [{ actionType: string; data?: unknown }];
  'bigClass-sensors-log': [event: unknown];

  REFRESH_USERS: [data?: unknown];
  GET_ONLINE_USERS_NUMBER: [data?: unknown];
  ALTER_NICKNAME_SWITCH_CHANGE: [{ newStatus: number }];
  UPDATE_NICKNAME: [{ lesson_user_id: string; new_nickname: string }];

  enableToSend: [data?: unknown];
  afterSubmitted: [data?: unknown];
  clearReply: [data?: unknown];
  sendMsgFail: [data?: unknown];
  getHistoryMsgFinish: [data?: unknown];
  getHistoryMsgError: [data?: unknown];
  handleForbidAllMsgSuccess: [data?: unknown];
  getAtReplyMsg: [data?: unknown];

  'start-screen-share': [data?: { isSharing?: boolean; time?: number; mode?: string }];
  'resume-screen-capture': [data?: unknown];
  'interaction-hide': [data?: unknown];
  'member-list-hide': [data?: unknown];
  'big-class-hide': [flag?: boolean];
  'trtc-callback': [{ type: string; reason?: unknown }];

  'on-statistics': [{ latency: number; loss: number; systemCpu: number }];
  'passive-exit': [data?: unknown];
  'on-toast': [toast: unknown];
  'class-delay-tip': [{ type: string; data?: unknown }];
  'class-delay-callback': [answer: boolean | number];
  'hand-up-callback': [{ flag: boolean | number; userId: string }];
  'shared-app-hidden': [data?: unknown];
  'shared-app-closed': [data?: unknown];
  'on-refresh': [data?: unknown];

  'get-screen-list': [sources?: CaptureSource[]];
  'get-screen-list-failed': [reason?: unknown];
  'confirm-share': [{ selectScreenId: string; isShareSound: boolean; tabType: string }];
  'reject-share': [{ selectScreenId?: string; isShareSound?: boolean; tabType?: string }];
  'window-select-toggle': [data?: unknown];
  'window-select-show': [options?: Record<string, unknown>];
  'window-select-hide': [options?: Record<string, unknown>];
  'is-share-sound': [flag: boolean];
  'abnormal-situation': [situation: string];

  canUseShareRecord: RecordMessage;
  needToInstallShareRecordPlugin: RecordMessage;
  macAudio: RecordMessage;

  uploadFile: [uploadKey: string];
  publicClassOver: [{ alive_id: string; app_id: string }];
  sendImgUrlToImgViewer: [address: string];
  removeMicToast: [data?: unknown];
  removeScreenCapturePaused: [data?: unknown];
}

/** Everything that a page can receive. */
export type ReceivedMessages = MessagesToPages & MessagesBetweenPages;
export type ReceivedChannel = keyof ReceivedMessages;

/** Written as a method, so that a handler may name the one form of a payload that its page gets. */
export type MessageHandler<Values extends unknown[]> = { handle(...values: Values): void }['handle'];
