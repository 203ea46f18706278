import { readDocument } from './document';
import { coverPage, type PageSet } from './drawing';
import { openPackage } from './package';
import { readPdf } from './pdf';
import { readSlides } from './slides';

const READERS: Record<string, (bytes: Uint8Array) => Promise<PageSet>> = {
  pdf: readPdf,
  pptx: async (bytes) => readSlides(await openPackage(bytes)),
  docx: async (bytes) => readDocument(await openPackage(bytes)),
};

/** Page pictures of a document; older or broken files show at least their name. */
export async function readPages(name: string, suffix: string, bytes: Uint8Array): Promise<PageSet> {
  const read = READERS[suffix];
  const result = read && (await read(bytes).catch(() => undefined));
  return result?.pages.length ? result : coverPage(name);
}
