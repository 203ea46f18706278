import { ref, watch, type Ref } from 'vue';
import type { Bounds, Size } from '@common/geometry';

const EDGE_PX = 8;
/** Beside other windows a dialog may become narrower; with less than this part of its width it stays. */
const LEAST_PART = 2 / 3;

/** Pixels that a dialog leaves free at both sides of the page. */
interface FreeSides {
  left: number;
  right: number;
}

/** Where a dialog can be read that would stand in the middle, under other windows; nothing while it can stay. */
export function freeSides(dialog: Size, page: Size, above: readonly Bounds[]): FreeSides | undefined {
  const left = (page.width - dialog.width) / 2;
  const top = (page.height - dialog.height) / 2;
  const onPage = above.filter(({ x, width }) => x < page.width && x + width > 0);
  const beside = onPage.filter(({ y, height }) => y < top + dialog.height && y + height > top);
  if (beside.every(({ x, width }) => x >= left + dialog.width || x + width <= left)) return undefined;
  const start = Math.min(...beside.map(({ x }) => x));
  const end = Math.max(...beside.map(({ x, width }) => x + width));
  const room = Math.max(start, page.width - end);
  if (room < dialog.width * LEAST_PART + 2 * EDGE_PX) return undefined;
  const isAtStart = start === room;
  return {
    left: (isAtStart ? 0 : end) + EDGE_PX,
    right: (isAtStart ? page.width - start : 0) + EDGE_PX,
  };
}

let askAbove: (() => Promise<readonly Bounds[]>) | undefined;

/** For pages with windows of their own above them: where these lie, in the page's pixels. */
export function setWindowsAbove(ask: () => Promise<readonly Bounds[]>): void {
  askAbove = ask;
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
      if (!element || !askAbove) return;
      const [above] = await Promise.all([askAbove(), painted()]);
      const { offsetWidth: width, offsetHeight: height } = element;
      if (element === box.value && isOpen()) {
        sides.value = freeSides({ width, height }, { width: innerWidth, height: innerHeight }, above);
      }
    },
    { immediate: true, flush: 'post' },
  );
  return sides;
}
