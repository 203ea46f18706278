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

/** Interface of the board for its tools. */
export interface ToolHost {
  readonly state: BoardState;
  readonly surface: Surface;
  /** Only lines have an arrow. */
  readonly brush: { thickness: number; color: string; hasArrow: boolean };
  readonly text: { size: number; color: string };
  /** Milliseconds between the messages of a growing stroke. */
  readonly strokeInterval: number;
  zoomStep(): number;
  /** Visible elements that this user may erase, move and size: students only their own. */
  changeable(): BoardElement[];
  newElementId(): string;
  /** Applies, sends and stores an action of this user. */
  act(action: BoardAction): void;
  /** Sends and stores an action that is applied already. */
  tell(action: BoardAction): void;
  /** Adds an undo step. */
  remember(step: Undoable): void;
  /** `isShared` is false for the steps of a drag that are not sent. */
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
  /** Before another tool or page: finish or cancel an unfinished input. */
  leave?(): void;
  /** Called when other members have changed elements of the shown board. */
  follow?(): void;
}
