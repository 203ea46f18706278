/*
 * Builds one whiteboard inside a page element and turns the calls of the surrounding program into
 * work for the parts it creates: core, surface, view, toolbox, files and event queue. Local
 * actions go to the core, and the changes the core reports come back through a callback that has
 * the view reflect them. Results that take time, such as the joining of the history or a snapshot,
 * reach the caller as events rather than as return values. The constructor creates the parts in
 * order of dependence and then starts the first join. After destroy the object is finished, and a
 * new board has to be constructed.
 */
import type { BoardSettings, TranscodedFile, TranscodeOptions, Whiteboard } from './contract';
import { BoardCore } from './core';
import { transcodeDocument } from './documents';
import { Surface, type CursorImage } from './draw/surface';
import { BoardEventQueue, type BoardEventName, type BoardEvents, type ElementRecord } from './events';
import { BoardFiles, WarningCode } from './files';
import { addPicture, type PictureSource } from './pictures';
import { takeSnapshot } from './snapshot';
import { HistoryRefusal } from './sync/history';
import { removal } from './sync/undo';
import { Toolbox } from './toolbox';
import { BoardView } from './view';
import type { Point } from './wire';

/**
 * Fallback codes for TEB_ERROR: 1001 when joining fails without a code of its own, 1002 when the
 * core reports a refusal without one.
 */
const HISTORY_FAILED = 1001;
const HISTORY_REFUSED = 1002;
const DEFAULT_RATIO = '16:9';

/**
 * Gives width divided by height: "4:3" becomes 1.333. A missing part counts as 0 and text that is
 * no number becomes NaN; both fail the comparison with 0, so "16" or "wide" yields 16 / 9 instead
 * of a division by zero.
 */
function ratioOf(text: string): number {
  const [width = 0, height = 0] = text.split(':').map(Number);
  return width > 0 && height > 0 ? width / height : 16 / 9;
}

/** Facade of the whiteboard: one object for each room window. */
export class TEduBoard implements Whiteboard {
  static readonly WarningCode = WarningCode;
  /**
   * The board now bound to each host element. The keys are weak, so this map does not keep an
   * element alive once the page has dropped it.
   */
  private static readonly boards = new WeakMap<Element, TEduBoard>();

  private readonly events = new BoardEventQueue();
  private readonly surface: Surface;
  readonly players: HTMLElement;
  private readonly core: BoardCore;
  private readonly view: BoardView;
  private readonly toolbox: Toolbox;
  private readonly files: BoardFiles;
  private ratio = '';
  private background = '';
  private isGone = false;
  /**
   * Tail of the chain of snapshot answers; each new answer is attached behind it.
   */
  private lastSnapshot = Promise.resolve();

  constructor(settings: BoardSettings) {
    const host = document.getElementById(settings.id);
    if (!host) throw new Error(`The board's element "${settings.id}" is not in the page`);
    const { server, classId, sdkAppId, userId, userSig, renewSign, styleConfig } = settings;
    // Both checks come before the earlier board is destroyed, so wrong settings throw and leave a
    // running board on that element untouched. An empty class id fails too, since at least one
    // digit is needed.
    if (!/^\d+$/.test(classId)) throw new Error(`A board's class id consists of digits: "${classId}"`);
    // An element carries one board at a time, and the old one must release it before a new Surface
    // is built there. If it was destroyed earlier, this second destroy returns at once.
    TEduBoard.boards.get(host)?.destroy();
    TEduBoard.boards.set(host, this);

    this.surface = new Surface(host);
    this.players = this.surface.video;
    this.core = new BoardCore(
      { server, classId, appId: String(sdkAppId), userId, signature: userSig, renewSign },
      {
        // The callback uses the view and the toolbox, which are assigned only further down, so the
        // core must not report changes during its own construction.
        onChanges: (changes, origin) => {
          // An unfinished input belongs to the page on which it began.
          if (changes.some(({ kind }) => kind === 'shown')) this.toolbox.finishInput();
          this.view.reflect(changes, origin);
          if (origin === 'others') this.toolbox.follow();
        },
        onRecord: (record) => this.events.emitNow('TEB_SYNCDATA', record),
        onRefused: ({ code = HISTORY_REFUSED, message }) => this.events.emit('TEB_ERROR', code, message),
      },
    );
    this.view = new BoardView(this.core, this.surface, this.events, settings);
    this.toolbox = new Toolbox(this.core, this.surface, settings.strokeInterval);
    this.files = new BoardFiles(this.core, this.view, this.toolbox, this.events);
    this.setRatio(styleConfig?.config?.ratio ?? DEFAULT_RATIO);
    this.setGlobalBackgroundColor(styleConfig?.globalBackgroundColor ?? '#ffffff');
    // Shows the state as it is before the history arrives; join shows everything again afterwards.
    this.view.showAll();
    this.events.emit('TEB_INIT');
    void this.join();
  }

