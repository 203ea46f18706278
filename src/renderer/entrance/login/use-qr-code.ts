import { onMounted, onScopeDispose, ref } from 'vue';
import { useRouter } from 'vue-router';
import { t } from '@foundation/language';
import { toast, useRecovery } from '@foundation/ui';
import { QrStates, type QrState } from '../account/qr-states';
import { useEntrance } from '../page';
import { CLASS_LIST } from '../route-names';
import { LoginStates } from '../services/user-commands';

export const LOGIN_CONTAINER = 'login_container';

/** The code on the login page: fetched, renewed when it runs out, and fetched again after a failure. */
export function useQrCode() {
  const { ipc, services } = useEntrance();
  const router = useRouter();
  const qrState = ref<QrState>(QrStates.LOADING);

  async function fetchCode(): Promise<boolean> {
    const result = await services.user.getQrCode(LOGIN_CONTAINER);
    if (result === 'success') return true;
    qrState.value = QrStates.FAILED;
    return false;
  }

  function getQrCode(): Promise<boolean> {
    qrState.value = QrStates.LOADING;
    return fetchCode();
  }

  async function refreshQrCode(): Promise<void> {
    if (!(await getQrCode())) toast.error(t('networkAnomaly'));
  }

  onScopeDispose(
    services.user.on('login-callback', (state) => {
      if (state === LoginStates.LOGGED_IN) void router.push({ name: CLASS_LIST });
      else if (state === LoginStates.UNCONFIRMED) void getQrCode();
      else qrState.value = QrStates.SHOWN;
    }),
  );
  onScopeDispose(() => services.user.clearLoginTimer());
  // The polls stand still while the computer sleeps, and the code runs out meanwhile.
  onScopeDispose(ipc.registerIpcEvent('screenReload', getQrCode));
  useRecovery(() => qrState.value === QrStates.FAILED, fetchCode);
  onMounted(getQrCode);

  return { qrState, refreshQrCode };
}
