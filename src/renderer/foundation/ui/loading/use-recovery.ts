import { onScopeDispose, watch } from 'vue';

const RETRY_MS = 5000;

/** What has failed to load is tried again when the network returns, and now and then for a server that was down. */
export function useRecovery(hasFailed: () => boolean, retry: () => Promise<unknown>): void {
  let timer: ReturnType<typeof setInterval> | undefined;
  let isTrying = false;

  /** One at a time: each new request drops the answer of the last, and a slow server would never be heard. */
  async function tryAgain(): Promise<void> {
    if (isTrying) return;
    isTrying = true;
    await retry().finally(() => (isTrying = false));
  }

  function wait(failed: boolean): void {
    clearInterval(timer);
    removeEventListener('online', tryAgain);
    if (!failed) return;
    timer = setInterval(tryAgain, RETRY_MS);
    addEventListener('online', tryAgain);
  }

  watch(hasFailed, wait);
  onScopeDispose(() => wait(false));
}
