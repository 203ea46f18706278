import { onScopeDispose } from 'vue';
import { usePersonalInfoModule, useScreenShareModule, useStatusBarModule } from '@classroom/store';
import { t } from '@foundation/language';
import { dismissConfirm, isConfirmed, toast, useWindowEvent } from '@foundation/ui';
import { useClassroom } from '../page';

export const OFFLINE_CONFIRM = 'offlineConfirm';
const SHARING_NOTICE_MS = 10_000;
const CONFIRM_DELAY_MS = 2000;

/** Tells the user that the network is gone, in the way that fits what he is doing. */
export function useNetworkState(): void {
  const { services } = useClassroom();
  const status = useStatusBarModule();
  const share = useScreenShareModule();
  const self = usePersonalInfoModule();
  let timer: ReturnType<typeof setTimeout> | undefined;

  useWindowEvent('online', () => {
    status.commit('setOnline', true);
    clearTimeout(timer);
    dismissConfirm(OFFLINE_CONFIRM);
  });
  useWindowEvent('offline', () => {
    status.commit('setOnline', false);
    const isSharer = share.getIsMultiShare && share.getCurrentSharingUserId === self.getSelfUserId;
    if (share.getIsSelfScreenSharing) {
      toast.error(t('c_networkCheckTip'), { duration: SHARING_NOTICE_MS });
    } else if (isSharer && !self.selfIsStaff) askToLeave();
    else toast.error(t('c_networkError'));
  });

  function askToLeave(): void {
    clearTimeout(timer);
    if (document.querySelector(`.${OFFLINE_CONFIRM}`)) return;
    timer = setTimeout(async () => {
      const question = { title: t('c_networkBreak'), type: 'error', confirmText: t('sure') };
      const mayLeave = await isConfirmed({ ...question, confirmType: OFFLINE_CONFIRM, isShadowClose: false });
      if (mayLeave) await services.courseManage.closeBigClass();
    }, CONFIRM_DELAY_MS);
  }
  onScopeDispose(() => clearTimeout(timer));
}
