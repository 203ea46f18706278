import { useIntervalFn } from '@vueuse/core';
import { computed, ref, watch } from 'vue';
import { steadyNow } from '@common/steady-time';
import { formatDuration } from '@foundation/utilities/time';
import { usePublicClassStore, useRoomModule } from '../../store';

/** Until the live begins the time to its planned start, then how long it runs. */
export function useLiveClock() {
  const live = usePublicClassStore();
  const room = useRoomModule();
  const now = ref(steadyNow());
  const startedAt = ref(0);
  useIntervalFn(() => (now.value = steadyNow()), 1000);

  // A pause in between doesn't set the clock back.
  watch(
    () => live.inClass,
    (inClass) => {
      now.value = steadyNow();
      if (inClass) startedAt.value ||= now.value;
    },
    { immediate: true },
  );

  /** Undefined without a plan, and once the live has begun; below 0 it should have. */
  const secondsToStart = computed(() => {
    const { zb_start_at, alive_state_num } = room.roomInfo;
    const isPlanned = alive_state_num === 0 && !room.hasStartLive && zb_start_at! > 0;
    return isPlanned ? zb_start_at! - Math.floor((now.value - room.clockLead) / 1000) : undefined;
  });
  const timeText = computed(() =>
    formatDuration(Math.max(0, Math.floor((now.value - startedAt.value) / 1000)), 'hh:mm:ss'),
  );
  return { secondsToStart, timeText };
}
