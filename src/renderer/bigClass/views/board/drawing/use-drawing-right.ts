/*
 * Works out the text that tells a member why drawing is off, as a computed value that follows the
 * stores. The reasons are tested in a fixed order and the first one wins, so somebody with the
 * right gets "" even while offline.
 */
import { computed } from 'vue';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import { useAuthModule, useRootStore, useScreenShareModule, useStatusBarModule } from '@classroom/store';
import { t } from '@foundation/language';
import { boardText } from '../texts';

/** Why this member can't draw; "" when he can. */
export function useDrawingRight() {
  const auth = useAuthModule();
  const root = useRootStore();
  const status = useStatusBarModule();
  return computed(() => {
    if (auth.getOwnBoardAuth) return '';
    if (!status.online) return boardText('offline');
    if (useScreenShareModule().getIsOpenScreenCapture) return t('c_sharingDisabled');
    if (!root.inClass) return boardText('beforeClass');
    return boardText(auth.getAuthObj[Kinds.UPTO_PLATFORM_MSG] ? 'noRight' : 'offPodium');
  });
}
