import type { BoardFile } from '../model/state';

const ANSWER_MS = 30_000;
/** Callers refresh the board on each failure; without an end to the reports they would never stop. */
const REPORTS_PER_ADDRESS = 3;

const SLIDES_END = /\/h5\/index\.html$/;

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

export function pagePicture(url: string, page: number, step: number): string {
  return `${folderOf(url)}/picture/${page}${step > 0 ? `_${step}` : ''}.jpg`;
}

export function thumbnails(file: BoardFile): string[] {
  if (file.kind !== 'slides' && file.kind !== 'document') return [];
  return file.pages.map((_, index) => `${folderOf(file.url)}/thumbnail/${index + 1}.jpg`);
}

/** Steps of each page; every page has one where the file says nothing. */
export async function readSteps(file: BoardFile): Promise<number[]> {
  try {
    const response = await fetch(`${folderOf(file.url)}/h5/steps.json`);
    const steps: unknown = response.ok ? await response.json() : [];
    return Array.isArray(steps) ? steps.map((count) => Math.max(1, Number(count) || 1)) : [];
  } catch {
    return [];
  }
}

export type PageStatus = 'loading' | 'loaded' | 'failed' | 'timeout';

/** Shows one page of a transcoded file under the drawing. */
export class CoursewareView {
  private picture?: HTMLImageElement;
  private address = '';
  private timer?: ReturnType<typeof setTimeout>;
  private readonly reports = new Map<string, number>();

  constructor(
    private readonly layer: HTMLElement,
    private readonly onStatus: (status: PageStatus, file: BoardFile) => void,
  ) {}

  show(file: BoardFile, page: number, step: number): void {
    const address = pagePicture(file.url, page, step);
    if (address === this.address) return;
    this.address = address;
    clearTimeout(this.timer);
    const picture = new Image();
    picture.draggable = false;
    picture.style.cssText = 'position:absolute;inset:0;width:100%;height:100%;object-fit:contain';
    picture.crossOrigin = 'anonymous';
    const settle = (status: PageStatus) => {
      if (address !== this.address) return;
      clearTimeout(this.timer);
      if (status === 'loaded') this.replace(picture);
      else this.fail(status, file, address);
      if (status === 'loaded') this.onStatus(status, file);
    };
    picture.onload = () => settle('loaded');
    picture.onerror = () => settle('failed');
    this.timer = setTimeout(() => settle('timeout'), ANSWER_MS);
    this.onStatus('loading', file);
    picture.src = address;
    // The next page shows at once when it is turned.
    if (page < file.pageCount) new Image().src = pagePicture(file.url, page + 1, 0);
  }

  hide(): void {
    clearTimeout(this.timer);
    this.address = '';
    this.picture?.remove();
    this.picture = undefined;
  }

  /** Loads a page anew that has failed. */
  retry(): void {
    if (!this.picture) this.address = '';
  }

  drawOn(context: CanvasRenderingContext2D, width: number, height: number): void {
    if (!this.picture) return;
    const { naturalWidth, naturalHeight } = this.picture;
    const scale = Math.min(width / naturalWidth, height / naturalHeight);
    const w = naturalWidth * scale;
    const h = naturalHeight * scale;
    context.drawImage(this.picture, (width - w) / 2, (height - h) / 2, w, h);
  }

  private replace(picture: HTMLImageElement): void {
    this.picture?.remove();
    this.picture = picture;
    this.layer.append(picture);
  }

  private fail(status: PageStatus, file: BoardFile, address: string): void {
    this.picture?.remove();
    this.picture = undefined;
    const reports = (this.reports.get(address) ?? 0) + 1;
    this.reports.set(address, reports);
    if (reports <= REPORTS_PER_ADDRESS) this.onStatus(status, file);
  }
}
