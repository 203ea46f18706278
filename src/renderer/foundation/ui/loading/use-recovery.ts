import { onScopeDispose, watch } from 'vue';

const FIRST_RETRY_MS = 5000;
const LONGEST_RETRY_MS = 40_000;

/**
 * Retries failed loads when the network returns, and at growing intervals (backoff) while the server is down.
 */
export function useRecovery(hasFailed: () => boolean, retry: () => Promise<unknown>): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let pause = FIRST_RETRY_MS;
  let isWaiting = false;
  let isTrying = false;

  function plan(): void {
    clearTimeout(timer);
    timer = setTimeout(tryAgain, pause);
    pause = Math.min(2 * pause, LONGEST_RETRY_MS);
  }

  /** One at a time: each new request drops the answer of the last, and a slow server would never be heard. */
  async function tryAgain(): Promise<void> {
    if (isTrying) return;
    isTrying = true;
    await retry().finally(() => (isTrying = false));
    if (isWaiting) plan();
  }

  function wait(failed: boolean): void {
    isWaiting = failed;
    clearTimeout(timer);
    removeEventListener('online', tryAgain);
    if (!failed) return;
    pause = FIRST_RETRY_MS;
    plan();
    addEventListener('online', tryAgain);
  }

  watch(hasFailed, wait);
  onScopeDispose(() => wait(false));
}
