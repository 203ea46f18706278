/*
 * Asks for the QR code on mounting and learns the result through the 'bindWechat-callback' event,
 * not from the request itself. Success updates the account before onBound runs; either result
 * closes the dialog if it is still open. Leaving the scope ends both the listening and the timer.
 */
import { onMounted, onScopeDispose, ref } from 'vue';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { trackScope } from '@foundation/utilities/end-with-scope';
import { useEntrance } from '../page';
import { useEntranceStore } from '../store';
import { QrStates, type QrState } from './qr-states';

export const BIND_CONTAINER = 'bind_container';

/** Shows a code to link WeChat with and waits for its scan, at most for two minutes. */
export function useBindWechat(onBound: () => void) {
  const { ipc, services } = useEntrance();
  const store = useEntranceStore();
  const qrState = ref<QrState>(QrStates.LOADING);

  const isOpen = trackScope();
  const hide = () => store.changeBindWechatState(false);

  // Also returned, so a failed code can be asked for again; success leaves the state at LOADING,
  // and SHOWN is not set here.
  async function getQrCode(): Promise<void> {
    qrState.value = QrStates.LOADING;
    try {
      await services.user.getBindWechatQrCode(BIND_CONTAINER);
    } catch (error) {
      ipc.consoleLog(error);
      qrState.value = QrStates.FAILED;
    }
  }

  async function bindWechatCallback(isBound: boolean, message = ''): Promise<void> {
    if (isBound) {
      toast.success(t('bindWechatSuccessfully'));
      await services.user.accountChanged({ is_bind_wx: 1 });
      onBound();
    } else toast.error(message);
    if (isOpen()) hide();
  }

  // Listening starts at once; what `on` returns is run on disposal to end it.
  onScopeDispose(services.user.on('bindWechat-callback', bindWechatCallback));
  onScopeDispose(() => services.user.clearBindWechatTimer());
  onMounted(getQrCode);

  return { qrState, getQrCode, hide };
}
