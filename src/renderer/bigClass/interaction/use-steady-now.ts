/*
 * Offers the steady time as a ref, renewed every `interval` milliseconds, so that computed values
 * follow it.
 */
import { steadyNow } from '@common/steady-time';
import { useIntervalFn } from '@vueuse/core';
import { shallowRef } from 'vue';

/** `steadyNow()` for what a view counts. */
export function useSteadyNow(interval: number) {
  const now = shallowRef(steadyNow());
  useIntervalFn(() => (now.value = steadyNow()), interval);
  return now;
}
