import type { SharedKind } from '../../constants/streams';
import { useStatusBarModule } from '../../store';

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
