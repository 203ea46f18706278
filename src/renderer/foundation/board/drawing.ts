/*
 * Turns choices made in the room's tools into calls on the whiteboard: tool, pen style and
 * pointers. `setPenStyle` goes through `chooseTool` when the style names a tool.
 */
import type { Whiteboard } from '@platform/whiteboard';
import { TOOL_CURSORS, USUAL } from './cursors';
import type { PenStyle, PenType } from './pen-style/pen-style';
import { BoardTools } from './tools';

/** Commands of a board. */
export type BoardCommand = 'clear' | 'undo' | 'redo';

const ERASER_WIDTH = 150;

export function chooseTool(board: Whiteboard, type: PenType | BoardCommand): void {
  if (typeof type === 'string') {
    board[type]();
    return;
  }
  const [tool, endArrow] = typeof type === 'number' ? [type, 0] : type;
  // Set on every choice, so a plain tool, which counts as 0, loses the arrow of an earlier pair.
  board.setLineStyle({ endArrow });
  if (board.getToolType() !== tool) board.setToolType(tool);
  if (tool === BoardTools.eraser) board.setBrushThin(ERASER_WIDTH);
}

export function setPenStyle(board: Whiteboard, { weight, color, font, type }: PenStyle): void {
  // A font marks a text style: type and weight are then ignored.
  if (font) {
    board.setTextSize(font);
    if (color) board.setTextColor(color);
    return;
  }
  // The tool comes first, since choosing the eraser sets its own width, which a given weight then
  // replaces.
  if (type) chooseTool(board, type);
  if (weight) board.setBrushThin(weight);
  if (color) board.setBrushColor(color);
}

/** The tools' own pointers; only the laser has one for those who may not draw. */
export function showCursors(board: Whiteboard): void {
  for (const [tool, cursor] of Object.entries(TOOL_CURSORS)) {
    const isUsed = board.isDrawEnable() || Number(tool) === BoardTools.laser;
    board.setCursor(Number(tool), isUsed ? cursor : USUAL);
  }
}
