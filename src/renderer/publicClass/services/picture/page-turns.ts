import { steadyNow } from '@common/steady-time';
import { isOwn, usePictureModule, useStatusBarModule } from '../../store';
import type { BoardService } from '../contract';

/** A turn whose end the whiteboard never tells is over after this time. */
const LONGEST_TURN_MS = 3000;
const END_NOTICE_MS = 1000;

function isPresenting(): boolean {
  const { page } = usePictureModule();
  return page !== undefined && page.kind === useStatusBarModule().uiMode && isOwn(page.userId);
}

/** Turns the pages of what this teacher presents, one at a time. */
export class PageTurns {
  private turning: ReturnType<typeof setTimeout> | undefined;
  private lastNotice = 0;

  constructor(
    private readonly board: BoardService,
    /** There is no page after the last one, or before the first. */
    private readonly onLast: (by: 1 | -1) => void,
  ) {
    board.on('gotoBoard', () => this.end());
    board.on('stepChanged', () => this.end());
  }

  turn(by: 1 | -1): void {
    const { board } = this;
    const { index, pages, step, stepCount } = board.shown;
    if (this.turning || !isPresenting()) return;
    const isStep = by > 0 ? step < stepCount - 1 : step > 0;
    if (!isStep && !pages[index + by]) {
      this.tellLast(by);
      return;
    }
    this.turning = setTimeout(() => this.end(), LONGEST_TURN_MS);
    if (isStep) board.board?.[by > 0 ? 'nextStep' : 'prevStep']();
    else board.board?.[by > 0 ? 'nextBoard' : 'prevBoard']();
  }

  private end(): void {
    clearTimeout(this.turning);
    this.turning = undefined;
  }

  private tellLast(by: 1 | -1): void {
    if (steadyNow() - this.lastNotice < END_NOTICE_MS) return;
    this.lastNotice = steadyNow();
    this.onLast(by);
  }
}
