import { onScopeDispose, ref, watch } from 'vue';
import type { IconName } from '../../icons';
import type { TextKey } from '../../language';
import { PEN_COLOURS } from '../../utilities/colours';

/** A line with an arrow head is the pair of line and head. */
export type PenType = number | readonly [number, number];

export interface PenStyle {
  color?: string;
  weight?: number;
  type?: PenType;
  font?: number;
}

export type PenAspect = keyof PenStyle;

export interface PenOption {
  value: string | PenType;
  name: TextKey;
  icon?: IconName;
}

const SIZES = ['Small', 'Middle', 'Big'] as const;
const sized = (...values: number[]): PenOption[] =>
  values.map((value, index) => ({ value, name: SIZES[index]! }));

const COLOURS = ['red', 'yellow', 'green', 'blue', 'white', 'black'] as const;

/** The pen styles that a room offers, and its first choice. */
export interface PenChoices {
  options: Readonly<Record<PenAspect, readonly PenOption[]>>;
  first: Readonly<Required<PenStyle>>;
}

export const PEN_CHOICES: PenChoices = {
  options: {
    color: COLOURS.map((colour) => ({ value: PEN_COLOURS[colour], name: `c_colors.${colour}` })),
    weight: sized(25, 50, 100),
    type: [
      { value: 4, name: 'c_line', icon: 'line' },
      { value: [4, 2], name: 'c_arrow', icon: 'arrow' },
      { value: 6, name: 'c_box', icon: 'rect' },
      { value: 5, name: 'c_ellipse', icon: 'oval' },
    ],
    font: sized(160, 320, 640),
  },
  first: { color: PEN_COLOURS.red, weight: 50, type: 4, font: 320 },
};

export const isSameOption = (one: PenOption['value'] | undefined, other: PenOption['value']) =>
  String(one) === String(other);

/** "weight,color" → the aspects to choose, in this order. */
export function aspectsOf(layout: string): PenAspect[] {
  return layout
    .split(',')
    .map((name) => name.trim())
    .filter((name): name is PenAspect => Object.hasOwn(PEN_CHOICES.first, name));
}

/** The style with a default for every aspect of the layout that it lacks. */
export function completeStyle(
  layout: string,
  style: PenStyle = {},
  { first }: Pick<PenChoices, 'first'> = PEN_CHOICES,
): PenStyle {
  const missing = aspectsOf(layout).filter((aspect) => style[aspect] === undefined);
  return { ...style, ...Object.fromEntries(missing.map((aspect) => [aspect, first[aspect]])) };
}

const LEAVE_DELAY_MS = 200;
const LOCK_MS = 100;

/** Closes the previous tool's popup at once when the pointer reaches the next tool during its close delay. */
let closeLast: (() => void) | undefined;

/** When the popup of a tool button opens and closes. */
export function usePenPopup(
  props: { readonly active: boolean; readonly clickable: boolean },
  notify: { hover(): void; hoverLeave(): void },
) {
  const isShown = ref(false);
  let isLocked = false;
  let leaving: ReturnType<typeof setTimeout> | undefined;
  let locking: ReturnType<typeof setTimeout> | undefined;

  // Lock: the click that picks the tool must not close the popup that hovering has just opened.
  watch(
    () => props.active,
    () => {
      isLocked = true;
      clearTimeout(locking);
      locking = setTimeout(() => (isLocked = false), LOCK_MS);
    },
  );

  function hide(): void {
    clearTimeout(leaving);
    closeLast = undefined;
    isShown.value = false;
    notify.hoverLeave();
  }

  onScopeDispose(() => {
    clearTimeout(leaving);
    if (closeLast === hide) closeLast = undefined;
    clearTimeout(locking);
  });

  return {
    isShown,
    toggle(): void {
      if (props.clickable && !isLocked) isShown.value = !isShown.value;
    },
    /** Without `shows` it only closes the previous tool's popup. */
    enter(shows = true): void {
      if (!props.clickable) return;
      clearTimeout(leaving);
      if (closeLast !== hide) closeLast?.();
      closeLast = hide;
      if (shows) isShown.value = true;
      notify.hover();
    },
    leave(): void {
      if (!props.clickable) return;
      clearTimeout(leaving);
      leaving = setTimeout(hide, LEAVE_DELAY_MS);
    },
  };
}

/** Sign of a line type on its tool's button. */
export function iconOfType(type: PenType, { options }: Pick<PenChoices, 'options'> = PEN_CHOICES): IconName {
  return options.type.find((option) => isSameOption(type, option.value))?.icon ?? 'arrow';
}
