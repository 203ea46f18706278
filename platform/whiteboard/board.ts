import { DEFAULT_FILE } from './wire';
import type { BoardSettings, FileInfo, TranscodedFile, Whiteboard } from './contract';
import { BoardCore } from './core';
import { Surface, type CursorImage } from './draw/surface';
import { BoardEventQueue, type BoardEventName, type BoardEvents, type ElementRecord } from './events';
import { isSlides, thumbnails } from './media/courseware';
import type { BoardFile } from './model/state';
import { addressHash, fitPicture } from './pictures';
import { takeSnapshot } from './snapshot';
import { Toolbox } from './toolbox';
import { BoardView } from './view';

const HISTORY_FAILED = 1001;
const DEFAULT_RATIO = '16:9';

function ratioOf(text: string): number {
  const [width = 0, height = 0] = text.split(':').map(Number);
  return width > 0 && height > 0 ? width / height : 16 / 9;
}

/** One board object for each room window. */
export class TEduBoard implements Whiteboard {
  static readonly WarningCode = {
    VIDEO_ALREADY_EXISTS: 7,
    TEDU_BOARD_WARNING_H5PPT_ALREADY_EXISTS: 8,
    TEDU_BOARD_WARNING_IMAGE_COURSEWARE_ALREADY_EXISTS: 9,
  } as const;

  private static readonly boards = new WeakMap<Element, TEduBoard>();

  private readonly events = new BoardEventQueue();
  private readonly surface: Surface;
  private readonly core: BoardCore;
  private readonly view: BoardView;
  private readonly toolbox: Toolbox;
  private ratio: string;
  private background = '';

  constructor(settings: BoardSettings) {
    const host = document.getElementById(settings.id);
    if (!host) throw new Error(`The board's element "${settings.id}" is not in the page`);
    TEduBoard.boards.get(host)?.destroy();
    TEduBoard.boards.set(host, this);

    this.surface = new Surface(host);
    this.core = new BoardCore(
      {
        server: settings.server,
        classId: settings.classId,
        appId: String(settings.sdkAppId),
        userId: settings.userId,
        signature: settings.userSig,
      },
      {
        onChanges: (changes, replayed) => this.view.reflect(changes, replayed),
        onRecord: (record) => this.events.emitNow('TEB_SYNCDATA', record),
        aspect: () => this.surface.aspect,
      },
    );
    this.view = new BoardView(this.core, this.surface, this.events);
    this.toolbox = new Toolbox(this.core, this.surface, settings.userId);
    this.ratio = settings.styleConfig?.config?.ratio ?? DEFAULT_RATIO;
    this.setRatio(this.ratio);
    this.setGlobalBackgroundColor(settings.styleConfig?.globalBackgroundColor ?? '#ffffff');
    this.view.showPage();
    this.events.emit('TEB_INIT');
    void this.join();
  }

  on<Name extends BoardEventName>(name: Name, listener: (...values: BoardEvents[Name]) => void): void {
    this.events.on(name, listener);
  }

  off<Name extends BoardEventName>(name: Name, listener: (...values: BoardEvents[Name]) => void): void {
    this.events.off(name, listener);
  }

  resize(): void {
    this.surface.resize();
  }

  refresh(): void {
    this.view.courseware.retry();
    this.view.media.retry();
    this.surface.canvases.reloadPictures();
    void this.join('TEB_REFRESH');
  }

  destroy(): void {
    this.toolbox.destroy();
    this.events.close();
    this.core.close();
    this.view.destroy();
    this.surface.destroy();
  }

  /** The history has one server of its own; there is nothing to fall back to. */
  addBackupDomain(): void {}

  addSyncData(record: unknown): void {
    this.core.take(record);
  }

  setDataSyncEnable(flag: boolean): void {
    this.core.dataSync = flag;
  }

  setSyncVideoStatusEnable(flag: boolean): void {
    this.view.media.videoSync = flag;
  }

