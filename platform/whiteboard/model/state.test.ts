/*
 * Applies unusual but possible sequences of actions to a new board state and checks that the
 * result can still be used.
 */
import { expect, test } from 'vitest';
import { DEFAULT_FILE, type BoardAction } from '../wire';
import { apply } from './apply';
import { BoardState } from './state';

/** Records that no client of ours makes, but anybody in a class can send. */
function boardAfter(...actions: BoardAction[]): BoardState {
  const state = new BoardState();
  // The position in the list serves as the clock, so the actions count in the order given.
  actions.forEach((action, clock) => {
    const stamp = { clock, instance: 'other' };
    apply(state, action, { boardId: DEFAULT_FILE, operator: 'lu_1', stamp, age: 0 });
  });
  return state;
}

test('a file whose first page another file has taken leaves no file without a page', () => {
  // The default file takes the id first. If 'f' were added all the same, its current page would be
  // missing from `pages` after the deletion.
  const { outline } = boardAfter(
    { action: 101, fid: DEFAULT_FILE, id: '1#f' },
    { action: 201, fid: 'f', kind: 'document', title: '', url: '', pages: 1 },
    { action: 102, fid: DEFAULT_FILE, id: '1#f' },
  );
  for (const { currentPage } of outline.files.values()) expect(outline.pages.has(currentPage)).toBe(true);
});

test('a line of any length can be drawn', () => {
  const p = Array.from({ length: 400_000 }, () => 1);
  const { drawings } = boardAfter({ action: 2, el: 'other.1', x: 1, y: 1, p, w: 50, c: 'red', end: 1 });
  expect(drawings.on(DEFAULT_FILE)).toHaveLength(1);
});
