import { ref } from 'vue';
import { failureText } from '../../http/http-failure';
import { toast } from '../toast/toast';

function tell(error: unknown): void {
  toast.closeAll();
  toast.error(failureText(error));
}

/** Sends a form once, however often its button is pressed; `fail` tells the user what went wrong. */
export function useSubmit(send: () => Promise<unknown>, fail: (error: unknown) => void = tell) {
  const loading = ref(false);

  async function submit(): Promise<void> {
    if (loading.value) return;
    loading.value = true;
    try {
      await send();
    } catch (error) {
      fail(error);
    } finally {
      loading.value = false;
    }
  }
  return { loading, submit };
}
