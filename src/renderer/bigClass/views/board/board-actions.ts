import type { BoardRecord } from '@foundation/board';

/** Numbers of the actions in the board's records. */
export const BoardActions = {
  DRAWN: 2,
  POINTED: 13,
  ZOOMED: 301,
  /** Another board is shown. */
  SHOWN: 401,
} as const;

interface Point {
  x: number;
  y: number;
}
export interface BoardAction extends Partial<Point> {
  action: number;
  endPoint?: Point;
  toBoardId?: string;
}

export const actionsOf = (value: BoardRecord['value']): BoardAction[] => value?.actions ?? [];

/** Where on the board (0 to 10000) somebody is at work. */
export function pointOf({ action, x, y, endPoint }: BoardAction): Point | undefined {
  if (!x && action !== BoardActions.SHOWN && endPoint) return endPoint;
  const isAtPoint = action === BoardActions.DRAWN || action === BoardActions.POINTED;
  return isAtPoint && x !== undefined && y !== undefined ? { x, y } : undefined;
}
