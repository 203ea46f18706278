/*
 * Turns callers' requests about files, boards and animation steps into numbered actions for the
 * core, and answers their queries from the core's state. A file's id is derived from its address,
 * so adding the same address again only raises a warning. Moves to another page go through `show`,
 * which ends open input and pauses the video before it acts. Several methods report back even when
 * nothing changes, because callers wait for an event.
 */
import type { FileInfo, TranscodedFile } from './contract';
import type { BoardCore } from './core';
import type { BoardEventQueue } from './events';
import { isSlides, thumbnail } from './media/courseware';
import type { BoardFile } from './model/outline';
import type { Toolbox } from './toolbox';
import type { BoardView } from './view';
import { DEFAULT_FILE } from './wire';

export const WarningCode = {
  VIDEO_ALREADY_EXISTS: 7,
  TEDU_BOARD_WARNING_H5PPT_ALREADY_EXISTS: 8,
  TEDU_BOARD_WARNING_IMAGE_COURSEWARE_ALREADY_EXISTS: 9,
  PICTURE_TOO_LARGE: 10,
} as const;

/** Operations on files, their boards and animation steps. */
export class BoardFiles {
  constructor(
    private readonly core: BoardCore,
    private readonly view: BoardView,
    private readonly toolbox: Toolbox,
    private readonly events: BoardEventQueue,
  ) {}

  info(fid: string): FileInfo | null {
    const file = this.find(fid);
    if (!file) return null;
    const { outline, steps } = this.core.state;
    const pages = file.pages.map((id) => outline.pages.get(id)!);
    // The page index counts from 0, but a page's own number from 1, hence the `- 1` when its steps
    // are looked up. A page without an entry there counts as having one step.
    return {
      fid,
      title: file.title,
      downloadURL: file.url,
      currentPageIndex: file.pages.indexOf(file.currentPage),
      currentPageStep: outline.pages.get(file.currentPage)!.step,
      pageCount: pages.length,
      slideStepData: pages.map(({ number }) => steps.get(fid)?.[number - 1] ?? 1),
      boardInfoList: pages.map(({ id }) => ({ boardId: id })),
    };
  }

  list(): FileInfo[] {
    return [...this.core.state.outline.files.keys()].map((fid) => this.info(fid)!);
  }

  /** Empty for the default file and for videos: callers then list the file's boards instead. */
  thumbnails(fid: string): string[] {
    const file = this.find(fid);
    // An unknown id also ends here, as its kind is undefined.
    if (file?.kind !== 'slides' && file?.kind !== 'document') return [];
    return file.pages.map((id) => thumbnail(file, this.core.state.outline.pages.get(id)!));
  }

  addTranscoded({ title, url, pages }: TranscodedFile, needSwitch: boolean): string {
    const kind = isSlides(url) ? 'slides' : 'document';
    const warning =
      kind === 'slides'
        ? WarningCode.TEDU_BOARD_WARNING_H5PPT_ALREADY_EXISTS
        : WarningCode.TEDU_BOARD_WARNING_IMAGE_COURSEWARE_ALREADY_EXISTS;
    // A count of "12" becomes 12, while 0, a negative count or text that is no number becomes 1: a
    // file has at least one page.
    const fid = this.add({ kind, title, url, pages: Math.max(1, Math.round(Number(pages)) || 1) }, warning);
    if (needSwitch) this.switch(fid);
    return fid;
  }

  addVideo(url: string): string {
    // Must be asked before `add`, after which the address would be known in either case.
    const isNew = !this.find(addressHash(url));
    // The last part of the path without the query: `/a/my%20film.mp4?v=2` gives `my%20film.mp4`,
    // which is then decoded to "my film.mp4".
    const title = url.split('?')[0]!.split('/').at(-1)!;
    const fid = this.add(
      { kind: 'video', title: decoded(title), url, pages: 1 },
      WarningCode.VIDEO_ALREADY_EXISTS,
    );
    // For a file that exists already callers react to the warning and switch themselves.
    if (isNew) this.switch(fid);
    return fid;
  }

  delete(fid: string): void {
    // The default file can't be deleted, and unknown ids are ignored.
    if (fid === DEFAULT_FILE || !this.find(fid)) return;
    this.toolbox.finishInput();
    this.core.act({ action: 202, fid });
  }

  /** Raises its events also for the file already shown: callers release locks on them. */
  switch(fid: string, boardId?: string): void {
    const file = this.find(fid);
    if (!file) return;
    // Read before `show`, which may make this file the current one.
    const isShown = fid === this.core.state.file().id;
    // A board that isn't among this file's pages is ignored, and the file opens at its current
    // page.
    const moved = this.show(file, boardId && file.pages.includes(boardId) ? boardId : file.currentPage);
    if (!moved) this.view.tellShown(true);
    else if (isShown) this.events.emit('TEB_SWITCHFILE', fid);
  }

