/*
 * Works out which picture a round table shows from the list of online users, the active courseware
 * and the whiteboard, and moves the layout along with it. The last result is fed back into the
 * next calculation through before. Outside a round table the mode is undefined, and the layout
 * stays as it is.
 */
import { computed, ref, watch } from 'vue';
import { StreamKinds } from '@common/live-picture';
import type { UiMode } from '../../constants/streams';
import type { OnlineUser } from '../../records';
import {
  isOwn,
  streamedModeOf,
  useMulTeachersModule,
  usePublicClassStore,
  useRoomModule,
  useStatusBarModule,
} from '../../store';

/** At a round table whoever is not on stage sees what the viewers see. */
export function useStreamedMode() {
  const live = usePublicClassStore();
  const room = useRoomModule();
  const bar = useStatusBarModule();
  const teachers = useMulTeachersModule();
  const before = ref<UiMode>();

  const streamedMode = computed(() => {
    if (!room.isRoundTable) return undefined;
    // The own share may have ended before the list tells of it.
    const isOver = ({ user_id, user_type }: OnlineUser) =>
      bar.selectedScreenId === null && isOwn(user_id) && user_type === StreamKinds.screen;
    const users = teachers.onlineUsers.filter((user) => !isOver(user));
    return streamedModeOf(users, {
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
      // A teacher on stage keeps the layout he has chosen; bar.shared follows the mode either way.
      if (!teachers.onStage) bar.uiMode = mode;
      bar.shared = mode === 'camera' ? undefined : mode;
    },
    { immediate: true },
  );
  // Leaving the stage needn't change the streamed mode, so the watcher above may stay silent and
  // the layout has to be caught up here.
  watch(
    () => teachers.onStage,
    (onStage) => {
      if (!onStage && room.isRoundTable) bar.uiMode = streamedMode.value ?? 'camera';
    },
  );
  return streamedMode;
}
