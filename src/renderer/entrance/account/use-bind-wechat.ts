import { onMounted, onScopeDispose } from 'vue';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { useEntrance } from '../page';
import { useEntranceStore } from '../store';

export const BIND_CONTAINER = 'bind_container';

/** Shows a code to link WeChat with and waits for its scan, at most for two minutes. */
export function useBindWechat(onBound: () => void) {
  const { ipc, services } = useEntrance();
  const store = useEntranceStore();

  const hide = () => store.changeBindWechatState(false);

  function bindWechatCallback(isBound: boolean, message = ''): void {
    hide();
    if (!isBound) {
      toast.error(message);
      return;
    }
    toast.success(t('bindWechatSuccessfully'));
    services.user.accountChanged({ is_bind_wx: 1 });
    onBound();
  }

  onScopeDispose(services.user.on('bindWechat-callback', bindWechatCallback));
  onScopeDispose(() => services.user.clearBindWechatTimer());
  onMounted(() => services.user.getBindWechatQrCode(BIND_CONTAINER).catch((error) => ipc.consoleLog(error)));

  return { hide };
}
