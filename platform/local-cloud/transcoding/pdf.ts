import { getDocumentProxy } from 'unpdf';
import { escapeMarkup } from '../http/page';
import { drawPage, type PageSet } from './drawing';

const WIDTH = 1280;
const MOST_PAGES = 300;

/** Texts where they stand on the page. */
export async function readPdf(bytes: Uint8Array): Promise<PageSet> {
  const document = await getDocumentProxy(bytes);
  const pages: string[] = [];
  let size = { width: WIDTH, height: 720 };
  for (let number = 1; number <= Math.min(document.numPages, MOST_PAGES); number++) {
    const page = await document.getPage(number);
    const scale = WIDTH / page.getViewport({ scale: 1 }).width;
    const viewport = page.getViewport({ scale });
    const height = Math.round(viewport.height);
    if (number === 1) size = { width: WIDTH, height };

    const { items } = await page.getTextContent();
    const texts = items.map((item) => {
      if (!('str' in item) || !item.str.trim()) return '';
      const [a = 1, b = 0, , , x = 0, y = 0] = item.transform as number[];
      const [left, top] = viewport.convertToViewportPoint(x, y);
      const letters = Math.hypot(a, b) * scale;
      const turned = b ? ` transform="rotate(${(-Math.atan2(b, a) * 180) / Math.PI} ${left} ${top})"` : '';
      return (
        `<text x="${left.toFixed(1)}" y="${top.toFixed(1)}" font-size="${letters.toFixed(1)}" fill="#1f2533"` +
        ` textLength="${(item.width * scale).toFixed(1)}" lengthAdjust="spacingAndGlyphs"${turned}>${escapeMarkup(item.str)}</text>`
      );
    });
    pages.push(drawPage(WIDTH, height, texts.join('')));
    page.cleanup();
  }
  await document.destroy();
  return { ...size, pages };
}