  boards(fid: string): string[] {
    // A copy, so that callers can't change the outline's own list.
    return [...(this.find(fid)?.pages ?? [])];
  }

  allBoards(): string[] {
    return [...this.core.state.outline.files.values()].flatMap(({ pages }) => pages);
  }

  goTo(boardId: string): void {
    const page = this.core.state.outline.pages.get(boardId);
    if (page && !this.show(this.find(page.fileId)!, boardId)) this.view.tellShown(false);
  }

  /** Back from the next page, slides stand where they were left: at their last step. */
  turn(by: 1 | -1): void {
    const { state } = this.core;
    const file = state.file();
    const next = file.pages[file.pages.indexOf(file.currentPage) + by];
    if (!next) return;
    // Steps count from 0: going back to a slide with 4 steps opens it at step 3, going forward
    // opens the next at step 0. Without a known count it is step 0 too.
    const steps = by < 0 ? state.steps.get(file.id)?.[state.outline.pages.get(next)!.number - 1] : 1;
    this.show(file, next, (steps ?? 1) - 1);
  }

  addBoard(): string {
    const fid = this.core.state.file().id;
    // Eight random characters, then the file id with exactly one `#` between them if it has none
    // in front: both `x` and `#x` give an id like `1a2b3c4d#x`.
    const id = `${crypto.randomUUID().slice(0, 8)}${fid.startsWith('#') ? '' : '#'}${fid}`;
    this.core.act({ action: 101, fid, id });
    // Comes after the action, since `goTo` ignores a board that the outline doesn't hold yet.
    this.goTo(id);
    // Synchronous: callers read the new page count right after the call.
    this.events.emitNow('TEB_ADDBOARD', [id], fid);
    return id;
  }

  deleteBoard(boardId: string): void {
    const page = this.core.state.outline.pages.get(boardId);
    if (!page) return;
    this.toolbox.finishInput();
    this.core.act({ action: 102, fid: page.fileId, id: boardId });
  }

  /** Raises `TEB_GOTOSTEP` also when nothing changes: callers lock their buttons until then. */
  step(by: 1 | -1): void {
    const { state } = this.core;
    const page = state.page();
    const step = page.step + by;
    // With 3 steps, 0 to 2 are valid. A step outside them is not sent to the core.
    const isThere = step >= 0 && step < state.stepsOf(page);
    if (!isThere || this.core.act({ action: 402, step }).length === 0) this.view.tellStep();
  }

  private find(fid: string): BoardFile | undefined {
    return this.core.state.outline.files.get(fid);
  }

  private add(
    file: { kind: 'slides' | 'document' | 'video'; title: string; url: string; pages: number },
    warning: number,
  ): string {
    const fid = addressHash(file.url);
    // The file that exists keeps its title, kind and page count; the new values are dropped. The
    // caller gets the same id either way.
    if (this.find(fid)) this.events.emit('TEB_WARNING', warning, fid);
    else this.core.act({ action: 201, fid, ...file });
    return fid;
  }

  /** Returns whether the shown page has changed. */
  private show(file: BoardFile, boardId: string, step = 0): boolean {
    const { state } = this.core;
    if (state.page().id === boardId) return false;
    this.toolbox.finishInput();
    this.view.media.pauseVideo();
    this.core.act({ action: 401, toBoardId: boardId, fid: file.id, ...(step > 0 && { step }) });
    return true;
  }
}

/**
 * `decodeURIComponent` throws on a malformed escape such as `%zz`; the name then stays as it is.
 */
function decoded(name: string): string {
  try {
    return decodeURIComponent(name);
  } catch {
    return name;
  }
}

/** File id: 16 hex digits, so that all members get the same id for the same address. */
function addressHash(address: string): string {
  let high = 0xdeadbeef;
  let low = 0x41c6ce57;
  for (let index = 0; index < address.length; index += 1) {
    const unit = address.charCodeAt(index);
    // `Math.imul` keeps the low 32 bits of the product; a plain multiplication would lose them to
    // rounding.
    high = Math.imul(high ^ unit, 2654435761);
    low = Math.imul(low ^ unit, 1597334677);
  }
  high = Math.imul(high ^ (high >>> 16), 2246822507) ^ Math.imul(low ^ (low >>> 13), 3266489909);
  // Uses `high` as already mixed by the line before, so swapping the two lines would give other
  // ids.
  low = Math.imul(low ^ (low >>> 16), 2246822507) ^ Math.imul(high ^ (high >>> 13), 3266489909);
  // `>>> 0` makes the halves unsigned, as a minus sign could appear otherwise, and the padding
  // keeps leading zeros, so the length stays 16.
  return [high, low].map((part) => (part >>> 0).toString(16).padStart(8, '0')).join('');
}
