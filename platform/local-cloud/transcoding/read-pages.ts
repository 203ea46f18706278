import { formatOf, type DocumentFormat } from './content';
import { readDocument } from './document';
import { stepsOf, type Outline, type PageSet, type PutPage } from './drawing';
import { holdsMedia } from './media';
import { convertOffice } from './office';
import { openPackage } from './package';
import { readPdf } from './pdf';
import { UnreadableDocument } from './problems';
import { readSlides } from './slides';
import { spreadClicks } from './spread-clicks';
import { spreadOldClicks } from './spread-old-clicks';

export interface DocumentFile {
  bytes: Uint8Array;
  /** The machine's LibreOffice, which knows every format and every detail. */
  office?: string;
  /** What other threads want of the reader, by `orders.ts`; it looks between two pages of a PDF. */
  orders?: Int32Array;
}

/** Texts, tables and pictures of the newer formats; for machines without LibreOffice. */
const OWN_READERS: Partial<Record<DocumentFormat, (bytes: Uint8Array) => Promise<PageSet>>> = {
  pptx: async (bytes) => readSlides(await openPackage(bytes)),
  docx: async (bytes) => readDocument(await openPackage(bytes)),
};

/** A presentation in a format whose slides can be changed. */
async function slidesOf({ office, bytes }: DocumentFile, format: DocumentFormat) {
  if (format === 'pptx') return bytes;
  return office && format === 'ppt' ? convertOffice(office, format, bytes, 'odp') : undefined;
}

async function readByOffice(
  { office = '', bytes, orders }: DocumentFile,
  format: DocumentFormat,
  slides: Uint8Array | undefined,
  put: PutPage,
) {
  const isNew = format === 'pptx';
  const spread = slides && (await (isNew ? spreadClicks : spreadOldClicks)(slides).catch(() => undefined));
  const spreadPdf = spread && (await convertOffice(office, isNew ? format : 'odp', spread.bytes));
  const outline = spreadPdf && (await readPdf(spreadPdf, put, { orders, names: spread.names }));
  if (outline) return outline;
  // Also a presentation without clicks, or whose clicks can't be shown one by one.
  const pdf = await convertOffice(office, format, bytes);
  return pdf && readPdf(pdf, put, { orders });
}

async function readByItself(format: DocumentFormat, bytes: Uint8Array, put: PutPage): Promise<Outline> {
  const { files, ...size } = await OWN_READERS[format]!(bytes);
  const outline = { ...size, steps: stepsOf(files.map(({ name }) => name)) };
  for (const { name, picture } of files) await put(name, async () => ({ picture }), outline);
  return { ...outline, problem: 'simplified' };
}

/** Pictures of a document's pages; fails with an `UnreadableDocument`. */
export async function readPages(document: DocumentFile, put: PutPage): Promise<Outline> {
  const { bytes, office, orders } = document;
  const format = formatOf(bytes);
  try {
    if (format === 'pdf') return (await readPdf(bytes, put, { orders }))!;
    const slides = await slidesOf(document, format);
    const hasMedia = slides && (await holdsMedia(slides).catch(() => false));
    const outline =
      (office && (await readByOffice(document, format, slides, put))) ||
      (OWN_READERS[format] && (await readByItself(format, bytes, put)));
    if (outline) return { ...outline, hasMedia };
  } catch (error) {
    if (error instanceof UnreadableDocument) throw error;
    throw new UnreadableDocument('damaged', (error as Error).message);
  }
  throw new UnreadableDocument(office ? 'damaged' : 'oldFormat');
}
