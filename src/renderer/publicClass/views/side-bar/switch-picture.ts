import { failureText } from '@foundation/http';
import { toast } from '@foundation/ui';
import { latestOnly } from '@foundation/utilities/latest-only';
import type { SharedKind, UiMode } from '../../constants/streams';
import type { RunService } from '../../services/contract';
import { useStatusBarModule } from '../../store';
import { sideBarText } from './texts';

const begin = latestOnly();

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

/** Gives the viewers another picture. False when the server refuses it: then everything is as before. */
export async function switchPicture(
  run: Pick<RunService, 'updateTemplate'>,
  uiMode: UiMode,
  shared: SharedKind | undefined,
): Promise<boolean> {
  const bar = useStatusBarModule();
  const before = { uiMode: bar.uiMode, shared: sharedKind() };
  const isLatest = begin();
  bar.uiMode = uiMode;
  setShared(shared);
  try {
    await run.updateTemplate();
    return true;
  } catch (error) {
    if (!isLatest()) return false;
    if (bar.uiMode === uiMode) bar.uiMode = before.uiMode;
    setShared(before.shared);
    toast.error(failureText(error, sideBarText('notSwitched')));
    return false;
  }
}
