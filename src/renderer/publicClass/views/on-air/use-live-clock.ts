import { useIntervalFn } from '@vueuse/core';
import { computed, ref, watch } from 'vue';
import { formatDuration } from '@foundation/utilities/time';
import { usePublicClassStore, useRoomModule } from '../../store';

/** A computer whose clock runs so far ahead of the server is not believed. */
const LARGEST_LEAD_MS = 10_000;

/** Until the live begins the time to its planned start, then how long it runs. */
export function useLiveClock() {
  const live = usePublicClassStore();
  const room = useRoomModule();
  const now = ref(Date.now());
  const startedAt = ref(0);
  useIntervalFn(() => (now.value = Date.now()), 1000);

  // A pause in between doesn't set the clock back.
  watch(
    () => live.inClass,
    (inClass) => {
      now.value = Date.now();
      if (inClass) startedAt.value ||= now.value;
    },
    { immediate: true },
  );

  /** Undefined without a plan, and once the live has begun; below 0 it should have. */
  const secondsToStart = computed(() => {
    const { zb_start_at, alive_state_num } = room.roomInfo;
    const serverLead = room.clockLead >= LARGEST_LEAD_MS ? room.clockLead : 0;
    const isPlanned = Number(alive_state_num) === 0 && !room.hasStartLive && Number(zb_start_at) > 0;
    return isPlanned ? Number(zb_start_at) - Math.floor((now.value - serverLead) / 1000) : undefined;
  });
  const timeText = computed(() =>
    formatDuration(Math.max(0, Math.floor((now.value - startedAt.value) / 1000)), 'hh:mm:ss'),
  );
  return { secondsToStart, timeText };
}
