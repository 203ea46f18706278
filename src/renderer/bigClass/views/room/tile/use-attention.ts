import { computed, ref, type ShallowRef } from 'vue';
import { useElementHover, useEventListener } from '@vueuse/core';

/** Whether the pointer is on a tile, or the keyboard works in it. */
export function useAttention(tile: Readonly<ShallowRef<HTMLElement | null>>) {
  const isPointed = useElementHover(tile);
  const hasFocus = ref(false);
  // A press leaves the focus where it is: with the arrow keys the pages of the board are turned.
  useEventListener(tile, 'mousedown', (event: MouseEvent) => {
    if (!(event.target as Element).closest('button')) event.preventDefault();
  });
  // Only focus by the keyboard counts: a button that was clicked keeps the focus when the pointer has left.
  useEventListener(tile, 'focusin', ({ target }: FocusEvent) => {
    hasFocus.value = (target as Element).matches(':focus-visible');
  });
  useEventListener(tile, 'focusout', ({ relatedTarget }: FocusEvent) => {
    if (!tile.value?.contains(relatedTarget as Node | null)) hasFocus.value = false;
  });
  return computed(() => isPointed.value || hasFocus.value);
}
