import { isDrawnLater } from '../../storage/late-pages';
import { isPassing } from '../draw/picture-files';
import type { BoardFile, Page } from '../model/outline';
import { FailureReports } from './failures';

const ANSWER_MS = 30_000;
const SLIDES_END = /\/h5\/index\.html$/;
/** Thumbnail of a board that was added behind the pages of a file. */
const BLANK = "data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg' width='160' height='90'/%3E";

/** Folder that holds picture/, thumbnail/ and h5/ of a transcoded file. */
function folderOf(url: string): string {
  return url
    .split('?')[0]!
    .replace(SLIDES_END, '')
    .replace(/\/picture\/?$/, '');
}

export function isSlides(url: string): boolean {
  return SLIDES_END.test(url.split('?')[0]!);
}

function pagePicture(url: string, page: number, step: number): string {
  return `${folderOf(url)}/picture/${page}${step > 0 ? `_${step}` : ''}.jpg`;
}

export function thumbnail(file: BoardFile, page: Page): string {
  return page.number > 0 ? `${folderOf(file.url)}/thumbnail/${page.number}.jpg` : BLANK;
}

/** Number of animation steps of each page, 1 by default. Rejects when a later request may get another answer. */
export async function readSteps(file: BoardFile): Promise<number[]> {
  const signal = AbortSignal.timeout(ANSWER_MS);
  const response = await fetch(`${folderOf(file.url)}/h5/steps.json`, { signal });
  if (isPassing(response.status)) throw new Error(`The slides' server answered ${response.status}`);
  const steps: unknown = response.ok ? await response.json().catch(() => []) : [];
  return Array.isArray(steps) ? steps.map((count) => Math.max(1, Number(count) || 1)) : [];
}

export type PageStatus = 'loading' | 'loaded' | 'failed' | 'timeout';

function load(address: string): HTMLImageElement {
  const picture = new Image();
  picture.draggable = false;
  picture.crossOrigin = 'anonymous';
  // In a later turn: otherwise it would join a request for this address that has just been cancelled.
  setTimeout(() => (picture.src = address));
  return picture;
}

const cancel = (picture: HTMLImageElement) => picture.removeAttribute('src');

/** Shows one page of a transcoded file under the drawing. */
export class CoursewareView {
  private shown?: {
    address: string;
    pageId: string;
    picture: HTMLImageElement;
    status: PageStatus;
    /** Ends what still waits for it. */
    left: AbortController;
  };
  /** Preloaded pictures of the next and previous page and step. */
  private neighbours = new Map<string, HTMLImageElement>();
  private timer?: ReturnType<typeof setTimeout>;
  private readonly reports = new FailureReports();

  constructor(
    private readonly layer: HTMLElement,
    private readonly onStatus: (status: PageStatus, file: BoardFile) => void,
    private readonly nameOf: (page: number, count: number) => string = () => '',
  ) {}

  /** Takes the number of steps of each page, if it is known. */
  show(file: BoardFile, page: Page, steps: readonly number[] = []): void {
    const address = pagePicture(file.url, page.number, page.step);
    if (address === this.shown?.address) return;
    this.leave();
    const isReported = this.reports.begin(address);
    const picture = this.neighbours.get(address) ?? load(address);
    // While a step loads, the previous one stays visible; another page's picture does not.
    if (this.shown?.pageId !== page.id) this.layer.replaceChildren();
    const left = new AbortController();
    const shown = { address, pageId: page.id, picture, status: 'loading' as PageStatus, left };
    this.shown = shown;
    const settle = (status: PageStatus) => {
      if (this.shown !== shown) return;
      clearTimeout(this.timer);
      shown.status = status;
      if (status === 'loaded') {
        picture.alt = this.nameOf(file.pages.indexOf(page.id) + 1, file.pages.length);
        this.layer.replaceChildren(picture);
        this.reports.succeeded(address);
        this.loadNeighbours(file, page, steps);
      } else {
        this.layer.replaceChildren();
        this.reports.failed(address);
        cancel(picture);
      }
      if (isReported) this.onStatus(status, file);
    };
    if (isReported) this.onStatus('loading', file);
    if (picture.complete && picture.naturalWidth > 0) {
      settle('loaded');
      return;
    }
    const limit = () => (this.timer = setTimeout(() => settle('timeout'), ANSWER_MS));
    picture.onload = () => settle('loaded');
    picture.onerror = async () => {
      clearTimeout(this.timer);
      const isThere = await isDrawnLater(address, left.signal);
      if (left.signal.aborted) return;
      if (!isThere) return settle('failed');
      picture.onerror = () => settle('failed');
      picture.src = address;
      limit();
    };
    limit();
  }

  hide(): void {
    this.leave();
    this.shown = undefined;
    this.layer.replaceChildren();
  }

  /** Lets the next `show` load a page again that has failed or takes long. */
  retry(): void {
    if (this.shown && this.shown.status !== 'loaded') {
      this.leave();
      cancel(this.shown.picture);
      this.shown = undefined;
    }
    this.neighbours.clear();
  }

  drawOn(context: CanvasRenderingContext2D, width: number, height: number): void {
    if (this.shown?.status !== 'loaded') return;
    const { picture } = this.shown;
    drawWhole(context, picture, picture.naturalWidth, picture.naturalHeight, width, height);
  }

  private leave(): void {
    clearTimeout(this.timer);
    this.shown?.left.abort();
  }

  private loadNeighbours(file: BoardFile, { number, step }: Page, steps: readonly number[]): void {
    const lastStep = (page: number) => (steps[page - 1] ?? 1) - 1;
    const neighbours: [page: number, step: number][] = [
      [number, step + 1],
      [number, step - 1],
      [number + 1, 0],
      [number - 1, lastStep(number - 1)],
    ];
    const addresses = neighbours
      .filter(([page, at]) => file.pages.includes(`${page}#${file.id}`) && at >= 0 && at <= lastStep(page))
      .map(([page, at]) => pagePicture(file.url, page, at));
    this.neighbours = new Map(
      addresses.map((address) => [address, this.neighbours.get(address) ?? this.loadAhead(address)]),
    );
  }

  private loadAhead(address: string): HTMLImageElement {
    const picture = load(address);
    // `show` loads it again when its page is reached.
    picture.onerror = () => this.neighbours.delete(address);
    return picture;
  }
}

/** Draws a picture as `object-fit: contain` shows it. */
export function drawWhole(
  context: CanvasRenderingContext2D,
  picture: CanvasImageSource,
  naturalWidth: number,
  naturalHeight: number,
  width: number,
  height: number,
): void {
  const scale = Math.min(width / naturalWidth, height / naturalHeight);
  const w = naturalWidth * scale;
  const h = naturalHeight * scale;
  context.drawImage(picture, (width - w) / 2, (height - h) / 2, w, h);
}
