import type { BoardAction } from '../wire';

/** The actions that undo and redo one action of this user. */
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

/** Undo and redo lists of this user, one for each board. */
export class UndoLists {
  private readonly lists = new Map<string, { steps: Undoable[]; next: number }>();

  remember(boardId: string, step: Undoable): void {
    const list = this.lists.get(boardId) ?? { steps: [], next: 0 };
    list.steps.splice(list.next, Infinity, step);
    list.next = list.steps.length;
    this.lists.set(boardId, list);
  }

  /** `act` returns whether anything changed; steps without effect, undone by others meanwhile, are skipped. */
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
