import type { BoardAction, Point } from '../wire';
import type { Surface } from '../draw/surface';
import type { BoardElement } from '../model/elements';
import type { BoardState } from '../model/state';
import type { Undoable } from '../sync/undo';

export const ToolType = {
  pen: 1,
  eraser: 2,
  laser: 3,
  line: 4,
  oval: 5,
  rectangle: 6,
  pointSelect: 9,
  select: 10,
  text: 11,
  zoom: 12,
} as const;

export type ToolNumber = (typeof ToolType)[keyof typeof ToolType];

/** Percent */
export function clampScale(scale: number): number {
  return Math.round(Math.min(300, Math.max(100, scale)));
}

/** What tools may do with the board. */
export interface ToolHost {
  readonly state: BoardState;
  readonly surface: Surface;
  /** Only lines have an arrow. */
  readonly brush: { thickness: number; color: string; hasArrow: boolean };
  readonly text: { size: number; color: string };
  zoomStep(): number;
  /** Visible elements that this user may erase, move and size: students only their own. */
  changeable(): BoardElement[];
  newElementId(): string;
  /** Applies, hands out and stores an own action. */
  act(action: BoardAction): void;
  /** Hands out and stores only: the state has it already. */
  tell(action: BoardAction): void;
  /** Keeps what `undo` needs. */
  remember(step: Undoable): void;
  /** While the hand still drags, the others get only some of the steps. */
  setZoom(scale: number, x: number, y: number, isShared?: boolean): void;
  /** A system cursor, until the tool shows another one. */
  showCursor(cursor: string): void;
}

export interface PointerStep extends Point {
  event: PointerEvent;
}

/** Points are on the board's grid, not yet rounded. */
export interface Tool {
  down?(at: PointerStep): void;
  /** All points since the last call. */
  move?(points: Point[], event: PointerEvent): void;
  /** The pointer moves over the board without being pressed. */
  hover?(at: Point, event: PointerEvent): void;
  up?(at: PointerStep): void;
  /** Another tool, page or board comes: finish or drop what is under way. */
  leave?(): void;
  /** Others have changed elements of the shown board. */
  follow?(): void;
}
