/*
 * Lets tiles glide by transforms after the page has already put them in their new places. One
 * watcher measures them before Vue patches the page and another runs after it, with `before`
 * carrying the old boxes across. `fly` then measures again and plays the difference down to
 * nothing.
 */
import { watch } from 'vue';

const FLIGHT_MS = 400;
const EASING = 'cubic-bezier(0.2, 0.8, 0.2, 1)';
const NAME = 'flight';

type Places = Map<HTMLElement, DOMRect>;

const isStill = () => matchMedia('(prefers-reduced-motion: reduce)').matches;
const isHeld = (tile: HTMLElement) => tile.classList.contains('is-dragging');

/** Tiles move to their new places, and grow on the way, whenever `layout` changes. */
export function useFlights(tiles: () => HTMLElement[], layout: () => unknown): void {
  let before: Places = new Map();
  watch(layout, () => (before = new Map(tiles().map((tile) => [tile, tile.getBoundingClientRect()]))), {
    flush: 'pre',
  });
  watch(layout, () => fly(before), { flush: 'post' });
}

function fly(before: Places): void {
  const moving = [...before].filter(([tile]) => tile.isConnected && !isHeld(tile));
  // All tiles are reset before the first is measured, or a leftover transform would distort its
  // new box. This also happens when reduced motion is asked for.
  for (const [tile] of moving) {
    // What the pointer or an unfinished flight did to the tile is in its old place already.
    tile.style.transform = '';
    for (const flight of tile.getAnimations()) if (flight.id === NAME) flight.cancel();
  }
  if (isStill()) return;
  const flights = moving.map(([tile, from]) => ({ tile, from, to: tile.getBoundingClientRect() }));
  for (const { tile, from, to } of flights) {
    const isSame = Math.abs(from.left - to.left) < 1 && Math.abs(from.top - to.top) < 1;
    // A box without size gives no usable scale, and a shift below one pixel isn't worth a flight.
    if (!from.width || !to.width || !to.height || (isSame && Math.abs(from.width - to.width) < 1)) continue;
    // From left 100 and width 200 to left 400 and width 100, the tile starts at -300px with a
    // horizontal scale of 2. The origin in the corner keeps shift and scale independent.
    const scale = `${from.width / to.width}, ${from.height / to.height}`;
    const start = `translate(${from.left - to.left}px, ${from.top - to.top}px) scale(${scale})`;
    const keyframes = [
      { transform: start, transformOrigin: '0 0' },
      { transform: 'none', transformOrigin: '0 0' },
    ];
    tile.animate(keyframes, { id: NAME, duration: FLIGHT_MS, easing: EASING });
  }
}
