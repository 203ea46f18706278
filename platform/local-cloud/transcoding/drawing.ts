import { escapeMarkup } from '../http/page';

/** Page pictures are drawings: sharp at every size, and made without any graphics library. */

export interface PageSet {
  width: number;
  height: number;
  /** One drawing a page. */
  pages: string[];
  /** By page: how slides look after each click that changes them. */
  steps?: string[][];
}

const FONT = "'PingFang SC','Microsoft YaHei','Noto Sans CJK SC',system-ui,sans-serif";

export const drawPage = (width: number, height: number, content: string, ground = '#fff') =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}" font-family="${FONT}">` +
  `<rect width="${width}" height="${height}" fill="${ground}"/>${content}</svg>`;

const isWide = (character: string) => character > '\u2e7f';
const widthOf = (text: string) =>
  [...text].reduce((sum, character) => sum + (isWide(character) ? 1 : 0.56), 0);

/** Breaks a text into lines; drawings cannot do that by themselves. */
export function wrapText(text: string, size: number, width: number): string[] {
  const lines: string[] = [];
  for (const paragraph of text.split(/\r?\n|\v/)) {
    let line = '';
    for (const word of paragraph.match(/[\u2e80-\uffff]|[^\s\u2e80-\uffff]+\s*|\s+/g) ?? []) {
      if (line && widthOf(line + word.trimEnd()) * size > width) {
        lines.push(line.trimEnd());
        line = '';
      }
      line += word;
    }
    lines.push(line.trimEnd());
  }
  return lines;
}

export interface TextStyle {
  size: number;
  colour?: string;
  bold?: boolean;
  anchor?: 'start' | 'middle' | 'end';
}

export function drawText(text: string, x: number, baseline: number, style: TextStyle): string {
  const { size, colour = '#222', bold, anchor = 'start' } = style;
  const weight = bold ? ' font-weight="700"' : '';
  return (
    `<text x="${x.toFixed(1)}" y="${baseline.toFixed(1)}" font-size="${size.toFixed(1)}" fill="${colour}"` +
    `${weight} text-anchor="${anchor}">${escapeMarkup(text)}</text>`
  );
}

/** For files whose content cannot be read here. */
export function coverPage(name: string): PageSet {
  const [width, height] = [1280, 720];
  const lines = wrapText(name, 52, 1000).slice(0, 4);
  const texts = lines.map((line, index) =>
    drawText(line, 640, 340 - (lines.length - 1) * 36 + index * 72, {
      size: 52,
      bold: true,
      anchor: 'middle',
    }),
  );
  const note = drawText('此文件的内容无法转换，这里只显示文件名', 640, 640, {
    size: 24,
    colour: '#7a8499',
    anchor: 'middle',
  });
  const bar = '<rect width="1280" height="14" fill="#1472ff"/>';
  return { width, height, pages: [drawPage(width, height, bar + texts.join('') + note, '#f7f9fc')] };
}
