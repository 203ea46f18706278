import { MOVED_PX, STYLE_KEYS, type Axis } from './dragging';

type StyleKey = (typeof STYLE_KEYS)[number];

export interface BoxMetrics extends Record<StyleKey, number> {
  isBorderBox: boolean;
  width: number;
  height: number;
  /** Without paddings and borders. */
  innerWidth: number;
  innerHeight: number;
  /** With margins. */
  outerWidth: number;
  outerHeight: number;
}

export function resolveElement(target: HTMLElement | string | null | undefined): HTMLElement | null {
  return typeof target === 'string' ? document.querySelector<HTMLElement>(target) : (target ?? null);
}

export function getStyle(element: Element | null | undefined): CSSStyleDeclaration | undefined {
  if (element) return getComputedStyle(element);
  console.error('error dom!');
  return undefined;
}

export function addClasses(element: Element, names: readonly string[]): void {
  element.classList.add(...names);
}

export function removeClasses(element: Element, names: readonly string[]): void {
  element.classList.remove(...names);
}

export function assignProps<Target extends object, Source extends object>(
  target: Target,
  source: Source,
): Target & Source {
  return Object.assign(target, source);
}

/** All figures of an element's box in pixels; 0 for a hidden one, nothing when there is no element. */
export function getBoxMetrics(target: HTMLElement | string): BoxMetrics | undefined {
  const element = resolveElement(target);
  if (!element) return undefined;
  const style = getComputedStyle(element);
  const isHidden = style.display === 'none';
  const figure = (text: string) => (isHidden ? 0 : parseFloat(text) || 0);
  const edges = Object.fromEntries(STYLE_KEYS.map((key) => [key, figure(style[key])])) as Record<
    StyleKey,
    number
  >;
  const isBorderBox = style.boxSizing === 'border-box';
  const insetX = edges.paddingLeft + edges.paddingRight + edges.borderLeftWidth + edges.borderRightWidth;
  const insetY = edges.paddingTop + edges.paddingBottom + edges.borderTopWidth + edges.borderBottomWidth;
  const sizeOf = (text: string, inset: number, rendered: number) => {
    if (isHidden) return 0;
    return text.endsWith('px') ? parseFloat(text) + (isBorderBox ? 0 : inset) : rendered;
  };
  const width = sizeOf(style.width, insetX, element.offsetWidth);
  const height = sizeOf(style.height, insetY, element.offsetHeight);
  return {
    ...edges,
    isBorderBox,
    width,
    height,
    innerWidth: width - insetX,
    innerHeight: height - insetY,
    outerWidth: width + edges.marginLeft + edges.marginRight,
    outerHeight: height + edges.marginTop + edges.marginBottom,
  };
}

export function blurActive(): void {
  const focused = document.activeElement;
  if (focused instanceof HTMLElement && focused !== document.body) focused.blur();
}

/** Tells a drag from a click with an unsteady hand. */
export function isRealMove(offset: { x: number; y: number }): boolean {
  return Math.abs(offset.x) > MOVED_PX || Math.abs(offset.y) > MOVED_PX;
}

export function toPx(length: number): string {
  return `${length}px`;
}

/** (1, 3) → "33.33%" */
export function toPercent(part: number, whole: number): string {
  return `${((part / whole) * 100).toFixed(2)}%`;
}

export function percentOfAxis(length: number, element: HTMLElement, axis: Axis): string {
  return toPercent(length, axis === 'x' ? element.offsetWidth : element.offsetHeight);
}

/** ("33.33%", 300) → 99.99 */
export function percentToValue(percent: string, total: number): number {
  const fraction = Number((parseFloat(percent) / 100).toFixed(4));
  return Number((fraction * total).toFixed(2));
}
