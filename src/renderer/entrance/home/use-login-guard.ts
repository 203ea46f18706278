import { onMounted, onScopeDispose } from 'vue';
import { useRouter } from 'vue-router';
import { FileStates, UploadRecords } from '@foundation/courseware';
import { failureText, onLoginRefused, type HttpFailure } from '@foundation/http';
import { isConfirmed, toast } from '@foundation/ui';
import { useEntrance } from '../page';
import { LOGIN } from '../route-names';
import { entranceText } from '../texts';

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
    if (services.user.doubtLogin() && !(await initLogin())) toast.warning(msg);
  }

  async function handleLogout(): Promise<void> {
    const isUploading = UploadRecords.all().some(({ state }) => state === FileStates.UPLOADING);
    if (isUploading && !(await isConfirmed({ title: entranceText('uploadsEnd') }))) return;
    try {
      await services.user.logout();
    } catch (error) {
      toast.error(failureText(error));
      return;
    }
    await router.push({ name: LOGIN });
  }

  onMounted(initLogin);
  onScopeDispose(onLoginRefused(onRefusal));
  return { handleLogout };
}
