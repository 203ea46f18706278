/*
 * Brings the board's state to the screen and tells listeners what changed. A batch of changes
 * enters at `reflect` and is walked through three times: to raise events, to draw, and to move
 * music and video along. Drawing reads the current page from `core.state`, so the state must hold
 * the changes before they are reflected. `showAll` and `retry` draw from the state alone. Step
 * counts of slides arrive later through `learnSteps` and are kept in `core.state.steps`.
 */
import type { BoardSettings } from './contract';
import type { BoardCore, Origin } from './core';
import { LaserDots } from './draw/laser-dots';
import type { Surface } from './draw/surface';
import type { BoardEventQueue, ElementRecord } from './events';
import { CoursewareView, readSteps, type PageStatus } from './media/courseware';
import { MediaBox } from './media/media-box';
import type { Change } from './model/changes';
import type { BoardElement } from './model/elements';
import type { BoardFile } from './model/outline';

/** Some servers never tell how many steps the slides have. */
const STEPS_RETRY_MS = [2000, 5000, 10_000, 20_000];

/**
 * Both tables agree on loading and loaded, but 4 and 5 trade places: 4 is a timeout for slides and
 * a failure for documents. So they can't be merged.
 */
const SLIDES_STATUS: Record<PageStatus, number> = { loading: 1, loaded: 2, timeout: 4, failed: 5 };
const DOCUMENT_STATUS: Record<PageStatus, number> = { loading: 1, loaded: 2, failed: 4, timeout: 5 };

/** Draws the state and raises the board's events, for own and others' changes alike. */
export class BoardView {
  readonly media: MediaBox;
  private readonly courseware: CoursewareView;
  private readonly lasers: LaserDots;
  /**
   * One timer serves all files: `learnSteps` clears it on entry, so asking for one file's steps
   * cancels a retry still waiting for another's.
   */
  private stepsRetry?: ReturnType<typeof setTimeout>;

  constructor(
    private readonly core: BoardCore,
    private readonly surface: Surface,
    private readonly events: BoardEventQueue,
    { onVideoControl, nameOfPage }: Pick<BoardSettings, 'onVideoControl' | 'nameOfPage'>,
  ) {
    this.courseware = new CoursewareView(
      surface.courseware,
      (status, file) => this.pageStatus(status, file),
      nameOfPage,
    );
    this.media = new MediaBox(core, surface.video, events, onVideoControl);
    this.lasers = new LaserDots(surface.tools);
  }

  reflect(changes: Change[], origin: Origin): void {
    // `showAll` follows when the whole history has been read.
    if (origin === 'history') return;
    // Events first: loading a file raises status events, which must come after them.
    for (const change of changes) this.tell(change, origin);
    // Elements are compared with the page that is current now. If a batch adds a line to page A
    // and then shows page B, the line is skipped and `shown` draws B afresh.
    for (const change of changes) this.draw(change);
    for (const change of changes) this.play(change, origin);
  }

  /** Draws the whole state. */
  showAll(): void {
    this.showPage();
    this.media.followAll();
  }

  /** Loads failed files again and redraws. */
  retry(): void {
    // Must come before `showPage`, since `learnSteps` asks nothing while a file has an entry. An
    // answer still on its way is dropped too, as its placeholder is gone.
    this.core.state.steps.clear();
    this.media.retry();
    this.courseware.retry();
    this.surface.canvases.pictures.retry();
    this.showPage();
  }

  /** Raises the events of a page change; `isSwitch` adds the one of a file change. */
  tellShown(isSwitch: boolean): void {
    const { state } = this.core;
    this.events.emit('TEB_GOTOBOARD', state.page().id, state.file().id);
    if (isSwitch) this.events.emit('TEB_SWITCHFILE', state.file().id);
    this.tellSlideStep();
  }

  tellStep(): void {
    const { state } = this.core;
    this.events.emit('TEB_GOTOSTEP', state.page().step, state.stepsOf(state.page()));
  }

  tellSlideStep(): void {
    if (this.core.state.file().kind === 'slides') this.tellStep();
  }

  drawBelow(context: CanvasRenderingContext2D, width: number, height: number): void {
    // Order matters: where both paint, media cover the courseware.
    this.courseware.drawOn(context, width, height);
    this.media.drawOn(context, width, height);
  }

  recordOf(element: BoardElement): ElementRecord {
    const { id: elementId, kind, boardId } = element;
    const isPicture = element.kind === 'picture';
    return { elementId, url: isPicture ? element.url : '', type: isPicture ? 'image' : kind, boardId };
  }

  destroy(): void {
    // Stops a retry that is waiting. A request under way is stopped by clearing `steps`: it no
    // longer finds its placeholder, so it neither raises an event nor sets a new timer.
    clearTimeout(this.stepsRetry);
    this.core.state.steps.clear();
    this.courseware.hide();
    this.media.destroy();
    this.lasers.clear();
  }

