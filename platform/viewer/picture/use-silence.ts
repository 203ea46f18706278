import { computed, ref, watch } from 'vue';
import { RoleTypes } from '@common/live-messages';
import { StreamKinds } from '@common/live-picture';
import type { AvEngine } from '@platform/av-engine';
import type { LiveConnection } from '../live-connection';

const LOOK_MS = 1000;
/** In a row without any new data: 3 to 4 s. */
const SILENT_LOOKS = 3;
/** Before the first data: the connection to the presenter takes a while on slow lines and computers. */
const LONGEST_WAIT_LOOKS = 10;

/**
 * What to tell the viewer while nothing comes from the presenter, though the own line stands. The server notices a dead
 * line some 20 s later, and counts her as live for as long as it gets her messages. From whom nothing has come yet,
 * there is no connection. `isReached`: this viewer is in the room.
 */
export function useSilence(engine: AvEngine, { state, ask }: LiveConnection, isReached: () => boolean) {
  const silence = ref<'teacherLost' | 'noConnection'>();

  /** The presenter, unless only a whiteboard is shown, which comes from the server. */
  const sender = computed(() => {
    const { on_air, stage = [] } = state.value ?? {};
    if (!on_air || !isReached()) return undefined;
    const presenter = stage.find(
      ({ user_type, role_type, on_stage }) =>
        user_type === StreamKinds.camera && role_type === RoleTypes.host && on_stage,
    );
    const isShared = stage.some(
      ({ user_type, user_id }) => user_type === StreamKinds.screen && user_id === presenter?.user_id,
    );
    return presenter?.camera_on || presenter?.mic_on || isShared ? presenter?.user_id : undefined;
  });

  function follow(userId: string): () => void {
    let before = 0;
    let hasHeard = false;
    let silentLooks = 0;
    let isOver = false;
    let next: ReturnType<typeof setTimeout> | undefined;
    async function look(): Promise<void> {
      // With a dead line of his own a viewer gets nothing either, and the server's answer fails to come.
      const longest = hasHeard ? SILENT_LOOKS : LONGEST_WAIT_LOOKS;
      const isLast = silentLooks >= longest - 1;
      const isOwnAlive =
        !isLast ||
        (await ask('ping').then(
          () => true,
          () => false,
        ));
      const packets = await engine.getReceivedPackets(userId);
      if (isOver) return;
      const isNew = packets === undefined || packets > before;
      silentLooks = isNew || !isOwnAlive ? 0 : silentLooks + 1;
      before = packets ?? 0;
      hasHeard ||= before > 0;
      const isSilent = silentLooks >= longest;
      silence.value = isSilent ? (hasHeard ? 'teacherLost' : 'noConnection') : undefined;
      next = setTimeout(() => void look(), LOOK_MS);
    }
    void look();
    return () => {
      isOver = true;
      silence.value = undefined;
      clearTimeout(next);
    };
  }
  watch(sender, (userId, _before, onCleanup) => userId && onCleanup(follow(userId)), { immediate: true });

  return silence;
}
