import type { BoardAction, Point } from '../wire';
import type { BoardElement } from '../model/elements';
import type { BoardState, Page } from '../model/state';
import type { Surface } from '../draw/surface';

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

/** How one own action is taken back and done again. */
export interface Undoable {
  back: BoardAction[];
  again: BoardAction[];
}

/** What tools may do with the board. */
export interface ToolHost {
  readonly state: BoardState;
  readonly surface: Surface;
  readonly userId: string;
  readonly brush: { thickness: number; color: string };
  readonly text: { size: number; color: string };
  readonly lineArrow: boolean;
  readonly zoomStep: number;
  page(): Page;
  /** Students touch only their own elements. */
  mayChange(element: BoardElement): boolean;
  newElementId(): string;
  /** Applies, hands out and stores an own action. */
  act(action: BoardAction): void;
  /** Hands out and stores only: the state has it already. */
  tell(action: BoardAction): void;
  /** Keeps what `undo` needs. */
  remember(step: Undoable): void;
  setZoom(scale: number, x: number, y: number): void;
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
  wheel?(event: WheelEvent): void;
  /** Another tool, page or board comes: finish or drop what is under way. */
  leave?(): void;
}
