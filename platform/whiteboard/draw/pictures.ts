import type { Size } from '@common/geometry';
import { wait } from '@common/wait';
import { GRID } from '../wire';
import type { PictureElement } from '../model/elements';
import { PictureCopier } from './copier';
import { fetchPicture, isDrawing, NoPicture, openFile, openPicture } from './picture-files';

/** A saved board is at least as wide, for a sharp picture also of a small one. */
export const LEAST_SAVED_PIXELS = 1920;
/** Of one picture: while it is decoded it takes four times as many bytes. */
const LARGEST_PIXELS = 100e6;
/** Of all copies together, at four bytes each. */
const MOST_PIXELS = 64e6;
/** No copy takes more of what is left: of too many large ones the later ones are less sharp. */
const LARGEST_PART = 1 / 8;
/** Of copies that aren't shown, but may come back by an undo or a turned page. */
const MOST_SPARE_PIXELS = 16e6;
const LOOK_MS = 50;
/** Twice as long after each further failure. */
const FIRST_RETRY_MS = 2000;
const LONGEST_RETRY_MS = 30_000;

interface BoardPicture {
  url: string;
  /** What is painted: a copy, or the picture itself where there can be no copy. */
  shown?: HTMLImageElement | ImageBitmap;
  /** Copies are made from it. */
  file?: Blob;
  size: Size;
  /** Of the latest copy, be it only asked for, to the picture's own size. */
  scale: number;
  /** "final": another request would get the same answer. */
  failure?: 'passing' | 'final';
}

const pixelsOf = ({ width, height }: Size): number => width * height;
export const isTooLarge = (picture: Size): boolean => pixelsOf(picture) > LARGEST_PIXELS;

/**
 * The board's pictures, as copies no larger than they are seen: some kilobytes can hold a picture that takes seconds
 * to decode, and each painting could decode it anew. Those that fail are not drawn.
 */
export class PictureStore {
  private readonly pictures = new Map<string, BoardPicture>();
  private readonly waiting = new Set<BoardPicture>();
  private readonly copier = new PictureCopier();
  private isCopying = false;
  private isClosed = false;
  private board: Size = { width: 0, height: 0 };

  constructor(private readonly onChange: (url: string) => void) {}

  readonly get = ({ url, box }: PictureElement): HTMLImageElement | ImageBitmap | undefined => {
    const picture = this.pictures.get(url) ?? this.load(url);
    const { file, size, scale, shown } = picture;
    if (!file || picture.failure) return shown;
    const width = (box.w / GRID) * this.board.width;
    const height = (box.h / GRID) * this.board.height;
    const needed = Math.min(1, Math.max(width / size.width, height / size.height));
    if (needed > scale) {
      picture.scale = needed;
      this.waiting.add(picture);
      void this.copyAll();
    }
    return shown;
  };

  /** Takes the pixels of the whole board, as it is magnified now. */
  fit({ width, height }: Size): void {
    const enlarged = Math.max(1, LEAST_SAVED_PIXELS / Math.max(1, width));
    this.board = { width: width * enlarged, height: height * enlarged };
  }

  /** Ends when all these can be painted or have failed, at the latest after this time. */
  async ready(elements: readonly PictureElement[], longest: number): Promise<void> {
    const end = performance.now() + longest;
    const isMissing = (element: PictureElement) =>
      !this.get(element) && !this.pictures.get(element.url)!.failure;
    while (!this.isClosed && performance.now() < end && elements.filter(isMissing).length > 0) {
      await wait(LOOK_MS);
    }
  }

  /** Gives back the memory of pictures that are not among these, and asks for them no more. */
  keep(elements: readonly PictureElement[]): void {
    const kept = new Set(elements.map(({ url }) => url));
    let spare = 0;
    for (const picture of [...this.pictures.values()].reverse()) {
      const { url, shown, file, failure } = picture;
      if (kept.has(url)) continue;
      if (shown) spare += pixelsOf(shown);
      // What is on its way comes anyway: the page may be turned back, or be waited for.
      const isOfNoUse = shown ? spare > MOST_SPARE_PIXELS : file !== undefined || failure === 'passing';
      if (isOfNoUse) this.drop(picture);
    }
  }

