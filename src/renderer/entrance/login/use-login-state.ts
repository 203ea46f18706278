import { onMounted, onScopeDispose, ref } from 'vue';
import { useRouter } from 'vue-router';
import { LoginTypes } from '@foundation/constants';
import { onLoginRefused, type HttpFailure } from '@foundation/http';
import { LocalStore } from '@foundation/settings';
import { toast, useRecovery } from '@foundation/ui';
import { useEntrance } from '../page';
import { CLASS_LIST, LOGIN } from '../route-names';

export type LoginType = (typeof LoginTypes)[keyof typeof LoginTypes];

export function getLoginType(): LoginType {
  return LocalStore.getSingleData('loginType') === LoginTypes.PHONE ? LoginTypes.PHONE : LoginTypes.WECHAT;
}

/**
 * Sends the user to the screen that fits: the course home with a valid login, else the login page. The
 * login page says with `setLoginType` how it then looks.
 */
export function useLoginState(setLoginType?: (type: LoginType) => void) {
  const { services } = useEntrance();
  const router = useRouter();
  const isServerSilent = ref(false);

  async function initLogin(): Promise<void> {
    const isLoggedIn = await services.user.checkLoginState();
    if (!setLoginType) {
      if (!isLoggedIn) await router.push({ name: LOGIN });
      return;
    }
    if (isLoggedIn) {
      await router.push({ name: CLASS_LIST });
      return;
    }
    setLoginType(getLoginType());
    isServerSilent.value = services.user.isServerSilent;
  }

  async function onRefusal({ msg }: HttpFailure): Promise<void> {
    if (!services.user.doubtLogin()) return;
    await initLogin();
    if (router.currentRoute.value.name === LOGIN) toast.warning(msg);
  }
  if (!setLoginType) onScopeDispose(onLoginRefused(onRefusal));

  async function handleLogout(): Promise<void> {
    if (await services.user.logout()) await router.push({ name: LOGIN });
  }

  onMounted(initLogin);
  // Who was logged in before the network went gets in again without doing anything.
  useRecovery(() => isServerSilent.value, initLogin);
  return {
    /** Somebody was logged in, but the server can't be asked. */
    isServerSilent,
    handleLogout,
  };
}
