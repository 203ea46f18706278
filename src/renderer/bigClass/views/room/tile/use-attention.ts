import { computed, ref, type ShallowRef } from 'vue';
import { useElementHover, useEventListener } from '@vueuse/core';

/** Whether the pointer is on a tile, or the keyboard works in it. */
export function useAttention(tile: Readonly<ShallowRef<HTMLElement | null>>) {
  const isPointed = useElementHover(tile);
  const hasFocus = ref(false);
  // A press leaves the focus there as well, and the pointer moves on.
  useEventListener(tile, 'focusin', ({ target }: FocusEvent) => {
    hasFocus.value = (target as Element).matches(':focus-visible');
  });
  useEventListener(tile, 'focusout', ({ relatedTarget }: FocusEvent) => {
    if (!tile.value?.contains(relatedTarget as Node | null)) hasFocus.value = false;
  });
  return computed(() => isPointed.value || hasFocus.value);
}
