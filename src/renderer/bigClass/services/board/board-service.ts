import { bigClassIpc } from '@classroom/bridge';
import { useRootStore, usePersonalInfoModule } from '@classroom/store';
import {
  BoardTools,
  chooseTool,
  DEFAULT_FILE,
  setPenStyle,
  showCursors,
  ZOOM_IN,
  ZOOM_OUT,
  type BoardCommand,
  type BoardRecord,
} from '@foundation/board';
import type { PenStyle, PenType } from '@foundation/board/pen-style';
import { ErrorTypes, reportError } from '@foundation/reports';
import { PEN_COLOURS } from '@foundation/utilities/colours';
import { isOwnRoleStaff } from '@foundation/constants';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import type { BoardEvents, FileInfo, TranscodedFile, Whiteboard } from '@platform/whiteboard';
import type { RoomOptions } from '../room-options';

export const BOARD_RATIO = '11:5';

const FIRST_PEN_WIDTH = 50;
const ZOOM_STEP = 25;
const TRANSPARENT = 'rgba(225, 225, 225, 0)';
const FILE_EXISTS = 7;
const PICTURE_TOO_LARGE = 10;

interface FileReport {
  fid: string;
  info: FileInfo | null;
  thumbUrls: string[];
  fileInfoList: FileInfo[];
}

interface BoardServiceEvents {
  initBoardError: [code: number, message: string];
  initFinished: [];
  gotoBoard: [boardId: string, fileId: string];
  fileChanged: [report: FileReport];
  switchFile: [];
  stepChanged: [{ currentStep: number; totalStep: number }];
  /** Percent. */
  uploadImgProgress: [percent: number];
  videoStatusChanged: BoardEvents['TEB_VIDEO_STATUS_CHANGED'];
  pptStatusChanged: BoardEvents['TEB_H5PPT_STATUS_CHANGED'];
  audioStatusChanged: BoardEvents['TEB_AUDIO_STATUS_CHANGED'];
  addElement: BoardEvents['TEB_ADDELEMENT'];
  /** Chosen by the board itself: for a picture that was added, or a board that was zoomed. */
  toolChange: [tool: number];
  boardDataUpdated: [record: BoardRecord];
  /* Told by `board-records.ts` a moment after the board took or gave a record. */
  boardSyncDataUpdated: [value: BoardRecord['value']];
  sendBoardSyncData: [value: BoardRecord['value']];
  /** A screenshot for the board. */
  getBoardCaptureData: [dataUrl: string];
}

/** `quorvoBoard`: the class's whiteboard with its start-up look, tools and files. */
export class BoardService extends TinyEventEmitter<BoardServiceEvents> {
  initFinished = false;
  /** Why the last picture hasn't been added. */
  isPictureTooLarge = false;
  private hasSyncOutput = false;
  /** Who waits for a picture of the board; it answers in the order of the questions. */
  private readonly snapshots: ((image: string) => void)[] = [];
  /** The user turned the page here: its change puts the board's ratio right. */
  private selfSwitchBoard = false;

  constructor(
    readonly board: Whiteboard,
    private readonly options: RoomOptions,
  ) {
    super();
    this.followBoard();
  }

  private followBoard(): void {
    const { board } = this;
    board.on('TEB_ERROR', (code, msg) => {
      reportError(ErrorTypes.WHITEBOARD, { code, msg });
      bigClassIpc.consoleLog(`白板错误----code: ${code}, message: ${msg}`);
      this.emit('initBoardError', code, msg);
    });
    board.on('TEB_WARNING', (code, msg) => {
      reportError(ErrorTypes.WHITEBOARD, { code, msg });
      if (code === FILE_EXISTS) this.switchFile(msg);
      if (code === PICTURE_TOO_LARGE) this.isPictureTooLarge = true;
    });
    board.on('TEB_GOTOBOARD', (boardId, fileId) => {
      if (this.selfSwitchBoard && board.getRatio() !== BOARD_RATIO && this.isStaff) {
        board.setRatio(BOARD_RATIO);
        this.selfSwitchBoard = false;
      }
      this.emit('gotoBoard', boardId, fileId);
    });
    board.on('TEB_INIT', () => this.start());
    board.on('TEB_HISTROYDATA_SYNCCOMPLETED', () => {
      this.reportFile();
      setTimeout(() => this.resize());
    });
    board.on('TEB_FILEUPLOADPROGRESS', ({ percent }) => this.emit('uploadImgProgress', percent * 100));
    board.on('TEB_ADDFILE', () => this.reportFile());
    board.on('TEB_SWITCHFILE', () => {
      this.reportFile();
      this.emit('switchFile');
    });
    board.on('TEB_GOTOSTEP', (currentStep, totalStep) =>
      this.emit('stepChanged', { currentStep, totalStep }),
    );
    board.on('TEB_SNAPSHOT', ({ image }) => this.snapshots.shift()?.(image));
    board.on('TEB_VIDEO_STATUS_CHANGED', (record) => this.emit('videoStatusChanged', record));
    board.on('TEB_H5PPT_STATUS_CHANGED', (status, file) => this.emit('pptStatusChanged', status, file));
    board.on('TEB_AUDIO_STATUS_CHANGED', (record) => this.emit('audioStatusChanged', record));
    board.on('TEB_ADDELEMENT', (element) => this.emit('addElement', element));
  }

