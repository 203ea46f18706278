import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import type { Canvas, SKRSContext2D } from '@napi-rs/canvas';
import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist';
import { stepsOf, type DrawnPage, type Outline, type PutPage } from './drawing';
import { isPaused, MOST_PAGES, takeNext } from './orders';
import { UnreadableDocument } from './problems';

const WIDTH = 1280;
/** Device pixel ratio of the pictures: boards are zoomed. */
const DENSITY = 1.5;
/** Limits the canvas: a page can have any proportions. */
const MOST_HEIGHT = 6 * WIDTH;
const JPEG_QUALITY = 88;
/** The longer side, in pixels; rows of pages have small ones. */
const THUMBNAIL_SIZE = 320;
const THUMBNAIL_QUALITY = 75;
/** Two sheets of A3 at 600 dots to the inch; a few bytes can claim to be any size. */
const LARGEST_PICTURE_PIXELS = 140_000_000;
/** Of a page tree's root, which names its pages. */
const LONGEST_NODE_BYTES = 64 * 1024;

/** Best first; the last ones are what Linux machines have. */
const SANS = ['PingFang SC', 'Microsoft YaHei', 'Noto Sans CJK SC', 'Noto Sans CJK JP', 'DejaVu Sans'];
const SERIF = ['Songti SC', 'SimSun', 'Noto Serif CJK SC', 'Noto Serif CJK JP', ...SANS];

/** Sets the generic families, which the canvas lacks: fonts that are not embedded fall back to them. */
async function nameFallbackFonts(): Promise<void> {
  const { GlobalFonts } = await import('@napi-rs/canvas');
  const here = new Set(GlobalFonts.families.map(({ family }) => family));
  for (const [alias, families] of Object.entries({ 'sans-serif': SANS, serif: SERIF, monospace: SANS })) {
    const family = families.find((name) => here.has(name));
    if (family) GlobalFonts.setAlias(family, alias);
  }
}

async function openPdf(bytes: Uint8Array) {
  const { getDocument } = await import('pdfjs-dist/legacy/build/pdf.mjs');
  const library = dirname(createRequire(import.meta.url).resolve('pdfjs-dist/package.json'));
  const folder = (name: string) => join(library, name, '/');
  return getDocument({
    data: bytes,
    standardFontDataUrl: folder('standard_fonts'),
    cMapUrl: folder('cmaps'),
    wasmUrl: folder('wasm'),
    iccUrl: folder('iccs'),
    maxImageSize: LARGEST_PICTURE_PIXELS,
    isEvalSupported: false,
    verbosity: 0,
  }).promise.catch((error: Error) => {
    throw new UnreadableDocument(error.name === 'PasswordException' ? 'password' : 'damaged', error.message);
  });
}

/** Of the newest root of the page tree; 0 when it is compressed. */
function countedPages(bytes: Uint8Array): number {
  const file = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length);
  for (let at = file.lastIndexOf('/Count'); at > 0; at = file.lastIndexOf('/Count', at - 1)) {
    const start = Math.max(at - LONGEST_NODE_BYTES, file.lastIndexOf(' obj', at));
    const node = file.toString('latin1', start, at + LONGEST_NODE_BYTES).split('endobj', 1)[0]!;
    if (/\/Type\s*\/Pages\b/.test(node) && !/\/Parent\b/.test(node)) {
      return Number(/\/Count\s+(\d+)/.exec(node)?.[1] ?? 0);
    }
  }
  return 0;
}

interface CanvasFactory {
  create(width: number, height: number): { canvas: Canvas; context: SKRSContext2D };
  destroy(canvas: object): void;
}

/** "3_1" follows "3"; in the file the pictures after a click stand behind all others. */
const byPage = (one: string, other: string) => one.localeCompare(other, 'en', { numeric: true });

interface PdfPages {
  /** Of its pages, where they are not simply counted. */
  names?: string[];
  orders?: Int32Array;
}

/** The first one that isn't broken. */
async function firstPage(document: PDFDocumentProxy): Promise<PDFPageProxy> {
  for (let number = 1; number <= document.numPages; number++) {
    const page = await document.getPage(number).catch(() => undefined);
    if (page) return page;
  }
  throw new UnreadableDocument('damaged');
}

/**
 * A broken page keeps the library from those behind it. When it can't reach the last one, it counts only up to the
 * broken one; in place of a broken first page it has a blank one that isn't in the file.
 */
async function countPages(document: PDFDocumentProxy, counted: number) {
  const { numPages } = document;
  const last = await document.getPage(numPages).catch(() => undefined);
  if (last && (numPages > 1 || last.ref || counted <= 1)) return { numPages };
  if (numPages === 1) throw new UnreadableDocument('damaged');
  const isKnown = counted >= numPages && counted <= MOST_PAGES;
  return isKnown ? { numPages: counted } : { numPages, problem: 'missingPages' as const };
}

/** Renders the pages as JPEG pictures; nothing when there is not one for each of the names. */
export async function readPdf(
  bytes: Uint8Array,
  put: PutPage,
  { names, orders }: PdfPages,
): Promise<Outline | undefined> {
  await nameFallbackFonts();
  // Opening it takes the bytes away.
  const counted = countedPages(bytes);
  const document = await openPdf(bytes);
  const { numPages, problem } = await countPages(document, counted);
  if (names && names.length !== numPages) return undefined;
  const numbers = new Map(
    Array.from({ length: numPages }, (_, index) => [names?.[index] ?? `${index + 1}`, index + 1]),
  );
  const steps = stepsOf([...numbers.keys()]);
  if (steps.length > MOST_PAGES) throw new UnreadableDocument('tooLong');
  const canvases = document.canvasFactory as CanvasFactory;

  const viewportOf = (page: PDFPageProxy, density: number) => {
    const { width, height } = page.getViewport({ scale: 1 });
    return page.getViewport({ scale: density * Math.min(WIDTH / width, MOST_HEIGHT / height) });
  };

  async function drawThumbnail(picture: Canvas): Promise<Uint8Array> {
    const scale = THUMBNAIL_SIZE / Math.max(picture.width, picture.height);
    const [width, height] = [Math.ceil(picture.width * scale), Math.ceil(picture.height * scale)];
    const target = canvases.create(width, height);
    target.context.imageSmoothingQuality = 'high';
    target.context.drawImage(picture, 0, 0, width, height);
    const thumbnail = await target.canvas.encode('jpeg', THUMBNAIL_QUALITY);
    canvases.destroy(target);
    return thumbnail;
  }

  async function draw(number: number): Promise<DrawnPage> {
    const page = await document.getPage(number);
    const viewport = viewportOf(page, DENSITY);
    const target = canvases.create(Math.ceil(viewport.width), Math.ceil(viewport.height));
    // Selects the Chinese glyph variants of shared CJK fonts.
    target.context.lang = 'zh-CN';
    const canvasContext = target.context as unknown as CanvasRenderingContext2D;
    await page.render({ canvas: null, canvasContext, viewport }).promise;
    const picture = await target.canvas.encode('jpeg', JPEG_QUALITY);
    const thumbnail = await drawThumbnail(target.canvas);
    canvases.destroy(target);
    page.cleanup();
    return { picture, thumbnail };
  }

  const { height } = viewportOf(await firstPage(document), 1);
  const outline: Outline = { width: WIDTH, height: Math.round(height), steps, problem };
  const left = [...numbers.keys()].sort(byPage);
  while (left.length > 0 && !isPaused(orders)) {
    const name = takeNext(left, orders);
    await put(name, () => draw(numbers.get(name)!), outline);
  }
  await document.loadingTask.destroy();
  return outline;
}
