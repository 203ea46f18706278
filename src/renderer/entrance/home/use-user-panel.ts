import { onMounted } from 'vue';
import { t } from '@foundation/language';
import { isConfirmed } from '@foundation/ui';
import { useEntrance } from '../page';
import { useEntranceStore } from '../store';

/** The user's account at a glance, with the ways to complete it. */
export function useUserPanel(close: () => void) {
  const { ipc, services } = useEntrance();
  const store = useEntranceStore();

  function linkPhone(): void {
    close();
    store.changeBindPhoneState(1);
  }

  function linkWechat(): void {
    close();
    store.changeBindWechatState(true);
  }

  /** A password belongs to a phone number, so that comes first. */
  async function changePassword(): Promise<void> {
    close();
    if (store.userInfo.is_bind_phone) {
      store.changeVerifyPhoneState(true);
      return;
    }
    if (await isConfirmed({ title: t('bindPhone'), confirmText: t('linkNow') }))
      store.changeBindPhoneState(2);
  }

  onMounted(() => services.user.getUserInfo().catch((error: unknown) => ipc.consoleLog(error)));
  return { linkPhone, linkWechat, changePassword };
}
