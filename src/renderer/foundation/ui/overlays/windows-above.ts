import { computed, ref, shallowReactive, shallowRef, watch, type Ref } from 'vue';
import type { WindowAbove } from '@common/channels';
import type { Bounds, Size } from '@common/geometry';

const EDGE_PX = 8;
/** Beside other windows a dialog may become narrower; with less than this part of its width it asks for room. */
const LEAST_PART = 2 / 3;
/** Under a window that was opened after it even a narrower one is of more use. */
const LEAST_PX = 320;

/** For pages with windows of their own above them: where these are now, in the page's pixels. */
export const windowsAbove = shallowRef<readonly WindowAbove[]>([]);

/** Open dialogs that found too little room beside those windows. */
const cramped = shallowReactive(new Set<HTMLElement>());
/** The page puts the windows above it away as long as this holds. */
export const isRoomWanted = computed(() => cramped.size > 0);
/** Where they stood before: they come back. */
let putAway: readonly WindowAbove[] = [];

const endOf = ({ x, width }: Bounds) => x + width;

/**
 * The widest part of a room that can be seen at the height of a box; the whole room while nothing lies above the
 * box itself.
 */
export function freePart(room: Bounds, box: Bounds, above: readonly Bounds[]): Bounds {
  const beside = above.filter(
    (one) =>
      one.y < box.y + box.height && one.y + one.height > box.y && one.x < endOf(room) && endOf(one) > room.x,
  );
  if (beside.every((one) => one.x >= endOf(box) || endOf(one) <= box.x)) return room;
  let x = room.x;
  const gaps: Bounds[] = [];
  for (const one of [...beside.toSorted((a, b) => a.x - b.x), { x: endOf(room), width: 0 }]) {
    gaps.push({ ...room, x, width: Math.max(0, one.x - x) });
    x = Math.max(x, one.x + one.width);
  }
  return gaps.toSorted((a, b) => b.width - a.width)[0]!;
}

/** Whether another window hides any of it. */
export const isCovered = (box: Bounds): boolean => freePart(box, box, windowsAbove.value) !== box;

/** Pixels that a dialog leaves free at both sides of the page. */
interface FreeSides {
  left: number;
  right: number;
}

/** Where a dialog can be read that would stand in the middle, under other windows; nothing while it can stay. */
export function freeSides(dialog: Size, page: Size, above: readonly Bounds[]): FreeSides | undefined {
  const room = { x: 0, y: 0, ...page };
  const middle = { x: (page.width - dialog.width) / 2, y: (page.height - dialog.height) / 2, ...dialog };
  const free = freePart(room, middle, above);
  if (free === room) return undefined;
  return { left: free.x + EDGE_PX, right: page.width - endOf(free) + EDGE_PX };
}

const painted = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)));

/**
 * Looked up whenever the dialog opens, but after its first frame: it fades in meanwhile. It is looked up again when
 * other windows come or go.
 */
export function useFreeSides(
  box: Readonly<Ref<HTMLElement | null>>,
  isOpen: () => boolean,
  /** Pixels, where there is room. */
  width: () => number,
): Readonly<Ref<FreeSides | undefined>> {
  const sides = ref<FreeSides>();
  const fullWidth = () => Math.min(width(), innerWidth);
  const find = ({ offsetHeight: height }: HTMLElement, above: readonly Bounds[]) =>
    freeSides({ width: fullWidth(), height }, { width: innerWidth, height: innerHeight }, above);
  const hasRoom = (found: FreeSides | undefined, least: number) =>
    !found || innerWidth - found.left - found.right >= least;

  watch(
    () => (isOpen() ? box.value : null),
    async (element, _before, onCleanup) => {
      if (!element) return;
      onCleanup(() => cramped.delete(element));
      sides.value = undefined;
      if (windowsAbove.value.length === 0 && cramped.size === 0) return;
      await painted();
      if (element !== box.value || !isOpen()) return;
      // Those that another dialog has sent away come back with its end.
      const above = cramped.size > 0 ? putAway : windowsAbove.value;
      if (hasRoom(find(element, above), fullWidth() * LEAST_PART)) {
        sides.value = find(element, windowsAbove.value);
        return;
      }
      putAway = above;
      cramped.add(element);
    },
    { immediate: true, flush: 'post' },
  );
  watch(windowsAbove, (above) => {
    if (!box.value || !isOpen()) return;
    const found = find(box.value, above);
    sides.value = hasRoom(found, LEAST_PX) ? found : undefined;
  });
  return sides;
}
