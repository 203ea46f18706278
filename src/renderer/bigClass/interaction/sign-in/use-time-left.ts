/*
 * Turns the remaining time in the store into a moment on the steady clock, and derives the clock
 * text, the remaining part and the end from it. A new start, `leftTime` or key sets that moment
 * anew; a tick every 250 ms moves the computed values on.
 */
import { steadyNow } from '@common/steady-time';
import { computed, onScopeDispose, ref, watch } from 'vue';
import { bigClassIpc } from '@classroom/bridge';
import { ToolKindConstants as Tools } from '@classroom/constants';
import { useToolsModule } from '@classroom/store';
import { t } from '@foundation/language';
import { padTwo } from '@foundation/utilities/time';
import { useSteadyNow } from '../use-steady-now';

const MINUTE_MS = 60_000;

/** Time left of the running sign-in, in milliseconds; meanwhile the computer stays awake. */
export function useTimeLeft(onEnd: () => void) {
  const tools = useToolsModule();
  const now = useSteadyNow(250);
  const endsAt = ref(0);
  let wakeLock: number | undefined;

  function release(): void {
    // Compared with undefined, so that an id of 0 is released too.
    if (wakeLock !== undefined) bigClassIpc.stopPreventAppSuspension(wakeLock);
    wakeLock = undefined;
  }
  watch(
    // The next sign-in can begin at a client that has missed the end of the last one.
    [
      () => tools.attendance.isStart,
      () => tools.attendance.leftTime,
      () => tools.getToolUniquekey(Tools.ATTENDANCE),
    ],
    ([isRunning, leftTime]) => {
      endsAt.value = isRunning ? steadyNow() + leftTime : 0;
      // The watcher also runs when only the time or the key changes. `??=` keeps the lock already
      // held; a second one would overwrite the id needed to release the first.
      if (isRunning) wakeLock ??= bigClassIpc.startPreventAppSuspension();
      else release();
    },
    { immediate: true },
  );
  onScopeDispose(release);

  const left = computed(() => (endsAt.value ? Math.max(0, endsAt.value - now.value) : 0));
  // `left` is 0 without a running sign-in as well, so `endsAt` has to tell the two apart.
  const isOver = computed(() => endsAt.value > 0 && left.value === 0);
  watch(isOver, (over) => over && onEnd(), { immediate: true });

  return {
    isOver,
    part: computed(() => (tools.attendance.duration ? left.value / tools.attendance.duration : 0)),
    clockText: computed(() => {
      // Rounded up, so that zero shows only at the end: 59,200 ms give 60 seconds, thus one minute
      // and no seconds, and 1 ms still counts as a second.
      const seconds = Math.ceil(left.value / 1000);
      return `${padTwo(Math.floor(seconds / 60))}:${padTwo(seconds % 60)}`;
    }),
  };
}

/** 30 s, 2 minutes. */
export const durationText = (milliseconds: number): string =>
  milliseconds < MINUTE_MS
    ? `${milliseconds / 1000} ${t('l_secondLong')}`
    : `${milliseconds / MINUTE_MS} ${t(milliseconds > MINUTE_MS ? 'l_minutes' : 'l_minute')}`;
