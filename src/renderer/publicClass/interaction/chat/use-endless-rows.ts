import { useElementVisibility, watchThrottled } from '@vueuse/core';
import type { Ref } from 'vue';
import type { useLoad } from '@foundation/ui';

/** A page that brings nothing leaves the edge in view: the server is not asked again at once. */
const PAUSE_MS = 300;

/** Loads on whenever the edge of what is there comes into view; after a failure that takes a press. */
export function useEndlessRows(
  edge: Readonly<Ref<HTMLElement | null>>,
  hasMore: () => boolean,
  { isLoading, failure, load }: ReturnType<typeof useLoad>,
): Ref<boolean> {
  const isInView = useElementVisibility(edge);
  watchThrottled(
    [isInView, isLoading, hasMore],
    () => {
      if (isInView.value && hasMore() && !isLoading.value && !failure.value) void load();
    },
    { flush: 'post', throttle: PAUSE_MS },
  );
  return isInView;
}
