import { usePersonalInfoModule, useRootStore, useUsersModule } from '@classroom/store';

/** What the room gets of the user now. */
export function ownSending() {
  const own = useUsersModule().getUserList[usePersonalInfoModule().getSelfUserId];
  const isOnAir = !useRootStore().beforeClass && Boolean(own?.on_platform);
  return { isOnAir, isMuted: Boolean(own?.is_forbid_microphone) };
}
