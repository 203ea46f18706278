import { escapeMarkup } from '../http/page';
import type { ConversionProblem } from '../world/model';

/** An SVG drawing, or a JPEG picture. */
export type Page = string | Uint8Array;

export interface PageFile {
  /** Page 3 is "3", after its first click "3_1". */
  name: string;
  picture: Page;
}

export interface PageSet {
  /** Of the first page. */
  width: number;
  height: number;
  files: PageFile[];
}

/** Of the name of a thumbnail; the page's comes before it. */
export const THUMBNAIL = '.small';

/** Stands beside a document's pictures from the first one on: by page, how many it has. */
export const STEPS_FILE = 'steps.json';

export function stepsOf(names: readonly string[]): number[] {
  const steps: number[] = [];
  for (const name of names) {
    const page = parseInt(name) - 1;
    steps[page] = (steps[page] ?? 0) + 1;
  }
  return steps;
}

export const nameOf = (page: number, step: number) => (step > 0 ? `${page}_${step}` : `${page}`);

/** Of all pictures, in the order of the pages and their clicks. */
export const namesOf = (steps: readonly number[]): string[] =>
  steps.flatMap((count, index) => Array.from({ length: count }, (_, step) => nameOf(index + 1, step)));

export interface Outline {
  /** Of the first page. */
  width: number;
  height: number;
  /** By page, how many pictures it has: another one for each click. */
  steps: number[];
  problem?: ConversionProblem;
  /** Films or sounds that its pages lack. */
  hasMedia?: boolean;
}

export interface DrawnPage {
  picture: Page;
  /** For rows of pages. Drawings have none: they are small. */
  thumbnail?: Uint8Array;
}

/** Takes one picture after the other; `draw` makes it. */
export type PutPage = (name: string, draw: () => Promise<DrawnPage>, outline: Outline) => Promise<void>;

export interface Frame {
  x: number;
  y: number;
  width: number;
  height: number;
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

interface TextStyle {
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

/** Stands for a page that can't be drawn. People of both languages look at it. */
export function drawBrokenPage({ width, height }: Pick<Outline, 'width' | 'height'>): Page {
  const size = width / 32;
  const line = (text: string, at: number) =>
    drawText(text, width / 2, height / 2 + at * size, { size, colour: '#6b7385', anchor: 'middle' });
  const texts = line('这一页无法显示', -0.5) + line('This page cannot be shown', 1.2);
  return drawPage(width, height, texts);
}
