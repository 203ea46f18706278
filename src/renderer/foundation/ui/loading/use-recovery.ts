import { onScopeDispose, watch } from 'vue';

const RETRY_MS = 5000;

/** What has failed to load is tried again when the network returns, and now and then for a server that was down. */
export function useRecovery(hasFailed: () => boolean, retry: () => void): void {
  let timer: ReturnType<typeof setInterval> | undefined;

  function wait(failed: boolean): void {
    clearInterval(timer);
    removeEventListener('online', retry);
    if (!failed) return;
    timer = setInterval(retry, RETRY_MS);
    addEventListener('online', retry);
  }

  watch(hasFailed, wait);
  onScopeDispose(() => wait(false));
}
