/*
 * Checks the login when the page is mounted and again when a request is refused, and sends users
 * without one to the login page. Logging out leads there too, once running uploads may end and the
 * service has succeeded.
 */
import { onMounted, onScopeDispose } from 'vue';
import { useRouter } from 'vue-router';
import { failureText, onLoginRefused, type HttpFailure } from '@foundation/http';
import { toast } from '@foundation/ui';
import { mayEndUploads } from '../ending-uploads';
import { useEntrance } from '../page';
import { LOGIN } from '../route-names';

/** Keeps the course home to users who are logged in; others come to the login page. */
export function useLoginGuard() {
  const { services } = useEntrance();
  const router = useRouter();

  async function initLogin(): Promise<boolean> {
    const isLoggedIn = await services.user.checkLoginState();
    if (!isLoggedIn) await router.push({ name: LOGIN });
    return isLoggedIn;
  }

  async function onRefusal({ msg }: HttpFailure): Promise<void> {
    // The state is checked again only if doubtLogin agrees, and the message appears only if the
    // login is really gone, after the move to the login page.
    if (services.user.doubtLogin() && !(await initLogin())) toast.warning(msg);
  }

  async function handleLogout(): Promise<void> {
    if (!(await mayEndUploads())) return;
    try {
      await services.user.logout();
    } catch (error) {
      // A failed logout keeps the user on this page.
      toast.error(failureText(error));
      return;
    }
    await router.push({ name: LOGIN });
  }

  onMounted(initLogin);
  onScopeDispose(onLoginRefused(onRefusal));
  return { handleLogout };
}
