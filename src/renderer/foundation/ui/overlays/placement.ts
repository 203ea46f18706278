import { autoUpdate, computePosition, flip, offset, shift, type Placement } from '@floating-ui/dom';
import { onBeforeUnmount, ref, watch, type CSSProperties, type Ref } from 'vue';

export type { Placement } from '@floating-ui/dom';

/** The anchor of a popup: an element, or a point such as the pointer's. */
export type Anchor = Element | { getBoundingClientRect(): DOMRect };

const MARGIN = 8;

/** Calls `place` as often as a shown popup's anchor moves or changes its size, whatever has moved it. */
export function useAnchor(
  anchor: () => Anchor | null | undefined,
  popup: Readonly<Ref<HTMLElement | null>>,
  place: (beside: Anchor, element: HTMLElement) => void,
): void {
  let stopFollowing = () => {};
  watch(
    [popup, anchor],
    ([element, beside]) => {
      stopFollowing();
      stopFollowing = () => {};
      if (element && beside) stopFollowing = autoUpdate(beside, element, () => place(beside, element));
    },
    { immediate: true, flush: 'post' },
  );
  onBeforeUnmount(() => stopFollowing());
}

/** Style that keeps a shown popup beside its anchor and inside the window. */
export function usePlacement(
  anchor: () => Anchor | null | undefined,
  popup: Readonly<Ref<HTMLElement | null>>,
  placement: () => Placement,
  distance = 8,
): Readonly<Ref<CSSProperties>> {
  const style = ref<CSSProperties>({ position: 'fixed', left: '-9999px', top: '0' });

  async function place(beside: Anchor, element: HTMLElement): Promise<void> {
    const { x, y } = await computePosition(beside, element, {
      strategy: 'fixed',
      placement: placement(),
      middleware: [offset(distance), flip({ padding: MARGIN }), shift({ padding: MARGIN })],
    });
    style.value = { position: 'fixed', left: `${Math.round(x)}px`, top: `${Math.round(y)}px` };
  }

  useAnchor(anchor, popup, (beside, element) => void place(beside, element));
  return style;
}
