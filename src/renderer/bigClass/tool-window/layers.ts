import { resolveElement } from '@foundation/utilities/dom-metrics';

interface Layer {
  zIndex: number;
  /** 301 → 399: above all others of its hundred. */
  zIndexMax: number;
}

/** The floating windows of the room, by selector. */
const layers = new Map<string, Layer>();

let isGuarded = false;

export function registerLayer(selector: string, zIndex: number): void {
  layers.set(selector, { zIndex, zIndexMax: Number(`${String(zIndex)[0]}99`) });
  if (isGuarded) return;
  isGuarded = true;
  document.addEventListener('mousedown', ignorePointerOutside, true);
  document.addEventListener('mouseup', () => setPointerEvents(''), true);
}

export function removeLayer(selector: string): void {
  layers.delete(selector);
}

export function bringToFront(selector: string): void {
  const chosen = layers.get(selector);
  if (!chosen) return;
  for (const [other, { zIndex }] of layers) setZIndex(other, zIndex);
  setZIndex(selector, chosen.zIndexMax);
}

function setZIndex(selector: string, zIndex: number): void {
  resolveElement(selector)?.style.setProperty('z-index', String(zIndex));
}

function registeredElements(): HTMLElement[] {
  return [...layers.keys()].map(resolveElement).filter((element) => element !== null);
}

/** A drag that begins elsewhere isn't caught by a window that it passes. */
function ignorePointerOutside(event: MouseEvent): void {
  const target = event.target as Node | null;
  if (!registeredElements().some((element) => element.contains(target))) setPointerEvents('none');
}

function setPointerEvents(value: '' | 'none'): void {
  for (const element of registeredElements()) element.style.pointerEvents = value;
}
