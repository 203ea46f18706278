/*
 * Lets tiles glide to a new layout by measuring them twice. One watcher notes where they stand
 * before the page is updated, the other compares that with the finished page and plays the
 * difference backwards to zero. The two share `before`, so both must watch the same `layout`.
 */
import { watch } from 'vue';

const ANIMATION_MS = 400;
const EASING = 'cubic-bezier(0.2, 0.8, 0.2, 1)';
const NAME = 'tile-move';

type Places = Map<HTMLElement, DOMRect>;

const isStill = () => matchMedia('(prefers-reduced-motion: reduce)').matches;
const isHeld = (tile: HTMLElement) => tile.classList.contains('is-dragging');

/** Animates tiles to their new position and size whenever `layout` changes. */
export function useTileAnimation(tiles: () => HTMLElement[], layout: () => unknown): void {
  let before: Places = new Map();
  // `pre` runs before Vue patches the page; any later and the old positions would be gone. Tiles
  // that appear with the change aren't in the map and don't move.
  watch(layout, () => (before = new Map(tiles().map((tile) => [tile, tile.getBoundingClientRect()]))), {
    flush: 'pre',
  });
  watch(layout, () => animate(before), { flush: 'post' });
}

function animate(before: Places): void {
  const moving = [...before].filter(([tile]) => tile.isConnected && !isHeld(tile));
  for (const [tile] of moving) {
    // Reset drags and unfinished animations; the old position includes them already.
    tile.style.transform = '';
    for (const animation of tile.getAnimations()) if (animation.id === NAME) animation.cancel();
  }
  // Stands after the reset, so leftover transforms are cleared even without motion.
  if (isStill()) return;
  const moves = moving.map(([tile, from]) => ({ tile, from, to: tile.getBoundingClientRect() }));
  for (const { tile, from, to } of moves) {
    const isSame = Math.abs(from.left - to.left) < 1 && Math.abs(from.top - to.top) < 1;
    // A tile that had or has no size is skipped, which also keeps the division below from dividing
    // by zero.
    if (!from.width || !to.width || !to.height || (isSame && Math.abs(from.width - to.width) < 1)) continue;
    const scale = `${from.width / to.width}, ${from.height / to.height}`;
    const start = `translate(${from.left - to.left}px, ${from.top - to.top}px) scale(${scale})`;
    const keyframes = [
      { transform: start, transformOrigin: '0 0' },
      { transform: 'none', transformOrigin: '0 0' },
    ];
    tile.animate(keyframes, { id: NAME, duration: ANIMATION_MS, easing: EASING });
  }
}
