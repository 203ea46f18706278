/** Constants of everything that can be dragged and resized. */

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
