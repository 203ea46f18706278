import { shallowReactive } from 'vue';
import { DEFAULT_FILE, settlesOnBoard, ZOOM_IN, ZOOM_OUT } from '@foundation/board';
import type { Cloud } from '@foundation/cloud';
import { publicClassReport } from '@foundation/reports';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import type { Whiteboard } from '@platform/whiteboard';
import { publicClassIpc } from '../../bridge';
import { BoardStates } from '../../constants/streams';
import { BOARD_RETRY_MS } from '../../constants/times';
import { useStatusBarModule } from '../../store';
import type { LiveErrorReports } from '../reports/error-reports';
import type { AvService, BoardService, ImService, LiveBoardEvents, ShownPage } from '../contract';
import type { RoomOptions } from '../room-options';

const BACKGROUND = '#18191F';
/** The viewers' picture has this shape, too. */
const RATIO = '16:9';
const ZOOM_STEP = 20;
/** Of a document's page. */
const PageStates = { loading: 1, loaded: 2 } as const;
/** How its states are reported; slides and pictures count them differently. */
const PAGE_REPORTS: Record<'ppt' | 'pdf', Record<number, string>> = {
  ppt: {
    1: 'ppt_start_load',
    2: 'ppt_load_finished',
    3: 'ppt_load_cancel',
    4: 'ppt_load_timeout',
    5: 'ppt_load_error',
    6: 'ppt_runtime_error',
    7: 'ppt_transcode_timeout',
  },
  pdf: {
    1: 'pdf_start_load',
    2: 'pdf_load_finished',
    3: 'pdf_load_abort',
    4: 'pdf_load_error',
    5: 'pdf_load_timeout',
    6: 'pdf_load_cancel',
  },
};
/** Failures that another try may mend; the others are no failures of the page. */
const PAGE_FAILURES = { ppt: [4, 5, 6], pdf: [4, 5] };
const REPORTED_EVENTS = [
  'TEB_GOTOBOARD',
  'TEB_SWITCHFILE',
  'TEB_ADDBOARD',
  'TEB_DELETEBOARD',
  'TEB_ADDTRANSCODEFILE',
  'TEB_DELETEFILE',
] as const;
const MOST_REPEATS = 3;

interface Neighbours {
  quorvoTim: ImService;
  quorvoTrtc: Pick<AvService, 'on'>;
  quorvoErrorReport: Pick<LiveErrorReports, 'listener'>;
  readonly roomOptions: RoomOptions;
  renewSignature(): Promise<string>;
}

/**
 * The live's whiteboard: one for all entries into the room. One that has failed gives way to the next; whoever
 * uses this service notices nothing of that.
 */
export class LiveBoardService extends TinyEventEmitter<LiveBoardEvents> implements BoardService {
  board: Whiteboard | null = null;
  readonly shown = shallowReactive<ShownPage>({
    fileId: DEFAULT_FILE,
    pages: [],
    index: 0,
    step: 0,
    stepCount: 1,
    scale: 100,
    state: 'loaded',
    whiteboards: [],
  });
  private place: HTMLElement | undefined;
  private watchdog: ReturnType<typeof setTimeout> | undefined;
  /** Counts the boards: what an older one still says is not heard. */
  private current = 0;
  /** Of the shown page, in a row. */
  private failures = 0;

  constructor(
    private readonly cloud: Pick<Cloud, 'createBoard'>,
    private readonly services: Neighbours,
  ) {
    super();
    const { quorvoTim, quorvoTrtc } = services;
    quorvoTim.on('txIm-enter-room', () => this.enter());
    quorvoTim.on('boardSyncDataReceived', (record) => {
      this.board?.addSyncData(record);
      this.readScale();
    });
    quorvoTrtc.on('onRemoteUserLeaveRoom', ({ uid }) => this.board?.memberLeft(uid));
  }

  /* Life */

  open(place: HTMLElement): void {
    this.place = place;
    if (this.services.quorvoTim.status === 'joined') this.enter();
  }

  /** Later entries only fetch what was missed. */
  private enter(): void {
    if (this.board) this.board.refresh();
    else void this.create();
  }

  async retry(): Promise<void> {
    useStatusBarModule().setBoardState('retry');
    await this.create();
  }

  private async create(): Promise<void> {
    if (!this.place) return;
    this.close();
    const number = (this.current += 1);
    this.watchdog = setTimeout(() => {
      const bar = useStatusBarModule();
      if (bar.boardState !== BoardStates.success) bar.setBoardState('fail');
    }, BOARD_RETRY_MS);
    const { roomId, userId, sdkInfo } = this.services.roomOptions;
    try {
      const board = await this.cloud.createBoard({
        id: this.place.id,
        classId: roomId,
        userId,
        ...sdkInfo,
        renewSign: () => this.services.renewSignature(),
        styleConfig: { globalBackgroundColor: BACKGROUND, config: { ratio: RATIO } },
      });
      if (number !== this.current) return board.destroy();
      this.board = board;
      this.follow(board);
    } catch (error) {
      if (number === this.current) this.fail({ msg: String(error) });
    }
  }