  on<Name extends BoardEventName>(name: Name, listener: (...values: BoardEvents[Name]) => void): void {
    this.events.on(name, listener);
  }

  off<Name extends BoardEventName>(name: Name, listener: (...values: BoardEvents[Name]) => void): void {
    this.events.off(name, listener);
  }

  // Life

  readonly resize = () => this.surface.resize();

  refresh(): void {
    this.view.retry();
    void this.join('TEB_REFRESH');
  }

  /**
   * May be called repeatedly; only the first call acts. The flag is set first, so a join still
   * waiting for its answer stops when it resumes. The toolbox and the view go before the surface
   * they were built on.
   */
  destroy(): void {
    if (this.isGone) return;
    this.isGone = true;
    this.toolbox.destroy();
    this.events.close();
    this.core.close();
    this.view.destroy();
    this.surface.destroy();
  }

  /** Nothing to do: this board has no second server. */
  addBackupDomain(): void {}

  // Synchronisation

  readonly addSyncData = (record: unknown) => this.core.take(record);
  /**
   * Arrow fields like this one keep their `this` when passed on as bare functions. They are
   * initialised before the constructor body runs, which works because the core is read only at the
   * call.
   */
  readonly memberLeft = (userId: string) => this.core.memberLeft(userId);

  setDataSyncEnable(flag: boolean): void {
    // Others have received the beginning of an unfinished stroke, so its end must still be sent.
    if (!flag) this.toolbox.finishInput();
    this.core.dataSync = flag;
  }

  setSyncVideoStatusEnable(flag: boolean): void {
    this.view.media.videoSync = flag;
  }

  setSyncAudioStatusEnable(flag: boolean): void {
    this.view.media.audioSync = flag;
  }

  // Files

  readonly getCurrentFile = () => this.core.state.file().id;
  readonly getFileInfo = (fid: string) => this.files.info(fid);
  readonly getFileInfoList = () => this.files.list();
  readonly getThumbnailImages = (fid: string) => this.files.thumbnails(fid);
  readonly addTranscodeFile = (file: TranscodedFile, needSwitch = true) =>
    this.files.addTranscoded(file, needSwitch);
  readonly addVideoFile = (url: string) => this.files.addVideo(url);
  readonly deleteFile = (fid: string) => this.files.delete(fid);
  readonly switchFile = (fid: string, boardId?: string) => this.files.switch(fid, boardId);

  /**
   * Returns at once, without a promise; the event queue is handed over because the caller has
   * nothing else to wait on.
   */
  transcodeFile(file: File, { userData }: TranscodeOptions = {}): void {
    void transcodeDocument(this.core, this.events, file, userData);
  }

  // Boards and steps

  readonly getFileBoardList = (fid: string) => this.files.boards(fid);
  readonly getBoardList = () => this.files.allBoards();
  readonly getCurrentBoard = () => this.core.state.page().id;
  readonly gotoBoard = (boardId: string) => this.files.goTo(boardId);
  readonly prevBoard = () => this.files.turn(-1);
  readonly nextBoard = () => this.files.turn(1);
  readonly addBoard = () => this.files.addBoard();
  readonly deleteBoard = (boardId: string) => this.files.deleteBoard(boardId);
  readonly prevStep = () => this.files.step(-1);
  readonly nextStep = () => this.files.step(1);

  // Drawing

