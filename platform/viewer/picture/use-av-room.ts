/*
 * Enters the room when the live goes on air and leaves it when that ends. `enter` only asks; the
 * engine's events then set the refs, and a failed entry is tried again after 3 s. The engine stays
 * the caller's to destroy, since the end of the scope clears just the timer here.
 */
import { onScopeDispose, ref, watch } from 'vue';
import { AppScene, RoleType, type AvEngine } from '@platform/av-engine';
import type { LiveConnection } from '../live-connection';
import type { ViewerEntry } from '../wire';

const ENTER_AGAIN_MS = 3000;

/** Keeps a viewer in the live's audio/video room as long as somebody streams. */
export function useAvRoom(engine: AvEngine, { state }: LiveConnection, { account, viewer }: ViewerEntry) {
  const isInRoom = ref(false);
  const isBroken = ref(false);
  /** The server is out of reach; pictures that come from teachers directly go on. */
  const isLost = ref(false);
  let again: ReturnType<typeof setTimeout> | undefined;

  function enter(): void {
    clearTimeout(again);
    // A failure can be reported after the live has gone off air and set the timer once more; this
    // check ends the tries.
    if (!state.value?.on_air) return;
    engine.enterRoom(
      {
        sdkAppId: Number(account.app_id),
        roomId: Number(account.room_id),
        userId: viewer.user_id,
        userSig: account.sign,
        role: RoleType.TRTCRoleAudience,
      },
      AppScene.TRTCAppSceneLIVE,
    );
  }
  engine.on('onEnterRoom', (result) => {
    isInRoom.value = result > 0;
    isBroken.value = result <= 0;
    isLost.value = false;
    if (result <= 0) again = setTimeout(enter, ENTER_AGAIN_MS);
  });
  engine.on('onConnectionLost', () => (isLost.value = true));
  engine.on('onConnectionRecovery', () => (isLost.value = false));
  engine.on('onExitRoom', () => {
    isInRoom.value = false;
    // Read before it is reset: leaving while the server is out of reach counts as broken, an
    // ordinary exit does not.
    isBroken.value = isLost.value;
    isLost.value = false;
  });
  watch(
    () => state.value?.on_air === true,
    (isOnAir) => {
      clearTimeout(again);
      if (isOnAir) enter();
      else if (isInRoom.value) engine.exitRoom();
    },
    { immediate: true },
  );
  onScopeDispose(() => clearTimeout(again));

  return { isInRoom, isBroken, isLost };
}
