import { readDocument } from './document';
import type { PageSet } from './drawing';
import { convertOffice } from './office';
import { openPackage } from './package';
import { readPdf } from './pdf';
import { readSlides } from './slides';
import { spreadClicks, type SpreadDeck } from './spread-clicks';

const READERS: Record<string, (bytes: Uint8Array) => Promise<PageSet>> = {
  pptx: async (bytes) => readSlides(await openPackage(bytes)),
  docx: async (bytes) => readDocument(await openPackage(bytes)),
};

/** Pages that show a slide after each of its clicks, put back to their slide. */
function gather({ pages, ...size }: PageSet, { clicks }: SpreadDeck): PageSet {
  const rest = [...pages];
  const slides = clicks.map((count) => rest.splice(0, 1 + count));
  if (rest.length > 0 || slides.some(([page]) => !page)) throw new Error('the slides are not complete');
  return { ...size, pages: slides.map(([page]) => page!), steps: slides.map(([, ...steps]) => steps) };
}

async function readByOffice(office: string, suffix: string, bytes: Uint8Array): Promise<PageSet> {
  if (suffix !== 'pptx') return readPdf(await convertOffice(office, suffix, bytes));
  const deck = await spreadClicks(bytes);
  return gather(await readPdf(await convertOffice(office, suffix, deck.bytes)), deck);
}

export interface DocumentFile {
  suffix: string;
  bytes: Uint8Array;
  /** The machine's LibreOffice, which knows the old formats too, and every detail of the new ones. */
  office?: string;
}

/** Page pictures of a document; fails for what cannot be read. */
export async function readPages({ suffix, bytes, office }: DocumentFile): Promise<PageSet> {
  if (suffix === 'pdf') return readPdf(bytes);
  const read = READERS[suffix];
  const byOffice = office && (await readByOffice(office, suffix, bytes).catch((error: Error) => error));
  if (byOffice && !(byOffice instanceof Error)) return byOffice;
  if (read) return read(bytes);
  throw byOffice || new Error(`without LibreOffice no ${suffix} file can be read`);
}