  setSyncAudioStatusEnable(flag: boolean): void {
    this.view.media.audioSync = flag;
  }

  getCurrentFile(): string {
    return this.core.state.currentFile;
  }

  getFileInfo(fid: string): FileInfo | null {
    const file = this.core.state.files.get(fid);
    return file ? this.infoOf(file) : null;
  }

  getFileInfoList(): FileInfo[] {
    return [...this.core.state.files.values()].map((file) => this.infoOf(file));
  }

  getThumbnailImages(fid: string): string[] {
    const file = this.core.state.files.get(fid);
    return file ? thumbnails(file) : [];
  }

  addTranscodeFile({ title, url, pages }: TranscodedFile, needSwitch = true): string {
    const slides = isSlides(url);
    const fid = addressHash(url);
    if (this.core.state.files.has(fid)) {
      const { WarningCode } = TEduBoard;
      const code = slides
        ? WarningCode.TEDU_BOARD_WARNING_H5PPT_ALREADY_EXISTS
        : WarningCode.TEDU_BOARD_WARNING_IMAGE_COURSEWARE_ALREADY_EXISTS;
      this.events.emit('TEB_WARNING', code, fid);
      return fid;
    }
    const kind = slides ? 'slides' : 'document';
    this.core.act({ action: 201, fid, kind, title, url, pages: Math.max(1, Number(pages) || 1) });
    if (needSwitch) this.switchFile(fid);
    return fid;
  }

  addVideoFile(url: string): string {
    const fid = addressHash(url);
    if (this.core.state.files.has(fid)) {
      this.events.emit('TEB_WARNING', TEduBoard.WarningCode.VIDEO_ALREADY_EXISTS, fid);
      return fid;
    }
    const title = decodeURIComponent(url.split('?')[0]!.split('/').at(-1)!);
    this.core.act({ action: 201, fid, kind: 'video', title, url, pages: 1 });
    this.switchFile(fid);
    return fid;
  }

  deleteFile(fid: string): void {
    if (fid === DEFAULT_FILE || !this.core.state.files.has(fid)) return;
    this.toolbox.putDown();
    this.core.act({ action: 202, fid });
  }

  switchFile(fid: string, boardId?: string): void {
    const file = this.core.state.files.get(fid);
    if (file) this.show(file, boardId && file.pages.includes(boardId) ? boardId : file.currentPage);
  }

  getFileBoardList(fid: string): string[] {
    return [...(this.core.state.files.get(fid)?.pages ?? [])];
  }

  getBoardList(): string[] {
    return [...this.core.state.files.values()].flatMap(({ pages }) => pages);
  }

  getCurrentBoard(): string {
    return this.core.state.page().id;
  }

  gotoBoard(boardId: string): void {
    const page = this.core.state.pages.get(boardId);
    if (page) this.show(this.core.state.files.get(page.fileId)!, boardId);
  }

  prevBoard(): void {
    this.turn(-1);
  }

  nextBoard(): void {
    this.turn(1);
  }

  addBoard(): string {
    const { state } = this.core;
    const fid = state.file().kind === 'default' ? state.currentFile : DEFAULT_FILE;
    const id = this.core.newPageId();
    this.core.act({ action: 101, fid, id });
    this.gotoBoard(id);
    return id;
  }

  deleteBoard(boardId: string): void {
    const page = this.core.state.pages.get(boardId);
    if (!page) return;
    this.toolbox.putDown();
    this.core.act({ action: 102, fid: page.fileId, id: boardId });
  }

  prevStep(): void {
    this.step(-1);
  }

  nextStep(): void {
    this.step(1);
  }

  setDrawEnable(flag: boolean): void {
    if (!flag) this.toolbox.putDown();
    this.toolbox.drawEnabled = flag;
    this.toolbox.showCursor();
  }

  isDrawEnable(): boolean {
    return this.toolbox.drawEnabled;
  }

