import type { CursorImage } from './draw/surface';
import type { BoardEventName, BoardEvents } from './events';

/** Interface of a whiteboard; an adapter for a cloud's own component can implement it too. */

export interface BoardSettings {
  /** Id of the container element. */
  id: string;
  /** Digits only. */
  classId: string;
  sdkAppId: number;
  userId: string;
  userSig: string;
  /** Gives a new signature when the server no longer accepts the last one. */
  renewSign?(): Promise<string>;
  styleConfig?: { globalBackgroundColor?: string; config?: { ratio?: string } };
  /** Server that keeps the history: "http://127.0.0.1:1234". */
  server: string;
  /** Milliseconds between the messages of a growing stroke; by default about one animation frame. */
  strokeInterval?: number;
  /** Tells screen readers which page of a document the board shows. */
  nameOfPage?: (page: number, count: number) => string;
  /**
   * Controls the board's video in place of the browser's own buttons: called with its element while this user
   * may play it, and with nothing otherwise.
   */
  onVideoControl?: (video: HTMLVideoElement | undefined) => void;
}

export interface FileInfo {
  fid: string;
  title: string;
  downloadURL: string;
  currentPageIndex: number;
  currentPageStep: number;
  pageCount: number;
  slideStepData: number[];
  boardInfoList: { boardId: string }[];
}

export interface TranscodedFile {
  title: string;
  resolution: string;
  url: string;
  pages: number;
}

export interface TranscodeOptions {
  /** Returned with each progress event. */
  userData?: unknown;
  minResolution?: string;
  isStaticPPT?: boolean;
  thumbnailResolution?: string;
}

export interface Whiteboard {
  /** Holds the players of films and music: their sound is taken from here for the recording. */
  readonly players: HTMLElement;

  on<Name extends BoardEventName>(name: Name, listener: (...values: BoardEvents[Name]) => void): void;
  off<Name extends BoardEventName>(name: Name, listener: (...values: BoardEvents[Name]) => void): void;

  resize(): void;
  refresh(): void;
  destroy(): void;
  addBackupDomain(host: string, backup: string, priority: number): void;

  addSyncData(record: unknown): void;
  /** Some seconds later what he drew last is gone, unless the history has it. */
  memberLeft(userId: string): void;
  setDataSyncEnable(flag: boolean): void;
  setSyncVideoStatusEnable(flag: boolean): void;
  setSyncAudioStatusEnable(flag: boolean): void;

  getCurrentFile(): string;
  getFileInfo(fid: string): FileInfo | null;
  getFileInfoList(): FileInfo[];
  getThumbnailImages(fid: string): string[];
  addTranscodeFile(file: TranscodedFile, needSwitch?: boolean): string;
  addVideoFile(url: string): string;
  deleteFile(fid: string): void;
  switchFile(fid: string, boardId?: string): void;
  transcodeFile(file: File, options?: TranscodeOptions): void;

  getFileBoardList(fid: string): string[];
  getBoardList(): string[];
  getCurrentBoard(): string;
  gotoBoard(boardId: string): void;
  prevBoard(): void;
  nextBoard(): void;
  addBoard(): string;
  deleteBoard(boardId: string): void;
  prevStep(): void;
  nextStep(): void;

  setDrawEnable(flag: boolean): void;
  isDrawEnable(): boolean;
  setToolType(tool: number): void;
  getToolType(): number;
  setLineStyle(style: { endArrow?: number }): void;
  setBrushThin(thickness: number): void;
  setBrushColor(color: string): void;
  setTextSize(size: number): void;
  setTextColor(color: string): void;
  undo(): void;
  redo(): void;
  clear(): void;
  /** Owners whose elements this user may erase, move and select; by default all. */
  setAccessibleUsers(users?: string[]): void;

  setBoardScale(percent: number): void;
  getBoardScale(): number;
  setScaleToolRatio(step: number): void;
  /** A point of the board (0 to 10000 across) within its element, in pixels; zoom counts. */
  placeOf(point: { x: number; y: number }): { x: number; y: number };
  setRatio(ratio: string): void;
  getRatio(): string;
  setGlobalBackgroundColor(color: string): void;
  getGlobalBackgroundColor(): string;
  setBackgroundColor(color: string): void;
  setCursor(tool: number, image: CursorImage): void;
  setZoomCursor(zoomIn: CursorImage, zoomOut: CursorImage): void;
  setSystemCursorEnable(flag: boolean): void;

  addImageElement(source: string | { data: File; userData?: unknown }): string;
  addAudioElement(url: string): string;
  getElementList(boardId?: string): { elementId: string; url: string; type: string; boardId: string }[];
  removeElement(elementId: string): void;

  showVideoControl(flag: boolean): void;
  pauseVideo(): void;
  playAudio(id: string): void;
  pauseAudio(id: string): void;
  seekAudio(id: string, seconds: number): void;
  setAudioVolume(id: string, volume: number): void;
  muteAudio(id: string, flag: boolean): void;
  muteSlideSound(): void;

  snapshot(): void;
}
