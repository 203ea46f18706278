import { percentToValue, resolveElement, toPercent } from '@foundation/utilities/dom-metrics';

const ROOM = '#live-room';
const STRIP_Z_INDEX = '201';
const FLIGHT_MS = 400;
/** The left bar covers this much of the room. */
const BAR_WIDTH_PX = 40;

/** Percentages of the room: "12.50%". */
export interface TilePlace {
  width: string;
  height: string;
  left: string;
  top: string;
}

const wait = (ms: number) => new Promise<void>((done) => setTimeout(done, ms));
const tileOf = (userId: string) => resolveElement(`.video-drag-${CSS.escape(userId)}`);
const shadowOf = (userId: string) => resolveElement(`.hiding-shadow-${CSS.escape(userId)}`);

/** Stands freely over the room from the next frame on; `clearsBar` keeps it off the left bar. */
export function placeTile(tile: HTMLElement, place: TilePlace, clearsBar = false): void {
  requestAnimationFrame(() => {
    const left = clearsBar ? besideBar(place.left) : place.left;
    Object.assign(tile.style, { ...place, left, position: 'absolute', opacity: '1', transition: 'none' });
  });
}

function besideBar(left: string): string {
  const roomWidth = resolveElement(ROOM)?.offsetWidth ?? 0;
  const distance = percentToValue(left, roomWidth);
  return distance < BAR_WIDTH_PX && roomWidth > 0 ? toPercent(distance + BAR_WIDTH_PX, roomWidth) : left;
}

export function returnToStrip(tile: HTMLElement): void {
  const cleared = { left: '', top: '', right: '', bottom: '', width: '', height: '' };
  Object.assign(tile.style, { ...cleared, position: 'relative', zIndex: STRIP_Z_INDEX });
}

/** Loosens a tile from the strip; the others close the gap after `delay`. */
export async function flyOut(userId: string, delay = FLIGHT_MS): Promise<void> {
  requestAnimationFrame(() => {
    const tile = tileOf(userId);
    if (!tile) return;
    const spacer = document.createElement('p');
    const { width, height } = tile.getBoundingClientRect();
    Object.assign(spacer.style, { width: `${width}px`, height: `${height}px`, flexShrink: '0', margin: '0' });
    fixOver(tile, tile);
    tile.before(spacer);
    setTimeout(() => {
      Object.assign(spacer.style, { width: '0', transition: `width ${FLIGHT_MS}ms` });
      setTimeout(() => spacer.remove(), FLIGHT_MS);
    }, delay);
  });
  await wait(delay);
}

/** Onto the place that the strip keeps for the tile. */
export async function flyBack(userId: string, delay = FLIGHT_MS): Promise<void> {
  const tile = tileOf(userId);
  const shadow = shadowOf(userId);
  if (!tile || !shadow) return;
  fixOver(tile, shadow);
  tile.style.transition = `all ${delay}ms`;
  await wait(delay);
  tile.style.transition = '';
}

/** Absolute, at the place and in the size that `target` has in the room now. */
function fixOver(tile: HTMLElement, target: HTMLElement): void {
  const room = resolveElement(ROOM)?.getBoundingClientRect() ?? { left: 0, top: 0 };
  const { left, top, width, height } = target.getBoundingClientRect();
  Object.assign(tile.style, {
    position: 'absolute',
    left: `${left - room.left}px`,
    top: `${top - room.top}px`,
    width: `${width}px`,
    height: `${height}px`,
  });
}

/** Back into the strip, in flight when `isFlying`. */
export async function bringHome(userId: string, isFlying: boolean): Promise<void> {
  if (isFlying) await flyBack(userId);
  const tile = tileOf(userId);
  if (tile) returnToStrip(tile);
}
