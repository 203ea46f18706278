import { Outline, OutlineLog, type Page } from './outline';
import { Drawings } from './drawings';

/** The board's whole state as plain data. */
export class BoardState {
  outline = new Outline();
  readonly log = new OutlineLog();
  readonly drawings = new Drawings();
  /** Animation steps of each page, by file, once loaded. */
  readonly steps = new Map<string, number[]>();

  file() {
    return this.outline.file();
  }

  page(): Page {
    return this.outline.page();
  }

  stepsOf({ fileId, number, step }: Page): number {
    return Math.max(this.steps.get(fileId)?.[number - 1] ?? 1, step + 1);
  }
}
