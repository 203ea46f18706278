/*
 * Keeps a text of the time elapsed, renewed each second. It is measured anew from a steady start,
 * so late ticks don't add up.
 */
import { onScopeDispose, ref } from 'vue';
import { steadyNow } from '@common/steady-time';
import { formatDuration } from '@foundation/utilities/time';

const SECOND_MS = 1000;

/** Goes on from the seconds that the class's own clock shows. */
export function useBarClock() {
  const text = ref('');
  let timer: ReturnType<typeof setInterval> | undefined;

  function stop(): void {
    clearInterval(timer);
    text.value = '';
  }

  function start(seconds: number): void {
    stop();
    // With 90 seconds given, the start lies 90,000 ms back, and the first tick counts 91.
    const begin = steadyNow() - seconds * SECOND_MS;
    timer = setInterval(() => {
      text.value = formatDuration(Math.floor((steadyNow() - begin) / SECOND_MS), 'hh:mm:ss');
    }, SECOND_MS);
  }

  onScopeDispose(stop);
  return { text, start, stop };
}
