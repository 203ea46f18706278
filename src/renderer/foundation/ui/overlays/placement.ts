import { autoUpdate, computePosition, flip, offset, shift, type Placement } from '@floating-ui/dom';
import { onBeforeUnmount, ref, watch, type CSSProperties, type Ref } from 'vue';

export type { Placement } from '@floating-ui/dom';

/** The anchor of a popup: an element, or a point such as the pointer's. */
export type Anchor = Element | { getBoundingClientRect(): DOMRect };

const MARGIN = 8;

/** Style that keeps a shown popup beside its anchor and inside the window. */
export function usePlacement(
  anchor: () => Anchor | null | undefined,
  popup: Readonly<Ref<HTMLElement | null>>,
  placement: () => Placement,
  distance = 8,
): Readonly<Ref<CSSProperties>> {
  const style = ref<CSSProperties>({ position: 'fixed', left: '-9999px', top: '0' });
  let stopFollowing = () => {};

  async function place(beside: Anchor, element: HTMLElement): Promise<void> {
    const { x, y } = await computePosition(beside, element, {
      strategy: 'fixed',
      placement: placement(),
      middleware: [offset(distance), flip({ padding: MARGIN }), shift({ padding: MARGIN })],
    });
    style.value = { position: 'fixed', left: `${Math.round(x)}px`, top: `${Math.round(y)}px` };
  }

  watch(
    [popup, anchor],
    ([element, beside]) => {
      stopFollowing();
      stopFollowing = () => {};
      if (element && beside) stopFollowing = autoUpdate(beside, element, () => void place(beside, element));
    },
    { immediate: true, flush: 'post' },
  );
  onBeforeUnmount(() => stopFollowing());
  return style;
}
