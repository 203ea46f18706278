/*
 * Keeps the changes to files, pages and media in order and computes the outline from them anew
 * whenever one is added. `OutlineLog.add` removes the private changes that the new one overrules,
 * puts the new one in its place and passes the whole list to the `Outline` constructor, which
 * applies it to a fresh default file. A change to a file or page that does not exist at that point
 * of the order does nothing, but stays in the log and can take effect in a later computation.
 */
import {
  DEFAULT_FILE,
  GRID,
  isLater,
  subjectOf,
  type FileKind,
  type MediaCommand,
  type OutlineAction,
  type Stamp,
} from '../wire';

export interface Page {
  id: string;
  fileId: string;
  /** Number of the courseware page below the drawing; 0: a blank board. */
  number: number;
  scale: number;
  centreX: number;
  centreY: number;
  step: number;
}

export interface MediaState {
  state: MediaCommand;
  time: number;
  /** `performance.now()` at that time. */
  at: number;
}

export interface BoardFile {
  id: string;
  kind: FileKind;
  title: string;
  url: string;
  pages: string[];
  /** Page last shown. */
  currentPage: string;
  media?: MediaState;
}

interface MusicElement {
  id: string;
  url: string;
  media?: MediaState;
}

interface OutlineChange {
  action: OutlineAction;
  boardId: string;
  stamp: Stamp;
  /** `performance.now()` at its creation. */
  at: number;
  /** Not shared with others; valid until somebody changes the same value. */
  isPrivate?: boolean;
}

/** Files, boards, the shown page and media playback, computed by applying all changes in order. */
export class Outline {
  readonly files = new Map<string, BoardFile>();
  readonly pages = new Map<string, Page>();
  readonly music = new Map<string, MusicElement>();
  currentFile = DEFAULT_FILE;

  constructor(changes: Iterable<OutlineChange> = []) {
    this.addFile({ id: DEFAULT_FILE, kind: 'default', title: DEFAULT_FILE, url: '' }, [DEFAULT_FILE]);
    for (const change of changes) this.take(change);
  }

  /**
   * Relies on `currentFile` naming an existing file: action 401 checks this before setting it, and
   * `removeFile` falls back to the default file, which it never removes.
   */
  file(): BoardFile {
    return this.files.get(this.currentFile)!;
  }

  page(): Page {
    return this.pages.get(this.file().currentPage)!;
  }

  private take({ action, boardId, at }: OutlineChange): void {
    switch (action.action) {
      case 101:
        if (this.files.has(action.fid)) this.addPage(this.files.get(action.fid)!, action.id, 0);
        return;
      case 102:
        return this.removePage(action.fid, action.id);
      case 201: {
        const { fid: id, kind, title, url, pages } = action;
        // For the fid 'f' with 2 pages, the ids are '1#f' and '2#f'.
        const ids = Array.from({ length: pages }, (_, index) => `${index + 1}#${id}`);
        // Invalid when another file has a page with this id: the file would lack its first page.
        if (!this.files.has(id) && !this.pages.has(ids[0]!)) this.addFile({ id, kind, title, url }, ids);
        return;
      }
      case 202:
        return this.removeFile(action.fid);
      case 301: {
        const page = this.pages.get(boardId);
        const { scale, cx, cy } = action;
        // The centre is kept as a part of the board's side: a `cx` of GRID / 2 becomes 0.5, the
        // value that new pages start with.
        if (page) Object.assign(page, { scale, centreX: cx / GRID, centreY: cy / GRID });
        return;
      }
      case 401: {
        const file = this.files.get(action.fid);
        const page = this.pages.get(action.toBoardId);
        // A missing page fails here too, as its `fileId` is undefined. Without this check a file
        // could show a page of another file.
        if (!file || page?.fileId !== file.id) return;
        this.currentFile = file.id;
        file.currentPage = page.id;
        page.step = action.step ?? 0;
        return;
      }
      case 402: {
        const page = this.pages.get(boardId);
        if (page) page.step = action.step;
        return;
      }
      case 701:
      case 702: {
        const played = action.action === 701 ? this.files.get(action.fid) : this.music.get(action.el);
        if (played) played.media = { state: action.state, time: action.time, at };
        return;
      }
      case 703:
        // Adding the same element again replaces its entry, and with it the playback state.
        this.music.set(action.el, { id: action.el, url: action.url });
        return;
      case 704:
        this.music.delete(action.el);
    }
  }

