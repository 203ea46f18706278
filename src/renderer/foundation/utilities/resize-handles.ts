/** Constants of everything that can be dragged and resized: video tiles, tool windows. */

export const STYLE_KEYS = [
  'paddingLeft',
  'paddingRight',
  'paddingTop',
  'paddingBottom',
  'marginLeft',
  'marginRight',
  'marginTop',
  'marginBottom',
  'borderLeftWidth',
  'borderRightWidth',
  'borderTopWidth',
  'borderBottomWidth',
] as const;

export type Axis = 'x' | 'y';

/** A press that moves no further is a click. */
export const MOVED_PX = 3;

export const ResizeHandles = {
  up: 'resize-top',
  right: 'resize-right',
  down: 'resize-bottom',
  left: 'resize-left',
  upLeft: 'resize-top-left',
  upRight: 'resize-top-right',
  downLeft: 'resize-bottom-left',
  downRight: 'resize-bottom-right',
} as const;

export type ResizeDirection = keyof typeof ResizeHandles;

export const DRAG_ACTION = 'drag';

export const POSITIONED = ['relative', 'absolute', 'fixed'] as const;

/** Elements that keep the pointer for themselves, but for the input types below. */
export const FORM_TAGS = ['TEXTAREA', 'INPUT', 'SELECT', 'OPTION'] as const;
export const INPUT_TYPES_WITHOUT_TEXT = ['radio', 'checkbox', 'button', 'submit', 'image', 'file'] as const;

/** Event that begins a drag → events that carry it on and end it. */
export const DRAG_EVENTS = {
  mousedown: { move: 'mousemove', end: 'mouseup' },
  touchstart: { move: 'touchmove', end: 'touchend' },
  pointerdown: { move: 'pointermove', end: 'pointerup' },
} as const;

export const PointerPlace = { outside: 0, inside: 1 } as const;
export type PointerPlace = (typeof PointerPlace)[keyof typeof PointerPlace];

/** How videos stand on the board. Wire value `on_board_mode`. */
export const OnBoardMode = { adaptive: 0, free: 1 } as const;
export type OnBoardMode = (typeof OnBoardMode)[keyof typeof OnBoardMode];

export const DropTarget = {
  overflow: 0,
  toPlatform: 1,
  toBoard: 2,
  insideNormalDrag: 3,
  outsideNormalDrag: 4,
} as const;
export type DropTarget = (typeof DropTarget)[keyof typeof DropTarget];

export const StreamKind = { smallStream: 1, bigStream: 2 } as const;

export const FREE_TILE_SIZE = { width: 400, height: 225 } as const;
export const MINIMUM_TILE_SIZE = { width: 224, height: 126 } as const;