  readonly setDrawEnable = (flag: boolean) => this.toolbox.enable(flag);
  readonly isDrawEnable = () => this.toolbox.drawEnabled;
  readonly setToolType = (tool: number) => this.toolbox.choose(tool);
  readonly getToolType = () => this.toolbox.current;

  /**
   * Only the value 2 gives an arrow. Any other value, or an object without endArrow, takes it away
   * again.
   */
  setLineStyle({ endArrow = 0 }: { endArrow?: number }): void {
    this.toolbox.brush.hasArrow = endArrow === 2;
  }

  setBrushThin(thickness: number): void {
    // Zero, negative numbers and NaN fail the test and leave the previous thickness. Number()
    // covers untyped callers: the text "50" is stored as 50.
    if (thickness > 0) this.toolbox.brush.thickness = Number(thickness);
  }

  setBrushColor(color: string): void {
    this.toolbox.brush.color = color;
  }

  setTextSize(size: number): void {
    if (size > 0) this.toolbox.text.size = Number(size);
  }

  setTextColor(color: string): void {
    this.toolbox.text.color = color;
  }

  undo(): void {
    // An input in progress must be ended before the history moves, or the undo would run in the
    // middle of a stroke. Redo and clear keep the same order.
    this.toolbox.finishInput();
    this.core.undo();
  }

  redo(): void {
    this.toolbox.finishInput();
    this.core.redo();
  }

  clear(): void {
    this.toolbox.finishInput();
    this.core.clear();
  }

  setAccessibleUsers(users?: string[]): void {
    // An empty list and a missing one both store undefined, so the toolbox never gets an empty set
    // from here.
    this.toolbox.accessibleUsers = users?.length ? new Set(users) : undefined;
  }

  // Look

  readonly setBoardScale = (percent: number) => this.toolbox.setZoom(percent);
  readonly getBoardScale = () => this.core.state.page().scale;

  readonly placeOf = (point: Point) => this.surface.placeOf(point);

  setScaleToolRatio(step: number): void {
    this.toolbox.zoomStep = step;
  }

  setRatio(ratio: string): void {
    // The text is kept as passed for getRatio, while the surface gets only the computed number.
    this.ratio = ratio;
    this.surface.setRatio(ratioOf(ratio));
  }

  readonly getRatio = () => this.ratio;

  /**
   * Remembers the colour and also applies it at once. A later setBackgroundColor changes what is
   * seen but not what getGlobalBackgroundColor returns.
   */
  setGlobalBackgroundColor(color: string): void {
    this.background = color;
    this.setBackgroundColor(color);
  }

  readonly getGlobalBackgroundColor = () => this.background;

  setBackgroundColor(color: string): void {
    this.surface.background.style.backgroundColor = color;
  }

  readonly setCursor = (tool: number, image: CursorImage) => this.toolbox.setCursor(tool, image);

  setZoomCursor(zoomIn: CursorImage, zoomOut: CursorImage): void {
    this.toolbox.setCursor(12, zoomIn);
    this.toolbox.setCursor('zoom-out', zoomOut);
  }

  setSystemCursorEnable(flag: boolean): void {
    this.toolbox.systemCursors = flag;
    this.toolbox.showCursor();
  }

  /** Answers come in the order of the calls. */
  snapshot(): void {
    // The page is chosen at the moment of the call, so turning the page while the picture is being
    // made does not switch to another page's elements.
    const elements = this.core.state.drawings.visible(this.getCurrentBoard());
    // The picture is started at once, without waiting for earlier ones. Failures are caught here,
    // so one failed picture cannot break the chain of answers below.
    const image = takeSnapshot(this.surface, this.view, elements).catch((error) => {
      reportError(error);
      return '';
    });
    // If a first picture takes 300 ms and a second 100 ms, the second is ready early but its event
    // waits until the first has been emitted.
    this.lastSnapshot = this.lastSnapshot.then(async () =>
      this.events.emit('TEB_SNAPSHOT', { image: await image }),
    );
  }

  // Elements

  addImageElement(source: PictureSource): string {
    // The id is made up front so that it can be returned immediately, while addPicture goes on by
    // itself; the element may not yet be in the state when the caller receives the id.
    const id = this.core.newElementId();
    void addPicture(this.core, this.events, id, source, this.surface.aspect);
    return id;
  }

