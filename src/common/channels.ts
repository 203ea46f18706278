import type { CreateChannel, PageName, SubWindowName } from './pages';
import type { Bounds, DisplayInfo, Placement, Size } from './geometry';
import type { RecordingAnswer, RecordingCommand } from './recording-messages';
import type { RemoteInput } from './remote-control';
import type { SettingsRecord } from './settings';

/**
 * The one table of channels between pages and the main process. Spellings are wire names that older
 * pages rely on, misspelt ones included.
 */

export type LogLevel = 'error' | 'warn' | 'info' | 'verbose' | 'debug' | 'silly';
export type CloseType = 'close' | 'reload' | 'initFail' | 'hide';
export type WindowQuestion = 'isFullScreen' | 'isMaximized' | 'isMinimized' | 'isVisible' | 'isAlwaysOnTop';

export type SubWindowChange = 'show' | 'hide' | 'toggle';

/** A plain window operation: page name and the operation's arguments. */
export interface WindowOperation {
  name: PageName;
  args?: [flag?: boolean];
}

export interface LogArchiveRequest {
  /** Milliseconds; names the archive and ends the span of days. */
  timeStamp: number | string;
  id?: string;
  originType?: number;
  type?: 'autoReport' | string;
  userId?: string;
  /** Days before the time stamp's day; 7 when absent. */
  day?: number;
}

export interface LocalConfig {
  environment: 'current' | 'test' | 'inside';
  debug: boolean;
  isOpenRecordClg: boolean;
  isOpenStudyLog: boolean;
  entranceGrayId: string;
  isOpenLog: boolean;
  /** The cloud behind rooms and drive: a name of the foundation's table of clouds. */
  cloud: string;
  /** Address of the platform this client was started against; set by the start, never in the file. */
  platform: string;
}

/** Page → main without an answer: channel → values. */
export type MessagesToMain = {
  [Channel in CreateChannel]: [opener?: 'entrance' | 'bigClass' | Placement];
} & {
  close: [{ name: PageName; type?: CloseType }];
  closeClient: [];
  reboot: [];
  /** Whether the server still lacks pieces of a recorded class. */
  recordingUpload: [isRunning: boolean];
  resizeWindow: [page: PageName, kind: 'big' | 'normal'];
  minimize: [WindowOperation];
  restore: [WindowOperation];
  maximize: [WindowOperation];
  unmaximize: [WindowOperation];
  setFullScreen: [WindowOperation];
  setAlwaysOnTop: [WindowOperation];
  alwaysOnTopWindow: [{ key: PageName; flag: boolean }];
  /** Places count from the corner of the screen that the page is on, here and below. */
  displayWindow: [page: PageName, show: boolean, bounds?: Partial<Bounds> | null];
  bigClassDisplayWindow: [page: SubWindowName, options: { type?: SubWindowChange; data?: Placement }];
  /** Discussion and members' list leave the class's page free, and come back as they were. */
  makeRoom: [isWanted: boolean];
  setWindowBounds: [{ windowName: PageName; bounds: Partial<Bounds> }];
  focusWindow: [page: PageName];
  theSetToolsBounds: [];
  'big-class-screen-share-start': [];
  'big-class-screen-share-quit': [];
  hidePublicClass: [];
  restorePubilcClass: [];
  closePublicClass: [type: 'close' | 'reload'];
  showImgViewer: [];
  closeImgViewer: [];
  'public-create-h5': [{ appId: string; aliveId: string; token: string; source: 'camera' | 'screenshare' }];
  'top-h5Preview': [flag: boolean];
  'close-h5Preview': [];
  open: [{ name: 'screenCapture'; type?: string }];
  capture: [{ type: 'init' | 'close'; targetWinName?: PageName }];
  /** The overlay has drawn its display's picture, or shows an error. */
  captureReady: [];
  /** The pointer came onto the overlay's display. */
  captureEntered: [];
  getCaptureData: [dataUrl: string];
  kickedOutTip: [];
  updatedAssistantTip: [];
  openExternal: [address: string];
  consoleLog: [{ cont: unknown; type?: string }];
  openDebugMenu: [];
  robot: [command: number, data?: RemoteInput];
  /** `robot` is obeyed only after true: while the user shares a whole screen and others may control it. */
  allowRemoteControl: [allowed: boolean];
  checkForUpdate: [feed: string];
  reportXLog: [LogArchiveRequest];
  storeSet: [Partial<SettingsRecord>];
  storeClear: [keys: string[]];
  /* Answered later on the sender's own channel. */
  saveImage: [dataUrl: string, stamp: string | number];
  saveImageGray: [dataUrl: string, stamp: string | number];
  saveOtherImage: [source: string, id: string | number];
  readFileAsync: [path: string, id: string | number];
  httpGet: [host: string, port: string | number, path: string, params: Record<string, unknown>, id: string];
  httpPost: [host: string, port: string | number, path: string, params: Record<string, unknown>, id: string];
};

