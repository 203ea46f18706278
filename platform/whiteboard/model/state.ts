import { DEFAULT_FILE, type FileKind, type MediaCommand, type SeenElements } from '../wire';
import { isLater, type BoardElement, type Stamp } from './elements';

export interface Page {
  id: string;
  fileId: string;
  created?: Stamp;
  /** In the order in which they were begun, the same for every member. */
  elements: BoardElement[];
  scale: number;
  centreX: number;
  centreY: number;
  step: number;
  scaleChanged?: Stamp;
  stepChanged?: Stamp;
  /** Last clearing: elements that its sender had seen stay hidden even when they arrive later. */
  cleared?: { seen: SeenElements; stamp: Stamp };
}

export interface MediaState {
  state: MediaCommand;
  time: number;
  /** When that was, by the own clock. */
  at: number;
  changed?: Stamp;
}

export interface BoardFile {
  id: string;
  kind: FileKind;
  title: string;
  url: string;
  pageCount: number;
  /** Steps of each page, at least 1. */
  steps: number[];
  pages: string[];
  /** Page last shown. */
  currentPage: string;
  media?: MediaState;
}

export interface MusicElement {
  id: string;
  url: string;
  owner: string;
  media?: MediaState;
}

/** Everything that a board shows, as plain data. */
export class BoardState {
  readonly files = new Map<string, BoardFile>();
  readonly pages = new Map<string, Page>();
  readonly music = new Map<string, MusicElement>();
  readonly elements = new Map<string, { element: BoardElement; page: Page }>();
  /** Highest element number seen of each instance. */
  readonly seen: Record<string, number> = {};
  currentFile = DEFAULT_FILE;
  shownChanged?: Stamp;

  constructor() {
    this.addFile({
      id: DEFAULT_FILE,
      kind: 'default',
      title: DEFAULT_FILE,
      url: '',
      pageCount: 1,
      steps: [1],
    });
  }

  addFile(file: Omit<BoardFile, 'pages' | 'currentPage'>): BoardFile {
    const ids =
      file.kind === 'default'
        ? [DEFAULT_FILE]
        : Array.from({ length: Math.max(1, file.pageCount) }, (_, index) => `${index + 1}#${file.id}`);
    const added: BoardFile = { ...file, pages: [], currentPage: ids[0]! };
    this.files.set(file.id, added);
    for (const id of ids) this.addPage(added, id);
    return added;
  }

  /** Pages that members add at the same time get one order for everybody. */
  addPage(file: BoardFile, id: string, created?: Stamp): Page {
    const known = this.pages.get(id);
    if (known) return known;
    const page: Page = {
      id,
      created,
      fileId: file.id,
      elements: [],
      scale: 100,
      centreX: 0.5,
      centreY: 0.5,
      step: 0,
    };
    this.pages.set(id, page);
    let index = file.pages.length;
    while (created && index > 0 && isAddedLater(this.pages.get(file.pages[index - 1]!), created)) index -= 1;
    file.pages.splice(index, 0, id);
    return page;
  }

  removePage(file: BoardFile, id: string): void {
    const page = this.pages.get(id);
    if (!page) return;
    for (const element of page.elements) this.elements.delete(element.id);
    this.pages.delete(id);
    const index = file.pages.indexOf(id);
    file.pages.splice(index, 1);
    if (file.currentPage === id) file.currentPage = file.pages[Math.max(0, index - 1)] ?? '';
  }

  removeFile(id: string): void {
    const file = this.files.get(id);
    if (!file) return;
    for (const page of [...file.pages]) this.removePage(file, page);
    this.files.delete(id);
    if (this.currentFile === id) this.currentFile = DEFAULT_FILE;
  }

  file(): BoardFile {
    return this.files.get(this.currentFile)!;
  }

  page(): Page {
    return this.pages.get(this.file().currentPage)!;
  }

  stepsOf(page: Page): number {
    const file = this.files.get(page.fileId)!;
    return Math.max(1, file.steps[file.pages.indexOf(page.id)] ?? 1);
  }

  /** Keeps elements of concurrent members in one order for everybody. */
  insert(page: Page, element: BoardElement): void {
    let index = page.elements.length;
    while (index > 0 && isLater(page.elements[index - 1]!.created, element.created)) index -= 1;
    page.elements.splice(index, 0, element);
    if (page.cleared && wasSeen(page.cleared.seen, element.id)) {
      element.hidden = true;
      element.visibilityChanged = page.cleared.stamp;
    }
    this.elements.set(element.id, { element, page });
    const { instance, number } = splitElementId(element.id);
    this.seen[instance] = Math.max(this.seen[instance] ?? 0, number);
  }
}

function isAddedLater(page: Page | undefined, than: Stamp): boolean {
  return page?.created !== undefined && isLater(page.created, than);
}

export function elementId(instance: string, number: number): string {
  return `${instance}.${number}`;
}

export function splitElementId(id: string): { instance: string; number: number } {
  const dot = id.lastIndexOf('.');
  return { instance: id.slice(0, dot), number: Number(id.slice(dot + 1)) || 0 };
}

export function wasSeen(seen: SeenElements, id: string): boolean {
  const { instance, number } = splitElementId(id);
  return number <= (seen[instance] ?? 0);
}