  private showPage(): void {
    const { state } = this.core;
    const file = state.file();
    const page = state.page();
    this.surface.canvases.show(() => state.drawings.on(page.id));
    // `scale` is in percent: 100 gives a zoom of 1, 200 a zoom of 2.
    this.surface.setZoom(page.scale / 100, page.centreX, page.centreY);
    this.lasers.clear();
    this.media.showVideo(file.kind === 'video' ? file : undefined);
    // Not awaited, yet it runs up to its first `await` before `showCourseware` starts. So the
    // courseware gets either known counts or the empty placeholder, and the page doesn't wait for
    // the counts.
    if (file.kind === 'slides') void this.learnSteps(file);
    this.showCourseware();
  }

  private showCourseware(): void {
    const { state } = this.core;
    const file = state.file();
    const page = state.page();
    // A page whose number is 0 gets no picture even within slides, and courseware shown before is
    // hidden.
    const hasPicture = page.number > 0 && (file.kind === 'slides' || file.kind === 'document');
    if (hasPicture) this.courseware.show(file, page, state.steps.get(file.id));
    else this.courseware.hide();
  }

  private draw(change: Change): void {
    const { canvases } = this.surface;
    const page = this.core.state.page();
    switch (change.kind) {
      case 'grown':
        if (change.element.boardId === page.id) canvases.grow(change.element);
        break;
      case 'added':
        if (change.element.boardId === page.id) canvases.add(change.element);
        break;
      case 'redraw':
        if (change.boardId === page.id) canvases.redraw(change.areas);
        break;
      case 'laser':
        if (change.boardId === page.id) this.lasers.show(change.operator, change);
        break;
      case 'zoomed':
        this.surface.setZoom(page.scale / 100, page.centreX, page.centreY);
        break;
      case 'stepped':
        // A step concerns the courseware alone, so canvases and laser dots stay as they are.
        this.showCourseware();
        break;
      case 'shown':
        this.showPage();
    }
  }

  private tell(change: Change, origin: Origin): void {
    const { events } = this;
    const { outline } = this.core.state;
    switch (change.kind) {
      case 'boardAdded':
        // For own boards `addBoard` raises it synchronously.
        if (origin === 'others') events.emit('TEB_ADDBOARD', [change.id], change.fid);
        break;
      case 'boardDeleted':
        events.emit('TEB_DELETEBOARD', [change.id], change.fid);
        break;
      case 'fileAdded': {
        // A file that is no longer in the outline has no kind and is reported like a transcoded
        // one.
        const isVideo = outline.files.get(change.fid)?.kind === 'video';
        events.emit(isVideo ? 'TEB_ADDFILE' : 'TEB_ADDTRANSCODEFILE', change.fid);
        break;
      }
      case 'fileDeleted':
        events.emit('TEB_DELETEFILE', change.fid);
        break;
      case 'shown':
        this.tellShown(change.isOtherFile);
        break;
      case 'stepped':
        this.tellStep();
        break;
      case 'musicAdded':
        events.emit('TEB_ADDELEMENT', this.media.record(change.id));
        break;
      case 'added':
        if (change.element.kind === 'picture') events.emit('TEB_ADDELEMENT', this.recordOf(change.element));
    }
  }

  private play(change: Change, origin: Origin): void {
    // Adding and removing music applies to every origin that gets here, but `music` and `video`
    // changes are followed only when others made them.
    if (change.kind === 'musicAdded') this.media.addMusic(change.id);
    else if (change.kind === 'musicRemoved') this.media.removeMusic(change.id);
    else if (origin === 'others' && change.kind === 'music') this.media.followMusic(change.id);
    else if (origin === 'others' && change.kind === 'video') this.media.followVideo();
  }

  /**
   * Each retry takes the first pause and hands on the rest: the first call has 2000 and passes
   * [5000, 10000, 20000]. The fourth retry gets an empty list, which doesn't bring the default
   * back, so `pause` is undefined and the attempts end.
   */
  private async learnSteps(file: BoardFile, [pause, ...pauses] = STEPS_RETRY_MS): Promise<void> {
    const { state } = this.core;
    clearTimeout(this.stepsRetry);
    if (state.steps.has(file.id)) return;
    // The empty array is both a placeholder, which keeps further calls from asking while this one
    // waits, and a token: it is compared by identity, so another call's empty array doesn't match.
    const unknown: number[] = [];
    state.steps.set(file.id, unknown);
    const steps = await readSteps(file).catch(() => undefined);
    // After a refresh, which asks anew, or the board's end.
    if (state.steps.get(file.id) !== unknown) return;
    if (!steps) {
      // The next page change tries again at once.
      state.steps.delete(file.id);
      if (pause) this.stepsRetry = setTimeout(() => void this.learnSteps(file, pauses), pause);
      return;
    }
    state.steps.set(file.id, steps);
    // Counts like [1, 1, 1] tell listeners nothing new, while [1, 3] does. The user may also have
    // moved to another file during the request.
    if (state.outline.currentFile === file.id && steps.some((count) => count > 1)) this.tellStep();
  }

  private pageStatus(status: PageStatus, file: BoardFile): void {
    if (file.kind === 'slides') {
      this.events.emit('TEB_H5PPT_STATUS_CHANGED', SLIDES_STATUS[status], { fid: file.id });
    } else {
      this.events.emit('TEB_IMAGE_STATUS_CHANGED', DOCUMENT_STATUS[status], { fid: file.id });
    }
  }
}
