import { onMounted, onScopeDispose, ref } from 'vue';
import { useRouter } from 'vue-router';
import { LoginTypes } from '@foundation/constants';
import { LocalStore } from '@foundation/settings';
import { useRecovery } from '@foundation/ui';
import { useEntrance } from '../page';
import { CLASS_LIST } from '../route-names';

/** After this time the login page is shown although the check is still running. */
const LONGEST_WAIT_MS = 3000;

type LoginType = (typeof LoginTypes)[keyof typeof LoginTypes];

function getLoginType(): LoginType {
  return LocalStore.getSingleData('loginType') === LoginTypes.PHONE ? LoginTypes.PHONE : LoginTypes.WECHAT;
}

/** Opens the course home when the stored login is valid, else the login form that was used last. */
export function useLoginPage() {
  const { ipc, services } = useEntrance();
  const router = useRouter();
  const loginType = ref<LoginType>();
  const isServerSilent = ref(false);

  function setLoginType(type: LoginType): void {
    loginType.value = type;
    LocalStore.setData({ loginType: type });
  }

  function showLogin(isSilent: boolean): void {
    if (loginType.value === undefined) setLoginType(getLoginType());
    isServerSilent.value = isSilent;
  }

  async function initLogin(): Promise<void> {
    const patience = setTimeout(() => showLogin(true), LONGEST_WAIT_MS);
    const isLoggedIn = await services.user.checkLoginState();
    clearTimeout(patience);
    if (isLoggedIn) await router.push({ name: CLASS_LIST });
    else showLogin(services.user.isServerSilent);
  }

  onMounted(initLogin);
  onScopeDispose(
    ipc.registerIpcEvent('loginFound', (token) => {
      if (services.user.takeLogin(token)) void initLogin();
    }),
  );
  // Retry the stored login until the server answers.
  useRecovery(() => isServerSilent.value, initLogin);
  return {
    /** Unknown until the stored login has been checked; the page shows nothing of its own before. */
    loginType,
    /** Somebody was logged in, but the server can't be asked. */
    isServerSilent,
    switchLoginType: () =>
      setLoginType(loginType.value === LoginTypes.WECHAT ? LoginTypes.PHONE : LoginTypes.WECHAT),
  };
}
