import { shallowRef, watch, type Ref } from 'vue';
import type { Bounds } from '@common/geometry';
import { freePart, windowsAbove } from '@foundation/ui';

const GAP_PX = 8;

/**
 * The client's windows that lie above an element, measured from its corner, with a little room around them. The choice
 * of what to share is a dialog: nothing moves for it.
 */
export function windowsOver(element: Element): Bounds[] {
  const { x: left, y: top } = element.getBoundingClientRect();
  const lasting = windowsAbove.value.filter(({ name }) => name !== 'bigClassScreenShareWindowSelect');
  return lasting.map(({ x, y, width, height }) => ({
    x: x - left - GAP_PX,
    y: y - top - GAP_PX,
    width: width + 2 * GAP_PX,
    height: height + 2 * GAP_PX,
  }));
}

/** The padding that keeps the content of a row out from under the client's other windows. */
export function useSeenPart(row: Readonly<Ref<HTMLElement | null>>) {
  const padding = shallowRef<{ paddingLeft: string; paddingRight: string }>();
  watch(
    [row, windowsAbove],
    () => {
      if (!row.value) return;
      const { width, height } = row.value.getBoundingClientRect();
      const whole = { x: 0, y: 0, width, height };
      const free = freePart(whole, whole, windowsOver(row.value));
      padding.value = { paddingLeft: `${free.x}px`, paddingRight: `${width - free.x - free.width}px` };
    },
    { flush: 'post' },
  );
  return padding;
}