/** Page → main, the page waits for the answer. */
export interface RequestsToMain {
  /** Without keys everything, like `storeGet`; both are kept by the page until `storeChanged`. */
  getLocalConfig: { values: [keys?: (keyof LocalConfig)[]]; answer: Partial<LocalConfig> };
  getLocale: { values: []; answer: string };
  getStaticFilePath: { values: [name: string, kind?: 'platformStatic']; answer: string };
  getStaticImg: {
    values: [name: string, kind?: 0 | 1 | 2];
    answer: string | { files: string[]; filePath: string };
  };
  getUserDir: { values: [kind?: number]; answer: string };
  customVirtualPath: { values: []; answer: string };
  windowInfo: { values: [page: PageName, question: WindowQuestion]; answer: boolean | undefined };
  AskScreenAccess: { values: []; answer: boolean };
  AskCameraAccess: { values: []; answer: boolean };
  AskSystemVersion: { values: []; answer: { version: string } | '' };
  removeFile: { values: [name: string, kind?: number]; answer: boolean };
  fileExistsSync: { values: [path: string]; answer: boolean };
  registerGetImgViewerId: { values: []; answer: number | undefined };
  storeGet: { values: []; answer: Partial<SettingsRecord> };
  systemInfo: { values: []; answer: SystemFigures };
  /** When the system has started, in milliseconds by its present clock. */
  systemStart: { values: []; answer: number };
  displays: { values: []; answer: DisplayInfo[] };
  captureSources: { values: []; answer: CaptureSource[] };
  /** Whether this machine can follow `robot`. */
  canBeControlled: { values: []; answer: boolean };
  /** Capture of the class window as JPEG; undefined when it has not changed since the last request, or is closed. */
  classPicture: {
    values: [largest: Size, evenUnchanged: boolean];
    answer: Uint8Array<ArrayBuffer> | undefined;
  };
  powerStart: { values: [kind: string]; answer: number };
  powerStop: { values: [id: number]; answer: void };
}

export interface SystemFigures {
  /** System type as Node names it: "Linux", "Darwin", "Windows_NT". */
  type: string;
  release: string;
  cpus: { model: string; speed: number; times: { idle: number; total: number } }[];
  totalMem: number;
  freeMem: number;
  /** KB; 0 where unknown. */
  swapTotal: number;
  swapFree: number;
  /** Share of one processor that the asking page uses, in percent. */
  pageCpu: number;
  mac: string;
}

export interface CaptureSource {
  id: string;
  display_id: string;
  name: string;
  /** 1 desktop, 0 application window. */
  type: 0 | 1;
  /** PNG or JPEG data address; "" without a picture. */
  thumbnail: string;
}

/** A display's picture at one moment, in its own pixels. */
export interface ScreenPicture {
  width: number;
  height: number;
  /** The lowest first; pages load them from these addresses. */
  parts: { x: number; y: number; address: string }[];
}

/** A picture of the message composer, copied to where it stays. */
export interface SavedPicture {
  /** "" for what is no picture. */
  path: string;
  /** Bytes; absent when it was there already. */
  size?: number;
  type: 'remote' | 'file' | 'base64' | 'others';
}

/** A sub-window that stands over the page of its room, in pixels of that page. */
export interface WindowAbove extends Bounds {
  name: SubWindowName;
}

/** Main → page: channel → values. */
export interface MessagesToPages {
  bigClassClose: [];
  publicClassClose: [];
  fullScreen: [flag?: boolean];
  focus: [flag: boolean];
  'change-window-status': [status: 'restore' | 'minimize' | 'show' | 'hide'];
  bigClassSubWinCreated: [page: SubWindowName];
  /** All that can be seen now: told when one is shown, hidden, moved or closed. */
  windowsAbove: [windows: WindowAbove[]];
  boardDownloadFinished: [{ state: string; fileName: string }];
  openScreenCapture: [];
  getCaptureData: [dataUrl: string];
  /** Whether a screenshot that nobody had asked for has become a file. */
  captureSaved: [isSaved: boolean];
  /** The big class's window gets another size; `screen-share` tells when it has it. */
  sizeChanges: [];
  screenCaptureAuthFailed: [];
  /** The displays are free again, whatever became of the screenshot. */
  captureEnded: [];
  'screen-share': [flag: boolean];
  'quit-screen-share': [];
  'switch-record-Window': [];
  reloadRoom: [];
  reload: [];
  'auto-report': [];
  CaptureHide: [];
  kickedOutTip: [];
  updatedAssistantTip: [];
  /** The key store has given the login after the entrance was opened. */
  loginFound: [token: string];
  becomeTeacherEnterLive: [{ result: { privateKey: string } }];
  updateDownloadProgress: [percent: number];
  updateError: [];
  readFileDone: [{ data: Uint8Array; id?: string; originType?: number }];
  autoReadFileDone: [{ data: Uint8Array; userId?: string }];
  /** Without a picture when the system took too long. */
  showCapture: [hasTarget: boolean, picture?: ScreenPicture];
  screenReload: [];
  /** The preview's page takes itself for one on a phone: it cannot know its system. */
  'load-h5-preview': [{ url: string; aliveId: string; isMac: boolean }];
  /** Address to which the students' page has navigated. */
  'h5-preview-loaded': [address: string];
  /** Settings or `config.json` are no longer what this page was last given. Told once, until it asks again. */
  storeChanged: [];
  /** The system's close button of a sub-window that never closes: run the page's own close icon. */
  closeRequest: [];
  shareRecord: [RecordingCommand | RecordingAnswer<'shareRecord'>];
  /* Answers to the page's own requests; false for a picture that could not be saved. */
  'async-save-image': [path: string | false];
  [answer: `async-save-image-${string}`]: [path: string | false];
  'save-input-area-img': [{ id: string | number; path: SavedPicture }];
  'read-input-area-img': [{ id: string | number; res: Uint8Array }];
}

export type MainChannel = keyof MessagesToMain;
export type RequestChannel = keyof RequestsToMain;
