import {
  computed,
  nextTick,
  onBeforeUnmount,
  onMounted,
  onUpdated,
  ref,
  toRaw,
  watch,
  type ShallowRef,
} from 'vue';
import { RowPlaces, type RowKey } from './row-places';

export interface VirtualRowsOptions<Row> {
  /** May grow and shrink in place; a change that keeps its length needs a new list. */
  rows: readonly Row[];
  keyOf: (row: Row) => RowKey;
  /** Pixels that a row counts with until it is shown. Too many is better than too few: missing rows follow at once. */
  usualHeight?: number;
  /** For chats: the list begins at its end, and follows new rows as long as the reader is there. */
  staysAtEnd?: boolean;
}

/** Overscan: rows this close to the view are rendered too. */
const MARGIN_PX = 400;
/** Rendered rows stay until they are this much farther away: most new messages then remove nothing. */
const SPARE_PX = 400;
/** Of a list that is hidden when it is made. */
const LIKELY_VIEW_PX = 800;
const NEAR_END_PX = 50;
const MAXIMUM_JUMPS = 5;

/**
 * Which rows of a long list stand in the page, and where. While the list stays the same the browser itself
 * holds the row that is being read in its place; when rows come or go before it, this does.
 */
// eslint-disable-next-line max-lines-per-function -- one algorithm: each step reads the heights the others measure
export function useVirtualRows<Row>(
  options: Required<VirtualRowsOptions<Row>>,
  frame: Readonly<ShallowRef<HTMLElement | null>>,
  /** Holds the rows of the page, which carry their keys as `data-row`. */
  block: Readonly<ShallowRef<HTMLElement | null>>,
) {
  const heights = new Map<RowKey, number>();
  /** Goes up whenever rows have moved because a height became known. */
  const moves = ref(0);
  /** Unknown before the first measurement: until then no row is rendered. */
  const viewHeight = ref(0);
  /** The first picture doesn't wait for rows beside the view. */
  const margin = ref(0);
  const scrollTop = ref(0);
  const followsEnd = ref(options.staysAtEnd);
  /** Height of what stands before the rows. */
  let lead = 0;
  /** The row to be held, and how far below the view's top. */
  let held: { key: RowKey; distance: number } | undefined;

  let placed: readonly Row[] = [];
  const places = computed<RowPlaces>((before) => {
    const { rows, keyOf, usualHeight } = options;
    void rows.length;
    // Read the raw rows: making thousands of them reactive is slow.
    const all = toRaw(rows);
    const isSameList = all === placed;
    placed = all;
    // A chat grows at its end, and only the new rows need a place.
    const count = before?.keys.length ?? 0;
    const isKnown = (index: number) => keyOf(all[index]!) === before?.keys[index];
    if (before && isSameList && count > 0 && all.length >= count && isKnown(0) && isKnown(count - 1)) {
      return before.withMore(all.slice(count).map(keyOf));
    }
    return new RowPlaces(all.map(keyOf), heights, usualHeight);
  });

  const shown = computed<{ first: number; end: number }>((before) => {
    void moves.value;
    if (viewHeight.value === 0) return { first: 0, end: 0 };
    const { keys, height } = places.value;
    const top = followsEnd.value ? height - viewHeight.value : scrollTop.value - lead;
    const around = (pixels: number) => ({
      first: places.value.indexAt(top - pixels),
      end: Math.min(places.value.indexAt(top + viewHeight.value + pixels) + 1, keys.length),
    });
    const { first, end } = around(margin.value);
    if (!before) return { first, end };
    const most = around(margin.value + SPARE_PX);
    const kept = {
      first: before.first >= most.first && before.first < first ? before.first : first,
      end: before.end <= most.end && before.end > end ? before.end : end,
    };
    return before.first === kept.first && before.end === kept.end ? before : kept;
  });
  function topOf(index: number): number {
    void moves.value;
    return places.value.topOf(index);
  }

  watch(places, (now, before) => {
    readScroll();
    if (followsEnd.value) return;
    const index = before.indexAt(scrollTop.value - lead);
    const key = before.keys[index];
    if (key === undefined || now.keys[index] === key) return;
    const moved = now.keys.indexOf(key);
    if (moved < 0) return;
    held = { key, distance: lead + before.topOf(index) - scrollTop.value };
    scrollTop.value += now.topOf(moved) - before.topOf(index);
  });

  function readScroll(): void {
    const view = frame.value;
    // Elements in a hidden window or tab have no height.
    if (!view?.clientHeight) return;
    const rest = view.scrollHeight - view.scrollTop - view.clientHeight;
    // Growing rows increase the distance to the end too; only scrolling up means that the user has left it.
    if (rest < NEAR_END_PX) followsEnd.value = options.staysAtEnd;
    else if (view.scrollTop < scrollTop.value) followsEnd.value = false;
    scrollTop.value = view.scrollTop;
  }

  function keepPlace(): void {
    const view = frame.value!;
    const row = held && block.value!.querySelector(`[data-row="${CSS.escape(String(held.key))}"]`);
    if (followsEnd.value) view.scrollTop = view.scrollHeight;
    else if (row) {
      view.scrollTop += row.getBoundingClientRect().top - view.getBoundingClientRect().top - held!.distance;
    }
    scrollTop.value = view.scrollTop;
  }

  /** Measures the rendered rows. */
  function measure(): void {
    const view = frame.value;
    if (!view?.clientHeight) return;
    viewHeight.value = view.clientHeight;
    lead = (block.value!.previousElementSibling as HTMLElement).offsetTop;
    let haveMoved = false;
    for (const [offset, row] of [...block.value!.children].entries()) {
      const index = shown.value.first + offset;
      // When they differ, another render is pending.
      if ((row as HTMLElement).dataset.row !== String(places.value.keys[index])) break;
      if (places.value.learnHeight(index, row.getBoundingClientRect().height)) haveMoved = true;
    }
    keepPlace();
    if (haveMoved) moves.value += 1;
    else held = undefined;
  }

  const observer = new ResizeObserver(() => {
    if (followsEnd.value && frame.value) {
      frame.value.scrollTop = frame.value.scrollHeight;
      // Else the scroll event of a higher list would look like the user's way up.
      scrollTop.value = frame.value.scrollTop;
    } else readScroll(); // A higher list may show its end now, without a scroll event.
    // Deferred: changing rows here would trigger the resize observer again.
    requestAnimationFrame(measure);
  });
  onMounted(() => {
    viewHeight.value = frame.value!.clientHeight || LIKELY_VIEW_PX;
    measure();
    observer.observe(frame.value!);
    observer.observe(block.value!);
    requestAnimationFrame(() => (margin.value = MARGIN_PX));
  });
  onUpdated(measure);
  onBeforeUnmount(() => observer.disconnect());

  /**
   * Jumps over a long way and goes the last bit as asked. On the way heights are guesses, so that a jump can
   * miss; each one makes more of them known.
   */
  async function scrollTo(position: () => number, behavior?: ScrollBehavior): Promise<void> {
    const view = frame.value;
    if (!view?.clientHeight) return;
    for (let jumps = 0; jumps < MAXIMUM_JUMPS; jumps += 1) {
      const end = view.scrollHeight - view.clientHeight;
      const way = Math.max(0, Math.min(position(), end)) - view.scrollTop;
      if (Math.abs(way) <= MARGIN_PX) break;
      view.scrollTop += way - (Math.sign(way) * MARGIN_PX) / 2;
      readScroll();
      await nextTick();
    }
    view.scrollTo({ top: position(), behavior });
  }

  return {
    shown,
    /** Pixels in place of the rows that are not shown. */
    spaceAbove: computed(() => topOf(shown.value.first)),
    spaceBelow: computed(() => topOf(places.value.keys.length) - topOf(shown.value.end)),
    /** For the scroll event. */
    readScroll,

    scrollToStart: (behavior?: ScrollBehavior) => scrollTo(() => 0, behavior),
    scrollToEnd(behavior?: ScrollBehavior): Promise<void> {
      // A hidden list is at its end when it is shown.
      if (!frame.value?.clientHeight) followsEnd.value = options.staysAtEnd;
      return scrollTo(() => frame.value!.scrollHeight - frame.value!.clientHeight, behavior);
    },

    /** The row stands at the view's top ("start") or bottom ("end"). False when the list has no such row. */
    async scrollToRow(key: RowKey, edge: 'start' | 'end' = 'start', behavior?: ScrollBehavior) {
      const index = () => places.value.keys.indexOf(key);
      if (index() < 0) return false;
      await scrollTo(() => {
        if (edge === 'start') return lead + topOf(index());
        return lead + topOf(index() + 1) - viewHeight.value;
      }, behavior);
      return true;
    },
  };
}
