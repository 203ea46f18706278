import { getDocumentProxy, getResolvedPDFJS } from 'unpdf';
import { drawPage, type PageSet } from './drawing';
import { PdfPainter } from './pdf-painter';

const WIDTH = 1280;
const MOST_PAGES = 300;
/** Two sheets of A3 at 600 dots to the inch; a few bytes can claim to be any size. */
const LARGEST_PICTURE_PIXELS = 140_000_000;

/** Pages as they are printed; patterns, colour runs and soft masks are simplified. */
export async function readPdf(bytes: Uint8Array): Promise<PageSet> {
  const { OPS } = await getResolvedPDFJS();
  const operators = Object.fromEntries(Object.entries(OPS).map(([name, code]) => [code, name]));
  // The outlines of all letters: no font of the reader's machine is needed.
  const document = await getDocumentProxy(bytes, {
    disableFontFace: true,
    maxImageSize: LARGEST_PICTURE_PIXELS,
    verbosity: 0,
  });
  const pages: string[] = [];
  let size = { width: WIDTH, height: 720 };

  for (let number = 1; number <= Math.min(document.numPages, MOST_PAGES); number++) {
    const page = await document.getPage(number);
    const scale = WIDTH / page.getViewport({ scale: 1 }).width;
    const viewport = page.getViewport({ scale });
    const height = Math.round(viewport.height);
    if (number === 1) size = { width: WIDTH, height };

    const list = await page.getOperatorList();
    const get = (id: string) => {
      const store = id.startsWith('g_') ? page.commonObjs : page.objs;
      // Outlines are there with their font; pictures may still be on their way.
      if (id.includes('_path_')) return Promise.resolve(store.has(id) ? store.get(id) : '');
      return new Promise<unknown>((resolve) => void store.get(id, resolve));
    };
    const painter = new PdfPainter({ get, operators }, viewport.transform);
    await painter.run(list);
    pages.push(drawPage(WIDTH, height, painter.markup()));
    page.cleanup();
  }
  await document.destroy();
  return { ...size, pages };
}
