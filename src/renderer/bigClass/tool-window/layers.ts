import { resolveElement } from '@foundation/utilities/dom-metrics';

interface Layer {
  selector: string;
  /** Each full hundred is a layer of the page: the element stands above everything else in it. */
  zIndex: () => number;
  /** The tool waits for this user's answer: no other window stands above it. */
  asks: () => boolean;
}

/** Added to the hundred, so that windows stand above everything else in their layer. */
const FIRST_PLACE = 50;

/** The floating windows of the room, the one that was touched last at the end. */
let layers: Layer[] = [];

let isGuarded = false;

export function registerLayer(selector: string, zIndex: () => number, asks = () => false): void {
  removeLayer(selector);
  layers.push({ selector, zIndex, asks });
  if (isGuarded) return;
  isGuarded = true;
  document.addEventListener('mousedown', ignorePointerOutside, true);
  document.addEventListener('mouseup', () => setPointerEvents(''), true);
}

export function removeLayer(selector: string): void {
  layers = layers.filter((layer) => layer.selector !== selector);
}

export function bringToFront(selector: string): void {
  const chosen = layers.find((layer) => layer.selector === selector);
  if (!chosen) return;
  layers = [...layers.filter((layer) => layer !== chosen), chosen];
  const upwards = layers.toSorted((one, other) => Number(one.asks()) - Number(other.asks()));
  upwards.forEach((layer, place) => {
    const hundred = Math.floor(layer.zIndex() / 100) * 100;
    resolveElement(layer.selector)?.style.setProperty('z-index', String(hundred + FIRST_PLACE + place));
  });
}

function registeredElements(): HTMLElement[] {
  return layers.map(({ selector }) => resolveElement(selector)).filter((element) => element !== null);
}

/** A drag that begins elsewhere isn't caught by a window that it passes. */
function ignorePointerOutside(event: MouseEvent): void {
  const target = event.target as Node | null;
  if (!registeredElements().some((element) => element.contains(target))) setPointerEvents('none');
}

function setPointerEvents(value: '' | 'none'): void {
  for (const element of registeredElements()) element.style.pointerEvents = value;
}
