import { computed, ref, watch } from 'vue';
import type { UiMode } from '../../constants/streams';
import { useMulTeachersModule, usePublicClassStore, useRoomModule, useStatusBarModule } from '../../store';
import { setShared } from './shared-kind';
import { streamedModeOf } from './streamed-mode';

/** At a round table whoever is not on stage sees what the viewers see. */
export function useStreamedMode() {
  const live = usePublicClassStore();
  const room = useRoomModule();
  const bar = useStatusBarModule();
  const teachers = useMulTeachersModule();
  const before = ref<UiMode>();

  const streamedMode = computed(() => {
    if (!room.isRoundTable) return undefined;
    return streamedModeOf(teachers.onlineUsers, {
      isCourseware: live.coursewareActive !== undefined,
      isBoard: teachers.whiteboardActive,
      before: before.value,
    });
  });

  watch(
    streamedMode,
    (mode) => {
      before.value = mode;
      if (!mode) return;
      if (!teachers.onStage) bar.uiMode = mode;
      setShared(mode === 'camera' ? undefined : mode);
    },
    { immediate: true },
  );
  watch(
    () => teachers.onStage,
    (onStage) => {
      if (!onStage && room.isRoundTable) bar.uiMode = streamedMode.value ?? 'camera';
    },
  );
  return streamedMode;
}
