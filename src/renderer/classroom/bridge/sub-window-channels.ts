/** Channels between the big class and its sub-windows. */
export const SubWindowChannels = {
  /** A sub-window asks for its first data; the answer comes on the same channel. */
  initialized: {
    memberList: 'member-list-initialized',
    interaction: 'interaction-initialized',
    statusBar: 'screen-share-status-bar-initialized',
    windowSelect: 'screen-share-window-select-initialized',
  },
  /** Out: commits of the store. Back: requests. */
  storeChanges: {
    user: 'user-module-update',
    textMessage: 'text-message-update',
    auth: 'auth-module-update',
    interaction: 'interaction-module-update',
    classGlobal: 'global-module-update',
    personalUserInfo: 'personal-user-info-update',
    screenShare: 'screen-share-module-update',
    global: 'global-module',
  },
  resendInitData: 'resend-init-data',
  sensorsLog: 'bigClass-sensors-log',
  screenShare: {
    quit: 'quit-screen-share',
    start: 'start-screen-share',
    resumeCapture: 'resume-screen-capture',
    interactionHide: 'interaction-hide',
    memberListHide: 'member-list-hide',
    bigClassHide: 'big-class-hide',
    trtcCallback: 'trtc-callback',
  },
  statusBar: {
    statistics: 'on-statistics',
    passiveExit: 'passive-exit',
    toast: 'on-toast',
    classDelayTip: 'class-delay-tip',
    classDelayCallback: 'class-delay-callback',
    handUpCallback: 'hand-up-callback',
    sharedAppHidden: 'shared-app-hidden',
    sharedAppClosed: 'shared-app-closed',
    refresh: 'on-refresh',
  },
  windowSelect: {
    getScreenList: 'get-screen-list',
    getScreenListFailed: 'get-screen-list-failed',
    confirmShare: 'confirm-share',
    rejectShare: 'reject-share',
    toggle: 'window-select-toggle',
    show: 'window-select-show',
    hide: 'window-select-hide',
    isShareSound: 'is-share-sound',
    abnormalSituation: 'abnormal-situation',
  },
} as const;

/** Who opened the window-select window. */
export const OpenWindowFrom = {
  leftBar: 'LeftBar',
  statusBar: 'StatusBar',
  multiShare: 'MultiShare',
} as const;
/**
 * The union of the constant's values, `'LeftBar' | 'StatusBar' | 'MultiShare'`: `keyof typeof`
 * gives the keys, and indexing by them gives what they hold. This needs the `as const` above,
 * without which each value would widen to `string` and the type would accept any text. A new
 * opener added to the constant joins the type by itself. Type and constant can share the name
 * because TypeScript keeps types and values apart. `open-window-from.ts` declares the same pair,
 * and `index.ts` and `class-page-messages.ts` take it from there, so a value changed only here
 * doesn't reach the `from` of a share window request.
 */
export type OpenWindowFrom = (typeof OpenWindowFrom)[keyof typeof OpenWindowFrom];
