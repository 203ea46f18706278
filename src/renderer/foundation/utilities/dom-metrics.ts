/*
 * Stateless helpers for finding and blurring elements, judging pointer moves and writing CSS
 * lengths.
 */
import { MOVED_PX } from './dragging';

export function resolveElement(target: HTMLElement | string | null | undefined): HTMLElement | null {
  return typeof target === 'string' ? document.querySelector<HTMLElement>(target) : (target ?? null);
}

export function blurActive(): void {
  const focused = document.activeElement;
  // With nothing focused the active element is usually the body, which is left alone.
  if (focused instanceof HTMLElement && focused !== document.body) focused.blur();
}

/** Tells a drag from a click with an unsteady hand. */
export function isRealMove(offset: { x: number; y: number }): boolean {
  // Each axis counts alone: (3, 3) is still a click, (4, 0) a drag.
  return Math.abs(offset.x) > MOVED_PX || Math.abs(offset.y) > MOVED_PX;
}

export function toPx(length: number): string {
  return `${length}px`;
}

/** (1, 3) → "33.33%" */
export function toPercent(part: number, whole: number): string {
  // `whole` must not be 0.
  return `${((part / whole) * 100).toFixed(2)}%`;
}
