/*
 * Lays out the body of a Word document as SVG pages. Each paragraph or table becomes blocks that
 * know their height but not their place; readDocument then stacks them from the top margin down
 * and draws each one once its position is settled. Other elements directly in the body are passed
 * over.
 */
import { drawPage, drawText, wrapText, type PageSet } from './drawing';
import type { OfficePackage } from './package';
import { UnreadableDocument } from './problems';
import { all, at, type Element } from './xml';

/** A4 at 96 dots to the inch, twice as large so that small letters stay readable. */
const WIDTH = 1588;
const HEIGHT = 2246;
const MARGIN = 170;
const TEXT_WIDTH = WIDTH - 2 * MARGIN;

/**
 * A block is never split between pages, so text is cut into one block per line and a table into
 * one per row.
 */
interface Block {
  height: number;
  draw(top: number): string;
}

function textBlocks(text: string, size: number, bold = false, indent = 0): Block[] {
  return wrapText(text, size, TEXT_WIDTH - indent).map((line) => ({
    height: size * 1.7,
    draw: (top) => drawText(line, MARGIN + indent, top + size * 1.2, { size, bold }),
  }));
}

/**
 * Pictures come before the text of their paragraph, wherever they stand in it. A paragraph without
 * text still takes up one blank line, because wrapText returns one empty line for it.
 */
function paragraphBlocks(paragraph: Element, pictureOf: (id: string) => string | undefined): Block[] {
  const pictures = all(paragraph, 'w:drawing').flatMap((drawing): Block[] => {
    const href = pictureOf(all(drawing, 'a:blip')[0]?.attributes['r:embed'] ?? '');
    const extent = all(drawing, 'wp:extent')[0]?.attributes;
    if (!href || !extent) return [];
    // Sizes are in EMU, 9525 to a pixel at 96 dots to the inch, doubled like the page. The
    // smallest factor wins, so width and height both fit and keep their ratio: 5715000 wide
    // becomes 1200, while 11430000 is held to the text width of 1248.
    const scale = Math.min(
      2 / 9525,
      TEXT_WIDTH / Number(extent.cx),
      (HEIGHT - 2 * MARGIN) / Number(extent.cy),
    );
    const [width, height] = [Number(extent.cx) * scale, Number(extent.cy) * scale];
    const draw = (top: number) =>
      `<image x="${MARGIN}" y="${top}" width="${width}" height="${height}" href="${href}"/>`;
    return [{ height: height + 16, draw }];
  });
  const text = all(paragraph, 'w:t', 'w:br', 'w:tab')
    .map((part) => (part.name === 'w:t' ? part.text : part.name === 'w:br' ? '\n' : '    '))
    .join('');
  const style = at(paragraph, 'w:pPr', 'w:pStyle')?.attributes['w:val'] ?? '';
  // Every part of the pattern is optional, so "Heading2" gives 2, while "Title" gives no level and
  // counts as 1 below.
  const level = /^(?:heading|title)?\s*([1-9])?/i.exec(style)?.[1];
  const isHeading = /heading|title/i.test(style) || /^[1-3]$/.test(style);
  const isListed = !!at(paragraph, 'w:pPr', 'w:numPr');
  // Word stores half points: 21, the fallback, means 10.5 points. The first size found holds for
  // the whole paragraph.
  const points = Number(all(paragraph, 'w:sz')[0]?.attributes['w:val'] ?? 21) / 2;
  // Headings get 48, 40 or 32 by level, deeper ones stay at 32. Other text turns points into
  // doubled pixels, so 10.5 becomes about 28, and nothing falls below 8 points.
  const size = isHeading ? 56 - 8 * Math.min(3, Number(level ?? 1)) : Math.max(8, points) * 2.67;
  return [...pictures, ...textBlocks(isListed ? `• ${text}` : text, size, isHeading, isListed ? 40 : 0)];
}

function tableBlocks(table: Element): Block[] {
  return table.children
    .filter(({ name }) => name === 'w:tr')
    .map((row) => {
      const cells = row.children.filter(({ name }) => name === 'w:tc');
      const width = TEXT_WIDTH / Math.max(1, cells.length);
      const texts = cells.map((cell) => {
        const text = all(cell, 'w:p').map((line) =>
          all(line, 'w:t')
            .map((part) => part.text)
            .join(''),
        );
        // The 24 are the 12 of space on either side of the text.
        return wrapText(text.join('\n'), 26, width - 24);
      });
      // The tallest cell sets the height for the row; the 1 keeps a row without cells from
      // collapsing.
      const height = Math.max(...texts.map((lines) => lines.length), 1) * 42 + 16;
      const draw = (top: number) =>
        texts
          .map((lines, column) => {
            const x = MARGIN + column * width;
            const frame = `<rect x="${x}" y="${top}" width="${width}" height="${height}" fill="none" stroke="#aab2c2"/>`;
            return (
              frame +
              lines.map((line, at) => drawText(line, x + 12, top + 38 + at * 42, { size: 26 })).join('')
            );
          })
          .join('');
      return { height, draw };
    });
}

/** Headings, paragraphs, lists, tables and pictures, broken into pages anew. */
export function readDocument(file: OfficePackage): PageSet {
  const path = 'word/document.xml';
  const body = at(file.part(path), 'w:document', 'w:body');
  const relations = file.relations(path);
  if (!body) throw new UnreadableDocument('empty');
  const pictureOf = (id: string) => file.picture(relations[id] ?? '');
  const blocks = body.children.flatMap((element) => {
    if (element.name === 'w:tbl') return tableBlocks(element);
    return element.name === 'w:p' ? paragraphBlocks(element, pictureOf) : [];
  });

  const pages: string[] = [];
  let page = '';
  let y = MARGIN;
  for (const block of blocks) {
    // An empty page is never closed, so a block higher than the page doesn't leave a blank one
    // before it.
    if (page && y + block.height > HEIGHT - MARGIN) {
      pages.push(page);
      page = '';
      y = MARGIN;
    }
    page += block.draw(y);
    y += block.height;
  }
  // A body without blocks still gives one blank page.
  if (page || pages.length === 0) pages.push(page);
  const files = pages.map((content, index) => ({
    name: `${index + 1}`,
    picture: drawPage(WIDTH, HEIGHT, content),
  }));
  return { width: WIDTH, height: HEIGHT, files };
}
