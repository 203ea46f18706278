import { Outline, OutlineLog, type Page } from './outline';
import { Drawings } from './drawings';

/** Everything that a board shows, as plain data. */
export class BoardState {
  outline = new Outline();
  readonly log = new OutlineLog();
  readonly drawings = new Drawings();
  /** Steps of each page of slides, as far as they have been read. */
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
