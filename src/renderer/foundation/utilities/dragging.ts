/** Constants of everything that can be dragged and resized. */

export type Axis = 'x' | 'y';

/** A press that moves no further is a click. */
export const MOVED_PX = 3;

export const POSITIONED = ['relative', 'absolute', 'fixed'] as const;

/** Elements that keep the pointer for themselves, but for the input types below. */
export const FORM_TAGS = ['TEXTAREA', 'INPUT', 'SELECT', 'OPTION'] as const;
export const INPUT_TYPES_WITHOUT_TEXT = ['radio', 'checkbox', 'button', 'submit', 'image', 'file'] as const;
