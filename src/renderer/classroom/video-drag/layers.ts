/*
 * Raises the chosen element above the others of its map, and keeps registered elements from
 * catching the mouse while a drag that began outside them goes on. Registration stores only a
 * selector and its resting z-index, and the element is looked up at each use. The first
 * registration also installs the two document listeners, which stay and serve both maps.
 */
import { resolveElement } from '@foundation/utilities/dom-metrics';

interface Layer {
  zIndex: number;
  /** 201 → 299: above all others of its hundred. */
  zIndexMax: number;
}

/** Everything that can be dragged over the room, by selector. */
const layers = { toolsMap: new Map<string, Layer>(), videosMap: new Map<string, Layer>() };
export type LayerMap = keyof typeof layers;

let isGuarded = false;

export function registerLayer(map: LayerMap, selector: string, zIndex: number): void {
  // Keeps the first digit alone, so this is a ceiling for three-digit indexes only.
  layers[map].set(selector, { zIndex, zIndexMax: Number(`${String(zIndex)[0]}99`) });
  if (isGuarded) return;
  isGuarded = true;
  // In the capture phase, so an element that stops the event's propagation can't keep it from
  // arriving here.
  document.addEventListener('mousedown', ignorePointerOutside, true);
  document.addEventListener('mouseup', () => setPointerEvents(''), true);
}

export function removeLayer(map: LayerMap, selector: string): void {
  layers[map].delete(selector);
}

export function bringToFront(map: LayerMap, selector: string): void {
  const chosen = layers[map].get(selector);
  if (!chosen) return;
  // The chosen one is reset here as well, so it has to be raised after the loop.
  for (const [other, { zIndex }] of layers[map]) setZIndex(map, other, zIndex);
  setZIndex(map, selector, chosen.zIndexMax);
}

function setZIndex(map: LayerMap, selector: string, zIndex: number): void {
  const priority = map === 'videosMap' ? 'important' : '';
  resolveElement(selector)?.style.setProperty('z-index', String(zIndex), priority);
}

function registeredElements(): HTMLElement[] {
  const selectors = [...layers.toolsMap.keys(), ...layers.videosMap.keys()];
  return selectors.map(resolveElement).filter((element) => element !== null);
}

/** A drag that begins elsewhere isn't caught by a tile that it passes. */
function ignorePointerOutside(event: MouseEvent): void {
  const target = event.target as Node | null;
  if (!registeredElements().some((element) => element.contains(target))) setPointerEvents('none');
}

function setPointerEvents(value: '' | 'none'): void {
  for (const element of registeredElements()) element.style.pointerEvents = value;
}
