import { ref, shallowRef, watch, type Ref } from 'vue';
import type { WindowAbove } from '@common/channels';
import type { Bounds, Size } from '@common/geometry';

const EDGE_PX = 8;
/** Beside other windows a dialog may become narrower; with less than this part of its width it stays. */
const LEAST_PART = 2 / 3;

/** For pages with windows of their own above them: where these are now, in the page's pixels. */
export const windowsAbove = shallowRef<readonly WindowAbove[]>([]);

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
  if (free === room || free.width < dialog.width * LEAST_PART + 2 * EDGE_PX) return undefined;
  return { left: free.x + EDGE_PX, right: page.width - endOf(free) + EDGE_PX };
}

const painted = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)));

/** Looked up whenever the dialog opens, but after its first frame: it fades in meanwhile. */
export function useFreeSides(
  box: Readonly<Ref<HTMLElement | null>>,
  isOpen: () => boolean,
): Readonly<Ref<FreeSides | undefined>> {
  const sides = ref<FreeSides>();
  watch(
    () => (isOpen() ? box.value : null),
    async (element) => {
      if (!element) return;
      sides.value = undefined;
      if (windowsAbove.value.length === 0) return;
      await painted();
      const { offsetWidth: width, offsetHeight: height } = element;
      if (element === box.value && isOpen()) {
        const page = { width: innerWidth, height: innerHeight };
        sides.value = freeSides({ width, height }, page, windowsAbove.value);
      }
    },
    { immediate: true, flush: 'post' },
  );
  return sides;
}
