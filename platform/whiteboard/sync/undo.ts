import type { BoardAction } from '../wire';

/** How one own action is taken back and done again. */
export interface Undoable {
  back: BoardAction;
  again: BoardAction;
}

export const addition = (els: string[]): Undoable => ({
  back: { action: 7, els },
  again: { action: 8, els },
});
export const removal = (els: string[]): Undoable => ({
  back: { action: 8, els },
  again: { action: 7, els },
});

/** The own actions on each board, one by one. */
export class UndoLists {
  private readonly lists = new Map<string, { steps: Undoable[]; next: number }>();

  remember(boardId: string, step: Undoable): void {
    const list = this.lists.get(boardId) ?? { steps: [], next: 0 };
    list.steps.splice(list.next, Infinity, step);
    list.next = list.steps.length;
    this.lists.set(boardId, list);
  }

  /** `act` answers whether anything changed: what others have undone meanwhile costs no key press. */
  undo(boardId: string, act: (action: BoardAction) => boolean): void {
    const list = this.lists.get(boardId);
    while (list && list.next > 0) {
      list.next -= 1;
      if (act(list.steps[list.next]!.back)) return;
      list.steps.splice(list.next, 1);
    }
  }

  redo(boardId: string, act: (action: BoardAction) => boolean): void {
    const list = this.lists.get(boardId);
    while (list && list.next < list.steps.length) {
      if (act(list.steps[list.next]!.again)) {
        list.next += 1;
        return;
      }
      list.steps.splice(list.next, 1);
    }
  }
}