  addAudioElement(url: string): string {
    const id = this.core.newElementId();
    this.core.act({ action: 703, el: id, url });
    return id;
  }

  /**
   * Music belongs to no page: the drawn elements are those of the given board, but all music is
   * appended whichever board is asked for.
   */
  getElementList(boardId = this.getCurrentBoard()): ElementRecord[] {
    const { drawings, outline } = this.core.state;
    return [
      ...drawings.visible(boardId).map((element) => this.view.recordOf(element)),
      ...[...outline.music.keys()].map((id) => this.view.media.record(id)),
    ];
  }

  removeElement(id: string): void {
    const { drawings, outline } = this.core.state;
    const element = drawings.find(id);
    if (outline.music.has(id)) this.core.act({ action: 704, el: id });
    // Music ends here unless a drawing has the same id. An unknown or already hidden element also
    // stops here, so removing it twice sends no second action and adds no second undo step.
    if (!element || element.hidden) return;
    this.core.act({ action: 7, els: [id] });
    // The undo step is filed under the element's own board, which need not be the one on display.
    this.core.remember(element.boardId, removal([id]));
  }

  // Video and music

  readonly showVideoControl = (flag: boolean) => this.view.media.showControls(flag);
  readonly pauseVideo = () => this.view.media.pauseVideo();
  readonly playAudio = (id: string) => this.view.media.playMusic(id);
  readonly pauseAudio = (id: string) => this.view.media.pauseMusic(id);

  seekAudio(id: string, seconds: number): void {
    const element = this.view.media.musicElement(id);
    // An unknown id does nothing. Negative values and NaN are ignored; NaN would make the media
    // element throw.
    if (element && seconds >= 0) element.currentTime = seconds;
  }

  setAudioVolume(id: string, volume: number): void {
    const element = this.view.media.musicElement(id);
    // A media element throws for a volume outside 0 to 1, so 1.5 becomes 1 and -0.2 becomes 0.
    if (element) element.volume = Math.min(1, Math.max(0, volume));
  }

  muteAudio(id: string, flag: boolean): void {
    const element = this.view.media.musicElement(id);
    if (element) element.muted = flag;
  }

  /** Nothing to do: slides are shown as pictures without sound. */
  muteSlideSound(): void {}

  /** Plain data of the whole board, for tests that compare two clients. */
  getState(): unknown {
    const { outline, drawings } = this.core.state;
    // Pages, boxes and points are passed on without being copied here, so callers should only read
    // them.
    return {
      currentFile: outline.currentFile,
      files: [...outline.files.values()].map(({ id, pages, currentPage }) => ({ id, pages, currentPage })),
      boards: [...outline.pages.values()].map(({ id, scale, step }) => ({
        id,
        scale,
        step,
        elements: drawings.visible(id).map((element) => ({
          id: element.id,
          owner: element.owner,
          box: element.box,
          ...(element.kind === 'stroke' ? { points: element.points, finished: element.finished } : {}),
        })),
      })),
    };
  }

  /**
   * Serves the first join, without an event name, and refresh, with one. A first join that fails
   * for any reason reports an error and stops. A refresh stops only on a HistoryRefusal; after
   * other errors it carries on and still emits its events.
   */
  private async join(event?: 'TEB_REFRESH'): Promise<void> {
    try {
      await this.core.join();
    } catch (error) {
      // A refresh without a connection is no error: later reads of the history fill the gaps.
      if (!event || error instanceof HistoryRefusal) {
        // A refusal with its own code reports that code; a refusal without one, or any other
        // error, gives 1001.
        const { code = HISTORY_FAILED } = error instanceof HistoryRefusal ? error : {};
        this.events.emit('TEB_ERROR', code, error instanceof Error ? error.message : String(error));
        return;
      }
    }
    // The board may have been destroyed during the wait, and its view must not be used after that.
    if (this.isGone) return;
    if (event) this.events.emit(event);
    this.events.emit('TEB_HISTROYDATA_SYNCCOMPLETED');
    this.view.tellSlideStep();
    this.view.showAll();
  }
}