  setToolType(tool: number): void {
    this.toolbox.choose(tool);
  }

  getToolType(): number {
    return this.toolbox.current;
  }

  setLineStyle({ endArrow = 0 }: { endArrow?: number }): void {
    this.toolbox.lineArrow = endArrow === 2;
  }

  setBrushThin(thickness: number): void {
    this.toolbox.brush.thickness = thickness;
  }

  setBrushColor(color: string): void {
    this.toolbox.brush.color = color;
  }

  setTextSize(size: number): void {
    this.toolbox.text.size = size;
  }

  setTextColor(color: string): void {
    this.toolbox.text.color = color;
  }

  undo(): void {
    this.toolbox.putDown();
    this.core.undo();
  }

  redo(): void {
    this.core.redo();
  }

  clear(): void {
    this.toolbox.putDown();
    this.core.clear();
  }

  setAccessibleUsers(users?: string[]): void {
    this.toolbox.accessibleUsers = users && new Set(users);
  }

  setBoardScale(percent: number): void {
    this.toolbox.setZoom(percent);
  }

  getBoardScale(): number {
    return this.core.state.page().scale;
  }

  setScaleToolRatio(step: number): void {
    this.toolbox.zoomStep = step;
  }

  setRatio(ratio: string): void {
    this.ratio = ratio;
    this.surface.setRatio(ratioOf(ratio));
  }

  getRatio(): string {
    return this.ratio;
  }

  setGlobalBackgroundColor(color: string): void {
    this.background = color;
    this.setBackgroundColor(color);
  }

  getGlobalBackgroundColor(): string {
    return this.background;
  }

  setBackgroundColor(color: string): void {
    this.surface.background.style.background = color;
  }

  setCursor(tool: number, image: CursorImage): void {
    this.toolbox.setCursor(tool, image);
  }

  setZoomCursor(zoomIn: CursorImage): void {
    this.toolbox.setCursor(12, zoomIn);
  }

  setSystemCursorEnable(): void {
    this.toolbox.showCursor();
  }

  addImageElement(source: string | { data: File; userData?: unknown }): string {
    const id = this.core.newElementId();
    void this.addPicture(id, source, this.getCurrentBoard());
    return id;
  }

  addAudioElement(url: string): string {
    const id = this.core.newElementId();
    this.core.act({ action: 703, el: id, url });
    return id;
  }

  getElementList(boardId = this.getCurrentBoard()): ElementRecord[] {
    const elements = this.core.state.pages.get(boardId)?.elements ?? [];
    return [
      ...elements
        .filter(({ hidden }) => !hidden)
        .map((element) => ({
          elementId: element.id,
          url: element.kind === 'picture' ? element.url : '',
          type: element.kind === 'picture' ? 'image' : element.kind,
          boardId,
        })),
      ...[...this.core.state.music.keys()].map((id) => this.view.media.record(id)),
    ];
  }

  removeElement(elementId: string): void {
    if (this.core.state.music.has(elementId)) this.core.act({ action: 704, el: elementId });
    else if (this.core.state.elements.has(elementId)) this.core.act({ action: 7, els: [elementId] });
  }

  showVideoControl(flag: boolean): void {
    this.view.media.showControls(flag);
  }

  pauseVideo(): void {
    this.view.media.pauseVideo();
  }

  playAudio(id: string): void {
    void this.view.media.musicElement(id)?.play();
  }

  pauseAudio(id: string): void {
    this.view.media.musicElement(id)?.pause();
  }

  seekAudio(id: string, seconds: number): void {
    const element = this.view.media.musicElement(id);
    if (element) element.currentTime = seconds;
  }

  setAudioVolume(id: string, volume: number): void {
    const element = this.view.media.musicElement(id);
    if (element) element.volume = Math.min(1, Math.max(0, volume));
  }

  muteAudio(id: string, flag: boolean): void {
    const element = this.view.media.musicElement(id);
    if (element) element.muted = flag;
  }

