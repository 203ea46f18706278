import type { SharedKind } from '../constants/streams';
import { useMulTeachersModule } from './mul-teachers';
import { usePublicClassStore } from './root';
import { useStatusBarModule } from './status-bar';
import { streamedModeOf } from './streamed-mode';

/** What stands beside the camera, or instead of it. */
export function sharedKind(): SharedKind | undefined {
  const shared = useStatusBarModule().getCurrentMode.replace('camera_', '');
  return shared === 'camera' || shared === 'empty' ? undefined : (shared as SharedKind);
}

/** For this client alone; the camera has its place as long as it is on. */
export function setShared(shared: SharedKind | undefined): void {
  const bar = useStatusBarModule();
  if (shared) bar.setCombineMixinMode(shared);
  else bar.updateMixin(bar.iscameraOn ? 'camera' : 'empty');
}

/** The next layout of this client keeps what viewers of a round table see, whoever shows it. */
export function keepWhatIsSeen(): void {
  const { onlineUsers, whiteboardActive } = useMulTeachersModule();
  const isCourseware = usePublicClassStore().coursewareActive !== undefined;
  const mode = streamedModeOf(onlineUsers, { isCourseware, isBoard: whiteboardActive, before: sharedKind() });
  setShared(mode === 'camera' ? undefined : mode);
}
