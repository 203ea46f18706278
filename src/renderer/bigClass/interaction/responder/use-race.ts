import { computed, ref, watch } from 'vue';
import { steadyNow } from '@common/steady-time';
import { RESPONDER_SECONDS, ToolKindConstants as Tools } from '@classroom/constants';
import { useOperateAuthModule, useToolsModule } from '@classroom/store';
import { useSteadyNow } from '../use-steady-now';

/** Seconds since the race began; a restored race has fewer left. */
export function useRaceTime() {
  const responder = computed(() => useToolsModule().getResponder);
  const now = useSteadyNow(100);
  const startedAt = ref(0);
  watch(
    () => responder.value.isStart && !responder.value.isEnd,
    (isRunning) => (startedAt.value = isRunning ? steadyNow() : 0),
    // Where the end of a race was missed, the next one resets and starts it in the same tick.
    { immediate: true, flush: 'sync' },
  );
  const seconds = computed(() => {
    if (!startedAt.value) return 0;
    const { leftTime } = responder.value;
    const before = leftTime ? RESPONDER_SECONDS - leftTime : 0;
    return before + Math.max(0, now.value - startedAt.value) / 1000;
  });
  return { responder, seconds };
}

/** A race as the teaching side leads it. */
export function useTeacherRace() {
  const { responder, seconds } = useRaceTime();
  return {
    responder,
    seconds,
    step: computed(() => (responder.value.isEnd ? 'end' : responder.value.isStart ? 'running' : 'before')),
    canResponseCount: computed(() => useOperateAuthModule().getAllStudentOnLineIdList.length),
    key: () => useToolsModule().getToolUniquekey(Tools.RESPONDER) ?? '',
  };
}

export type TeacherRace = ReturnType<typeof useTeacherRace>;
