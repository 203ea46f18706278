import { onScopeDispose, ref } from 'vue';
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
    const begin = Date.now() - seconds * SECOND_MS;
    timer = setInterval(() => {
      text.value = formatDuration(Math.floor((Date.now() - begin) / SECOND_MS), 'hh:mm:ss');
    }, SECOND_MS);
  }

  onScopeDispose(stop);
  return { text, start, stop };
}
