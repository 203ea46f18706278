import { usePersonalInfoModule, useRootStore, useUsersModule } from '@classroom/store';

/** Whether the room gets the user now, and whether his sound is muted. */
export function ownSending() {
  const own = useUsersModule().getUserList[usePersonalInfoModule().getSelfUserId];
  const isOnAir = !useRootStore().beforeClass && Boolean(own?.on_platform);
  return { isOnAir, isMuted: Boolean(own?.is_forbid_microphone) };
}
