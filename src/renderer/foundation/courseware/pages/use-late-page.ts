import { onScopeDispose, ref, watch } from 'vue';
import { isDrawnLater } from '@platform/storage/late-pages';

/** The picture of a page that may still be on its way: it appears as soon as it has been drawn. */
export function useLatePage(address: () => string) {
  /** As a key of the picture it loads it once more. */
  const attempt = ref(0);
  const isAwaited = ref(false);
  const isFailed = ref(false);
  let left = new AbortController();

  /** For the picture's error. */
  async function fail(): Promise<void> {
    if (isAwaited.value) return;
    const { signal } = left;
    const isLast = attempt.value > 0;
    isAwaited.value = !isLast;
    isFailed.value = false;
    const isThere = !isLast && (await isDrawnLater(address(), signal));
    if (signal.aborted) return;
    isAwaited.value = false;
    if (isThere) attempt.value += 1;
    else isFailed.value = true;
  }

  watch(address, () => {
    left.abort();
    left = new AbortController();
    attempt.value = 0;
    isAwaited.value = false;
    isFailed.value = false;
  });
  onScopeDispose(() => left.abort());

  return { attempt, isAwaited, isFailed, fail };
}