  /** Pages of slides are pictures; they have no sound of their own. */
  muteSlideSound(): void {}

  snapshot(): void {
    const background = this.surface.background.style.background || 'transparent';
    this.events.emit('TEB_SNAPSHOT', { image: takeSnapshot(this.surface, this.view, background) });
  }

  /** Plain data of everything on the board, for comparing two clients. */
  getState(): unknown {
    const { files, pages, currentFile } = this.core.state;
    return {
      currentFile,
      files: [...files.values()].map(({ id, pages: boards, currentPage }) => ({ id, boards, currentPage })),
      boards: [...pages.values()].map(({ id, elements, scale, step }) => ({
        id,
        scale,
        step,
        elements: elements
          .filter(({ hidden }) => !hidden)
          .map((element) => ({
            id: element.id,
            box: element.box,
            points: element.kind === 'stroke' ? element.points : undefined,
          })),
      })),
    };
  }

  private async join(event?: 'TEB_REFRESH'): Promise<void> {
    try {
      await this.core.join();
    } catch (error) {
      this.events.emit('TEB_ERROR', HISTORY_FAILED, error instanceof Error ? error.message : String(error));
      return;
    }
    this.view.showPage();
    if (event) this.events.emit(event);
    this.events.emit('TEB_HISTROYDATA_SYNCCOMPLETED');
    if (this.core.state.file().kind === 'slides') this.view.tellStep();
  }

  private infoOf(file: BoardFile): FileInfo {
    const page = this.core.state.pages.get(file.currentPage);
    return {
      fid: file.id,
      title: file.title,
      downloadURL: file.url,
      currentPageIndex: Math.max(0, file.pages.indexOf(file.currentPage)),
      currentPageStep: page?.step ?? 0,
      pageCount: file.pages.length,
      slideStepData: file.pages.map((_, index) => file.steps[index] ?? 1),
      boardInfoList: file.pages.map((boardId) => ({ boardId })),
    };
  }

  /** Tells of the page even when it is shown already: callers free their locks on these events. */
  private show(file: BoardFile, boardId: string): void {
    const { state } = this.core;
    this.toolbox.putDown();
    const isShown = state.currentFile === file.id && file.currentPage === boardId;
    if (isShown) {
      this.view.tellShown(true);
      return;
    }
    this.core.act({ action: 401, toBoardId: boardId, fid: file.id });
    const page = state.page();
    if (page.step > 0) this.core.act({ action: 402, step: 0 });
  }

  private turn(by: 1 | -1): void {
    const file = this.core.state.file();
    const next = file.pages[file.pages.indexOf(file.currentPage) + by];
    if (next) this.show(file, next);
  }

  private step(by: 1 | -1): void {
    const { state } = this.core;
    const page = state.page();
    const next = page.step + by;
    if (next >= 0 && next < state.stepsOf(page)) this.core.act({ action: 402, step: next });
    else this.view.tellStep();
  }

  private async addPicture(
    id: string,
    source: string | { data: File; userData?: unknown },
    boardId: string,
  ): Promise<void> {
    try {
      const url =
        typeof source === 'string'
          ? source
          : await this.core.upload(source.data, (percent) => {
              if (percent < 1) this.events.emit('TEB_FILEUPLOADPROGRESS', { percent });
            });
      const box = await fitPicture(url, this.surface.aspect);
      this.core.act({ action: 5, el: id, url, ...box }, { boardId });
      this.core.remember({ back: [{ action: 7, els: [id] }], again: [{ action: 8, els: [id] }] });
    } catch (error) {
      this.events.emit('TEB_WARNING', 0, error instanceof Error ? error.message : String(error));
    } finally {
      // Also after a failure: a progress notice closes on it.
      if (typeof source !== 'string') this.events.emit('TEB_FILEUPLOADPROGRESS', { percent: 1 });
    }
  }
}
