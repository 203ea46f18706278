import { useIntervalFn } from '@vueuse/core';
import { ref } from 'vue';
import { steadyNow } from '@common/steady-time';

const USUAL_SECONDS = 300;
const TICK_MS = 250;

export type CountdownState = 'INIT' | 'PLAYING' | 'PAUSED' | 'STOPPED';

/** The timer as this client counts it. */
export function useCountdownClock() {
  const state = ref<CountdownState>('INIT');
  /** Seconds left. */
  const countdown = ref(USUAL_SECONDS);
  /** Seconds that a reset goes back to. */
  const initCount = ref(USUAL_SECONDS);
  let endsAt = 0;

  /** `hold` stops the shown time alone, until it is known whether the class pauses. */
  const { pause: hold, resume: goOn } = useIntervalFn(
    () => {
      const left = Math.max(0, Math.ceil((endsAt - steadyNow()) / 1000));
      if (left !== countdown.value) countdown.value = left;
      else if (left === 0) rest('STOPPED');
    },
    TICK_MS,
    { immediate: false },
  );

  function rest(next: CountdownState): void {
    hold();
    state.value = next;
  }

  return {
    state,
    countdown,
    initCount,
    hold,
    goOn,
    run(): void {
      state.value = 'PLAYING';
      endsAt = steadyNow() + countdown.value * 1000;
      goOn();
    },
    pause: () => rest('PAUSED'),
    stop: () => rest('STOPPED'),
    setBack(): void {
      rest('INIT');
      countdown.value = initCount.value || USUAL_SECONDS;
    },
    clear(): void {
      rest('INIT');
      countdown.value = USUAL_SECONDS;
      initCount.value = USUAL_SECONDS;
    },
    /** Shortens the time left to this, never prolongs it. */
    endWithin(seconds: number): void {
      endsAt = Math.min(endsAt, steadyNow() + seconds * 1000);
    },
  };
}