  private get isStaff(): boolean {
    return isOwnRoleStaff(this.options.role);
  }

  /** The look and tools that every board of a class begins with. Rights are given later. */
  private start(): void {
    const { board } = this;
    board.setDrawEnable(false);
    if (this.isStaff) board.setGlobalBackgroundColor(TRANSPARENT);
    board.setBrushThin(FIRST_PEN_WIDTH);
    board.setTextColor(PEN_COLOURS.red);
    board.setBrushColor(PEN_COLOURS.red);
    board.setZoomCursor(ZOOM_IN, ZOOM_OUT);
    board.setScaleToolRatio(ZOOM_STEP);
    board.setSystemCursorEnable(true);
    showCursors(this.board);
    // A student's eraser takes away what he drew himself.
    board.setAccessibleUsers(this.isStaff ? undefined : [usePersonalInfoModule().getSelfUserId]);
    if (!useRootStore().inClass) {
      board.setSyncVideoStatusEnable(false);
      board.setSyncAudioStatusEnable(false);
    }
    this.initFinished = true;
    this.emit('initFinished');
  }

  /** From now on what is drawn here is told. Once is enough, however often the group is joined. */
  update(): void {
    if (this.hasSyncOutput) return;
    this.hasSyncOutput = true;
    this.board.on('TEB_SYNCDATA', (record) => this.emit('boardDataUpdated', record as BoardRecord));
  }

  private reportFile(): void {
    if (!this.initFinished) return;
    const fid = this.getCurrentFile();
    this.emit('fileChanged', {
      fid,
      info: this.getFileInfo(fid),
      thumbUrls: this.board.getThumbnailImages(fid),
      fileInfoList: this.getFileInfoList(),
    });
  }

  /* Files and pages */

  getCurrentFile = () => this.board.getCurrentFile();
  getFID = () => this.board.getCurrentFile();
  getFileInfo = (fileId: string) => this.board.getFileInfo(fileId);

  getFileInfoList(): FileInfo[] {
    return this.board.getFileInfoList().filter(({ fid }) => fid !== DEFAULT_FILE);
  }

  addCourseWare(file: TranscodedFile): string {
    return this.board.addTranscodeFile(file);
  }

  addVideoFile(address: string): string {
    return this.board.addVideoFile(address);
  }

  deleteFile(fileId: string): void {
    this.board.deleteFile(fileId);
    this.reportFile();
  }

  switchFile(fileId: string = DEFAULT_FILE): void {
    this.board.switchFile(fileId);
  }

  addBoard = () => this.board.addBoard();
  deleteBoard = (boardId: string) => this.board.deleteBoard(boardId);

  /** To a page of the current file, counted from 0. */
  chooseFile(index: number): void {
    this.selfSwitchBoard = true;
    const boardId = this.board.getFileBoardList(this.getCurrentFile())[index];
    if (boardId) this.board.gotoBoard(boardId);
  }

  toggleSelfSwitchBoard(flag: boolean): void {
    this.selfSwitchBoard = flag;
  }

  resize(): void {
    this.board.resize();
  }

  /* Tools and drawing */

  setType(type: PenType | BoardCommand): void {
    chooseTool(this.board, type);
    if (type === BoardTools.pen) this.emit('toolChange', type);
  }

  setStyle(style: PenStyle): void {
    setPenStyle(this.board, style);
  }

  /** Ends typing before something else takes the board. */
  setFakeType(): void {
    if (this.board.getToolType() === BoardTools.text) this.board.setToolType(BoardTools.select);
  }

  setDrawEnable(enable: boolean, showVideoControl: boolean): void {
    this.board.setDrawEnable(enable);
    this.board.showVideoControl(showVideoControl);
    showCursors(this.board);
  }

  setBoardScale(percent: number): void {
    this.board.setBoardScale(percent);
    if (percent > 100) this.changeTool(BoardTools.zoom);
  }

  getBoardScale = () => this.board.getBoardScale();

  private changeTool(tool: number): void {
    this.board.setToolType(tool);
    this.emit('toolChange', tool);
  }

  /* Elements */

  /** By its address, or a file that the board uploads. */
  addImage(image: string | File | undefined): void {
    if (!image) return;
    this.isPictureTooLarge = false;
    this.board.addImageElement(typeof image === 'string' ? image : { data: image, userData: 'image' });
    this.changeTool(BoardTools.select);
  }

  addMusic = (address: string) => this.board.addAudioElement(address);
  getElementList = (boardId?: string) => this.board.getElementList(boardId);

  /** A data address; empty when there is no picture. */
  snapshot(): Promise<string> {
    return new Promise((resolve) => {
      this.snapshots.push(resolve);
      this.board.snapshot();
    });
  }

  /** Leaves an empty board behind. */
  classOver(): void {
    localStorage.removeItem('boardAuthAll');
    localStorage.removeItem('micAuthAll');
    for (const { fid } of this.getFileInfoList()) this.deleteFile(fid);
    this.board.clear();
  }

  destroy(): void {
    this.board.destroy();
    for (const answer of this.snapshots.splice(0)) answer('');
  }
}
