import { wait } from '@common/wait';
import { t } from '@foundation/language';
import { isConfirmed } from '@foundation/ui';
import { useClassroom } from '../../page';
import { RELOADED_KEY } from '../../services/user-service';
import { CLASS_QUESTION } from './colleagues';

const SHARE_STOP_MS = 500;

/** Leaves the room and opens the class anew, with fresh data of the server. */
export function useRefresh(controlsShare: () => boolean, stopScreenShare: () => void) {
  const { services } = useClassroom();

  return async function reloadRoom(): Promise<void> {
    const message = controlsShare() ? t('c_sharingAndRefresh') : '';
    if (!(await isConfirmed({ title: t('c_refreshNow'), message, confirmType: CLASS_QUESTION }))) return;
    if (controlsShare()) {
      stopScreenShare();
      await wait(SHARE_STOP_MS);
    }
    localStorage.setItem(RELOADED_KEY, 'true');
    // Main opens the new window once the room has been left.
    services.quorvoTrtc.exitRoom();
  };
}
