/*
 * Returns an action that asks the user, stops a share he controls and then reopens the class.
 */
import { wait } from '@common/wait';
import { t } from '@foundation/language';
import { isConfirmed } from '@foundation/ui';
import { useClassroom } from '../../page';
import { CLASS_QUESTION } from './colleagues';

const SHARE_STOP_MS = 500;

/** The user's own refresh, for which his share has to end. */
export function useRefresh(controlsShare: () => boolean, stopScreenShare: () => void) {
  const { services } = useClassroom();

  return async function reloadRoom(): Promise<void> {
    const message = controlsShare() ? t('c_sharingAndRefresh') : '';
    if (!(await isConfirmed({ title: t('c_refreshNow'), message, confirmType: CLASS_QUESTION }))) return;
    // Looked up again, since the share may have begun or ended while the question was open.
    if (controlsShare()) {
      stopScreenShare();
      await wait(SHARE_STOP_MS);
    }
    await services.courseManage.reopenClass();
  };
}
