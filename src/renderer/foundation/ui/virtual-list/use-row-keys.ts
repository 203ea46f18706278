import type { ShallowRef } from 'vue';
import { reachableIn } from '../overlays/focus';

const ROW_STEPS: Partial<Record<string, number>> = { ArrowUp: -1, ArrowDown: 1 };
const STEPS_IN_ROW: Partial<Record<string, number>> = { ArrowLeft: -1, ArrowRight: 1 };

type Place = Readonly<ShallowRef<HTMLElement | null>>;

/**
 * Makes a long list one stop for Tab. From there the arrows lead up and down through the rows, and left and
 * right through what a row offers. It begins with the element marked `data-row-start`, else with the row itself.
 */
export function useRowKeys(isOn: () => boolean, frame: Place, block: Place, end: Place) {
  /** Not after a press of the mouse: then the arrows belong to the page, which may turn its slides by them. */
  let isByKeyboard = false;

  function focus(element: HTMLElement): void {
    if (element.tabIndex < 0) element.tabIndex = -1;
    element.focus();
  }

  const startOf = (row: HTMLElement) => row.querySelector<HTMLElement>('[data-row-start]') ?? row;

  function stepRows(distance: number): void {
    const rows = ([...block.value!.children] as HTMLElement[]).filter((row) => row.offsetHeight > 0);
    const current = rows.findIndex((row) => row.contains(document.activeElement));
    const { bottom } = frame.value!.getBoundingClientRect();
    const isArriving = document.activeElement === frame.value;
    const next = isArriving
      ? rows.findLast((row) => row.getBoundingClientRect().top < bottom)
      : rows[current + distance];
    if (next) focus(startOf(next));
    // Before the first row there may be a button for older ones.
    else if (distance < 0) reachableIn(frame.value!)[0]?.focus();
  }

  function stepInRow(distance: number): void {
    const rows = [...block.value!.children] as HTMLElement[];
    const row = rows.find((one) => one.contains(document.activeElement));
    if (!row) return;
    const stops = [startOf(row), ...reachableIn(row)];
    const next = stops[stops.indexOf(document.activeElement as HTMLElement) + distance];
    if (next) focus(next);
  }

  /** Tab goes on from the list's edge, which no key press reaches by itself. */
  function leave({ shiftKey }: KeyboardEvent): void {
    (shiftKey ? frame : end).value?.focus({ preventScroll: true });
  }

  return {
    press: () => void (isByKeyboard = false),

    onFocus({ target, relatedTarget }: FocusEvent): void {
      const element = target as HTMLElement;
      if (!isOn() || frame.value?.contains(relatedTarget as Node | null)) return;
      isByKeyboard = element.matches(':focus-visible');
      // Backwards Tab arrives at the list's end.
      if (isByKeyboard && element !== frame.value) frame.value?.focus({ preventScroll: true });
    },

    onKeydown(event: KeyboardEvent): void {
      if (!isOn()) return;
      if (event.key === 'Tab') leave(event);
      const rows = ROW_STEPS[event.key];
      const inRow = STEPS_IN_ROW[event.key];
      if (!isByKeyboard || !(rows || inRow)) return;
      event.preventDefault();
      if (rows) stepRows(rows);
      else stepInRow(inRow!);
    },
  };
}