  /** Failed pictures are loaded again when they are next drawn. */
  retry(): void {
    for (const picture of this.pictures.values()) if (picture.failure) this.drop(picture);
  }

  close(): void {
    this.isClosed = true;
    this.copier.end();
    for (const picture of this.pictures.values()) this.drop(picture);
  }

  private drop(picture: BoardPicture): void {
    this.pictures.delete(picture.url);
    this.waiting.delete(picture);
    if (picture.shown instanceof ImageBitmap) picture.shown.close();
  }

  private load(url: string): BoardPicture {
    const picture: BoardPicture = { url, size: { width: 0, height: 0 }, scale: 0 };
    this.pictures.set(url, picture);
    void this.open(picture);
    return picture;
  }

  /** Tries again until the picture is there, or of no use any more: the line may be broken. */
  private async open(picture: BoardPicture): Promise<void> {
    const isNeeded = () => !this.isClosed && this.pictures.get(picture.url) === picture;
    for (let pause = FIRST_RETRY_MS; isNeeded(); pause *= 2) {
      try {
        await this.read(picture);
        return this.onChange(picture.url);
      } catch (error) {
        picture.failure = error instanceof NoPicture ? 'final' : 'passing';
        if (picture.failure === 'final') return;
      }
      await wait(Math.min(pause, LONGEST_RETRY_MS));
    }
  }

  private async read(picture: BoardPicture): Promise<void> {
    const { url } = picture;
    let file = await fetchPicture(url);
    const itself = file ? undefined : await openPicture(url);
    // It can be shown: perhaps the line was broken for a moment only.
    file ??= await fetchPicture(url);
    const image = itself && !file ? itself : await openFile(file!);
    const isCopied = file !== undefined && !isDrawing(file);
    picture.failure = isCopied && isTooLarge(image) ? 'final' : undefined;
    if (isCopied) Object.assign(picture, { file, size: { width: image.width, height: image.height } });
    else picture.shown = image;
  }

  private async copyAll(): Promise<void> {
    if (this.isCopying) return;
    this.isCopying = true;
    while (this.waiting.size > 0) {
      // A usual picture doesn't wait for many large ones.
      const [next] = [...this.waiting].sort((one, other) => pixelsOf(one.size) - pixelsOf(other.size));
      this.waiting.delete(next!);
      await this.copy(next!);
    }
    this.isCopying = false;
    this.copier.end();
  }

  private async copy(picture: BoardPicture): Promise<void> {
    const file = picture.file!;
    try {
      const copy = await this.copier.copy(file, this.sizeOfCopy(picture));
      if (this.pictures.get(picture.url) !== picture) return copy?.close();
      if (copy) {
        if (picture.shown instanceof ImageBitmap) picture.shown.close();
        picture.shown = copy;
      } else if (!picture.shown) {
        picture.file = undefined;
        picture.shown = await openPicture(file);
      }
    } catch {
      picture.failure = picture.shown ? undefined : 'final';
    }
    this.onChange(picture.url);
  }

  private sizeOfCopy({ size, scale }: BoardPicture): Size {
    const copies = [...this.pictures.values()].flatMap(({ shown }) =>
      shown instanceof ImageBitmap ? shown : [],
    );
    const left = MOST_PIXELS - copies.reduce((sum, copy) => sum + pixelsOf(copy), 0);
    const largest = Math.sqrt((left * LARGEST_PART) / pixelsOf(size));
    const side = (length: number) => Math.max(1, Math.round(length * Math.min(scale, largest)));
    return { width: side(size.width), height: side(size.height) };
  }
}