  private close(): void {
    clearTimeout(this.watchdog);
    this.board?.destroy();
    this.board = null;
  }

  private fail(content: { code?: number; msg: string }): void {
    publicClassReport({ key: 'board_init_failure', topic: 'startLive:whiteboard', content });
    this.close();
    useStatusBarModule().setBoardState('fail');
    this.emit('initBoardFail');
  }

  refresh(reason: string): void {
    if (this.shown.state === 'failed') this.shown.state = 'loading';
    publicClassReport({ key: 'whiteboard_refresh', topic: 'alive:whiteboard', content: reason });
    this.board?.refresh();
  }

  /* Events of the board */

  private follow(board: Whiteboard): void {
    const read = () => this.read(board);
    for (const name of REPORTED_EVENTS) board.on(name, this.services.quorvoErrorReport.listener(name));
    board.on('TEB_INIT', () => {
      board.setZoomCursor(ZOOM_IN, ZOOM_OUT);
      board.setScaleToolRatio(ZOOM_STEP);
      this.emit('boardInitFinished');
    });
    board.on('TEB_HISTROYDATA_SYNCCOMPLETED', () => {
      clearTimeout(this.watchdog);
      read();
      const bar = useStatusBarModule();
      if (bar.boardState === BoardStates.success) return;
      publicClassReport({ key: 'board_init_success', topic: 'startLive:whiteboard' });
      bar.setBoardState('success');
    });
    board.on('TEB_ERROR', (code, msg) => this.fail({ code, msg }));
    board.on('TEB_SYNCDATA', (record) => {
      this.readScale();
      // The server's history has it, too: a record that is lost on its way comes from there.
      this.services.quorvoTim.sendBoardInfo(record).catch(publicClassIpc.logFailure);
    });
    board.on('TEB_GOTOBOARD', () => {
      // A document's page tells after this that it loads.
      this.shown.state = 'loaded';
      this.failures = 0;
      read();
      this.emit('gotoBoard');
    });
    board.on('TEB_GOTOSTEP', () => {
      read();
      this.emit('stepChanged');
    });
    board.on('TEB_ADDBOARD', read);
    board.on('TEB_DELETEBOARD', read);
    board.on('TEB_SWITCHFILE', read);
    board.on('TEB_DELETEFILE', read);
    board.on('TEB_ADDTRANSCODEFILE', read);
    board.on('TEB_H5PPT_STATUS_CHANGED', (status, { fid }) => this.followPage('ppt', status, fid));
    board.on('TEB_IMAGE_STATUS_CHANGED', (status, { fid }) => this.followPage('pdf', status, fid));
  }

  private read(board: Whiteboard): void {
    const fileId = board.getCurrentFile();
    const info = board.getFileInfo(fileId);
    if (!info) return;
    Object.assign(this.shown, {
      fileId,
      pages: info.boardInfoList.map(({ boardId }) => boardId),
      index: info.currentPageIndex,
      step: info.currentPageStep,
      stepCount: info.slideStepData[info.currentPageIndex] ?? 1,
      scale: board.getBoardScale(),
      whiteboards: board.getFileBoardList(DEFAULT_FILE),
    } satisfies Partial<ShownPage>);
  }

  /** A page that fails is loaded again by itself; then the user decides. */
  private followPage(kind: 'ppt' | 'pdf', status: number, fid: string): void {
    if (fid !== this.shown.fileId) return;
    const content = { status, fid };
    publicClassReport({ key: PAGE_REPORTS[kind][status], topic: 'alive:whiteboard', content });
    if (status === PageStates.loading) this.shown.state = 'loading';
    else if (status === PageStates.loaded) {
      this.shown.state = 'loaded';
      this.failures = 0;
    } else if (PAGE_FAILURES[kind].includes(status)) {
      this.failures += 1;
      if (this.failures <= MOST_REPEATS) this.refresh(`on_${kind}_error`);
      else this.shown.state = 'failed';
    }
  }

  /* Pages */

  /** Waits for a file that another teacher has just opened. False: it doesn't come. */
  async has(fileId: string): Promise<boolean> {
    const { board } = this;
    if (!board) return false;
    return settlesOnBoard(board, ({ files }) => files.some(({ fid }) => fid === fileId));
  }

  /** To a page of a file, counted from 0. */
  showPage(fileId: string, index: number): void {
    const { board } = this;
    const page = board?.getFileBoardList(fileId)[index];
    if (!board || !page) return;
    if (board.getCurrentFile() === fileId) board.gotoBoard(page);
    else board.switchFile(fileId, page);
  }

  addPage(): string {
    // A new page belongs to the file that is shown.
    if (this.board?.getCurrentFile() !== DEFAULT_FILE) this.board?.switchFile(DEFAULT_FILE);
    return this.board?.addBoard() ?? '';
  }

  setScale(percent: number): void {
    this.board?.setBoardScale(percent);
    this.readScale();
  }

  /** Colleagues and the zoom tool change it, too. */
  private readScale(): void {
    this.shown.scale = this.board?.getBoardScale() ?? 100;
  }
}
