import type { BoardCore } from './core';
import type { Surface } from './draw/surface';
import type { BoardEventQueue } from './events';
import { CoursewareView, readSteps, type PageStatus } from './media/courseware';
import { MediaBox } from './media/media-box';
import type { Change } from './model/apply';
import type { BoardFile } from './model/state';
import { LaserDots } from './draw/laser-dots';

const SLIDES_STATUS: Record<PageStatus, number> = { loading: 1, loaded: 2, timeout: 4, failed: 5 };
const DOCUMENT_STATUS: Record<PageStatus, number> = { loading: 1, loaded: 2, failed: 4, timeout: 5 };

/** Shows the state and tells the callers what has become of it, own and others' changes alike. */
export class BoardView {
  readonly courseware: CoursewareView;
  readonly media: MediaBox;
  private readonly lasers: LaserDots;
  private shownFile = '';
  private shownPage = '';

  constructor(
    private readonly core: BoardCore,
    private readonly surface: Surface,
    private readonly events: BoardEventQueue,
  ) {
    this.courseware = new CoursewareView(surface.courseware, (status, file) => this.pageStatus(status, file));
    this.media = new MediaBox(core, surface.courseware, events);
    this.lasers = new LaserDots(surface.tools);
  }

  reflect(changes: Change[], replayed: boolean): void {
    for (const change of changes) this.draw(change);
    for (const change of changes) this.prepare(change);
    if (replayed) return;
    for (const change of changes) this.tell(change);
  }

  /** Brings the shown page on the screen. */
  showPage(): void {
    const { state } = this.core;
    const file = state.file();
    const page = state.page();
    this.shownFile = file.id;
    this.shownPage = page.id;
    this.surface.canvases.show(page);
    this.surface.setZoom(page.scale / 100, page.centreX, page.centreY);
    this.media.showVideo(file.kind === 'video' ? file : undefined);
    if (file.kind === 'slides' || file.kind === 'document') {
      this.courseware.show(file, file.pages.indexOf(page.id) + 1, page.step);
    } else {
      this.courseware.hide();
    }
  }

  /** The shown page as others must hear of it; a switch to the file already shown is told too. */
  tellShown(fileSwitched: boolean): void {
    const { state } = this.core;
    const file = state.file();
    this.events.emit('TEB_GOTOBOARD', state.page().id, file.id);
    if (fileSwitched) this.events.emit('TEB_SWITCHFILE', file.id);
    if (file.kind === 'slides') this.tellStep();
  }

  tellStep(): void {
    const page = this.core.state.page();
    this.events.emit('TEB_GOTOSTEP', page.step, this.core.state.stepsOf(page));
  }

  destroy(): void {
    this.courseware.hide();
    this.media.destroy();
    this.lasers.destroy();
  }

  private draw(change: Change): void {
    const { canvases } = this.surface;
    const shown = this.core.state.page();
    if (change.kind === 'laser') this.lasers.show(change.operator, change);
    if (!('page' in change) || change.page !== shown || this.shownPage !== shown.id) return;
    if (change.kind === 'added') canvases.add(change.element);
    else if (change.kind === 'grown') canvases.grow(change.element);
    else if (change.kind === 'redraw') canvases.redraw(change.area);
    else if (change.kind === 'zoomed') {
      this.surface.setZoom(shown.scale / 100, shown.centreX, shown.centreY);
    } else this.showPage();
  }

  private prepare(change: Change): void {
    if (change.kind === 'fileAdded') void this.learnSteps(change.fid);
    else if (change.kind === 'musicAdded') this.media.addMusic(change.id);
    else if (change.kind === 'musicRemoved') this.media.removeMusic(change.id);
    else if (change.kind === 'music') this.media.followMusic(change.id);
    else if (change.kind === 'video') this.media.followVideo(change.fid);
  }

  private tell(change: Change): void {
    const { events } = this;
    switch (change.kind) {
      case 'boardAdded':
        // The one who adds a board reads the new page count in the next line.
        events.emitNow('TEB_ADDBOARD', [change.id], change.fid);
        break;
      case 'boardDeleted':
        events.emit('TEB_DELETEBOARD', [change.id], change.fid);
        break;
      case 'fileAdded': {
        const isVideo = this.core.state.files.get(change.fid)?.kind === 'video';
        events.emit(isVideo ? 'TEB_ADDFILE' : 'TEB_ADDTRANSCODEFILE', change.fid);
        break;
      }
      case 'fileDeleted':
        events.emit('TEB_DELETEFILE', change.fid);
        break;
      case 'shown': {
        const switched = this.core.state.currentFile !== this.shownFile;
        this.showPage();
        this.tellShown(switched);
        break;
      }
      case 'stepped':
        if (change.page === this.core.state.page()) this.tellStep();
        break;
      case 'musicAdded':
        events.emit('TEB_ADDELEMENT', this.media.record(change.id));
        break;
      case 'added':
        if (change.element.kind === 'picture') {
          events.emit('TEB_ADDELEMENT', {
            elementId: change.element.id,
            url: change.element.url,
            type: 'image',
            boardId: change.page.id,
          });
        }
    }
  }

  private async learnSteps(fid: string): Promise<void> {
    const file = this.core.state.files.get(fid);
    if (file?.kind !== 'slides' || file.steps.length > 0) return;
    file.steps = await readSteps(file);
    if (this.core.state.currentFile === fid && file.steps.some((count) => count > 1)) this.tellStep();
  }

  private pageStatus(status: PageStatus, file: BoardFile): void {
    if (file.kind === 'slides') {
      this.events.emit('TEB_H5PPT_STATUS_CHANGED', SLIDES_STATUS[status], { fid: file.id });
    } else {
      this.events.emit('TEB_IMAGE_STATUS_CHANGED', DOCUMENT_STATUS[status], { fid: file.id });
    }
  }
}