  private addFile(file: Omit<BoardFile, 'pages' | 'currentPage'>, ids: string[]): void {
    const added: BoardFile = { ...file, pages: [], currentPage: ids[0]! };
    this.files.set(file.id, added);
    ids.forEach((id, index) => this.addPage(added, id, file.kind === 'default' ? 0 : index + 1));
  }

  private addPage(file: BoardFile, id: string, number: number): void {
    // The first file to add an id keeps it. If the second of three pages is already taken, the
    // file gets only the pages numbered 1 and 3.
    if (this.pages.has(id)) return;
    file.pages.push(id);
    this.pages.set(id, { id, fileId: file.id, number, scale: 100, centreX: 0.5, centreY: 0.5, step: 0 });
  }

  /** The first board cannot be deleted. After deleting the shown one, the previous one is shown. */
  private removePage(fid: string, id: string): void {
    const file = this.files.get(fid);
    const index = file?.pages.indexOf(id) ?? -1;
    // An index of -1 means that the page is not in this file. Refusing 0 as well guarantees a page
    // at `index - 1` below.
    if (!file || index < 1) return;
    file.pages.splice(index, 1);
    this.pages.delete(id);
    if (file.currentPage === id) file.currentPage = file.pages[index - 1]!;
  }

  private removeFile(fid: string): void {
    const file = this.files.get(fid);
    if (!file || fid === DEFAULT_FILE) return;
    // Ids left behind would prevent the same file from being added again, because action 201
    // checks its first page.
    for (const id of file.pages) this.pages.delete(id);
    this.files.delete(fid);
    if (this.currentFile === fid) this.currentFile = DEFAULT_FILE;
  }
}

/** All changes in their common order: members get the same outline in any order of arrival. */
export class OutlineLog {
  private changes: OutlineChange[] = [];

  add(change: OutlineChange): Outline {
    // Only private changes are removed here, whatever their stamps; `insert` settles conflicts
    // between shared ones.
    this.changes = this.changes.filter((kept) => !kept.isPrivate || !overrules(change, kept));
    if (change.isPrivate) this.changes.push(this.afterAll(change));
    else this.insert(change);
    return new Outline(this.changes);
  }

  /** Sorted last, but with the latest known clock: the next shared change must win over it. */
  private afterAll(change: OutlineChange): OutlineChange {
    const clock = this.changes.at(-1)?.stamp.clock ?? 0;
    return { ...change, stamp: { clock, instance: '~' } };
  }

  /**
   * Of the shared changes with the same subject only the latest is kept, while those without a
   * subject are all kept.
   */
  private insert(change: OutlineChange): void {
    const subject = subjectOf(change.action, change.boardId);
    const same = subject
      ? this.changes.findIndex((kept) => !kept.isPrivate && subject === subjectOf(kept.action, kept.boardId))
      : -1;
    if (same >= 0) {
      if (!isLater(change.stamp, this.changes[same]!.stamp)) return;
      this.changes.splice(same, 1);
    }
    let index = this.changes.length;
    // Moves forward past all later changes: with clocks 1, 4 and 7 in the log, a change of clock 5
    // goes between 4 and 7.
    while (index > 0 && isLater(this.changes[index - 1]!.stamp, change.stamp)) index -= 1;
    this.changes.splice(index, 0, change);
  }
}

function overrules({ action, boardId }: OutlineChange, kept: OutlineChange): boolean {
  // Action 401 also sets the page's step, so it ends a private step as well as a private page
  // change.
  if (action.action === 401) return kept.action.action === 401 || kept.action.action === 402;
  const subject = subjectOf(action, boardId);
  return subject !== undefined && subject === subjectOf(kept.action, kept.boardId);
}
