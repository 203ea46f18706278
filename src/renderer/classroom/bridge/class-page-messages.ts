import type { RecordingAnswer } from '@common/recording-messages';
import type { Flag, MemberRecord } from '@common/records';
import type { AnalyticsEventName } from '@foundation/constants';
import type { ScreenSource } from '@platform/av-engine';
import type { DiscussionRequest } from '../chat/requests';
import type { OrderKind } from '../constants/member-orders';
import type { OpenWindowFrom } from './open-window-from';

/** A commit of the big class's store, on its way to a window that mirrors the module. */
export interface MirroredCommit {
  commit: string;
  /** As the commit of that name takes it; the store checks the name. */
  payload: unknown;
}

/** A sub-window's request when it opens: store path → keys; answered as path → {key: value}. */
export type InitialDataRequest = Record<string, string[]>;
export type InitialData = Record<string, Record<string, unknown>>;

/** The members' list asks for a change of one member. */
export interface MemberRequest {
  type: OrderKind;
  data: { userInfo: MemberRecord; flag: Flag; userId?: string };
}

/** The members' list asks for something that concerns the whole class. */
export type ClassRequest =
  | { type: 'REFRESH_USERS' | 'EXPORT_USERS' | 'GET_ONLINE_USERS_NUMBER'; data?: undefined }
  | { type: 'ALLOW_ALTER_NICKNAME'; data: { newStatus: Flag } }
  | { type: 'UPDATE_NICKNAME'; data: { userId: string; newNickname: string } }
  | {
      type: 'SYNC_CAROUSEL_STATE';
      data: { isOpenCarousel: boolean; carouselMode: number; seconds: number };
    };

/** The server's record of who is online. */
interface OnlineCount {
  online_user_num: number;
  list: string[];
  online_gray?: Flag;
}

/** A toast that another window shows: text only. */
export interface RelayedToast {
  type?: string;
  message?: string;
  duration?: number;
}

interface ShareWindowRequest {
  mode?: string;
  from?: OpenWindowFrom;
  bounds?: { x: number; y: number };
  boundsFollowBigClass?: boolean;
}

type Initialized = [data: InitialDataRequest | InitialData];

declare module '@foundation/bridge/page-messages' {
  interface MessagesBetweenPages {
    'member-list-initialized': Initialized;
    'interaction-initialized': Initialized;
    'screen-share-status-bar-initialized': Initialized;
    'screen-share-window-select-initialized': Initialized;
    'resend-init-data': [];

    /* Out: commits. Back: requests. */
    'user-module-update': [change: MirroredCommit | MemberRequest];
    'global-module-update': [change: MirroredCommit | ClassRequest];
    'text-message-update': [change: MirroredCommit];
    'auth-module-update': [change: MirroredCommit];
    'personal-user-info-update': [change: MirroredCommit];
    'screen-share-module-update': [change: MirroredCommit];
    'global-module': [change: MirroredCommit];
    'interaction-module-update': [request: DiscussionRequest];
    'bigClass-sensors-log': [event: { eventName: AnalyticsEventName; pageButton: string }];

    /** False: the list could not be brought up to date. */
    REFRESH_USERS: [isDone: boolean];
    GET_ONLINE_USERS_NUMBER: [answer: OnlineCount];

    /** The discussion was hidden from its own side, or shown or hidden by the status bar. */
    'interaction-hide': [isShown?: boolean];
    'start-screen-share': [data: { time?: number; mode?: string }];
    'resume-screen-capture': [];
    /** The members' list was hidden from its own side. */
    'member-list-hide': [];
    /** Whether the class window is to be seen while its user shares. */
    'big-class-hide': [isVisible: boolean];
    'trtc-callback': [{ type: string; reason: number }];
    'on-statistics': [{ latency: number; loss: number; systemCpu: number }];
    'passive-exit': [];
    'on-toast': [toast: RelayedToast];
    'class-delay-tip': [
      | {
          type: 'confirm';
          data: {
            title: string;
            confirmText: string;
            confirmTip?: string;
            cancelText: string;
            times: number;
          };
        }
      | { type: 'response'; data: boolean },
    ];
    'class-delay-callback': [answer: boolean | number];
    'hand-up-callback': [{ flag: boolean; userId: string }];
    /** Raised hands stay up while the pointer is where they are shown. */
    'hold-hands': [isHeld: boolean];
    'shared-app-hidden': [{ hidden: boolean }];
    'shared-app-closed': [{ closed: boolean }];
    'on-refresh': [];

    'get-screen-list': [sources?: ScreenSource[]];
    'get-screen-list-failed': [];
    'confirm-share': [{ selectScreenId: string; isShareSound: boolean; tabType: string }];
    'reject-share': [{ selectScreenId?: string; isShareSound?: boolean; tabType?: string }];
    'window-select-show': [request?: ShareWindowRequest];
    'window-select-hide': [request?: ShareWindowRequest];
    'is-share-sound': [flag: boolean];
    'abnormal-situation': [situation: 'window-disabled'];

    /* Between the class and the window that records it; also `shareRecord` of the main process. */
    canUseShareRecord: [answer: RecordingAnswer<'canUseShareRecord'>];
    needToInstallShareRecordPlugin: [answer: RecordingAnswer<'needToInstallShareRecordPlugin'>];
    macAudio: [answer: RecordingAnswer<'macAudio'>];
    recordingSpace: [answer: RecordingAnswer<'recordingSpace'>];
  }
}
