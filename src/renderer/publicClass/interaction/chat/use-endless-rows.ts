import { useElementVisibility } from '@vueuse/core';
import { watch, type Ref } from 'vue';
import type { useLoad } from '@foundation/ui';

/** Loads on whenever the edge of what is there comes into view; after a failure that takes a press. */
export function useEndlessRows(
  edge: Readonly<Ref<HTMLElement | null>>,
  hasMore: () => boolean,
  { isLoading, failure, load }: ReturnType<typeof useLoad>,
): Ref<boolean> {
  const isInView = useElementVisibility(edge);
  watch(
    [isInView, isLoading, hasMore],
    () => {
      if (isInView.value && hasMore() && !isLoading.value && !failure.value) void load();
    },
    { flush: 'post' },
  );
  return isInView;
}
