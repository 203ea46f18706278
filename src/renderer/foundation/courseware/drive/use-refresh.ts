import type { Ref } from 'vue';
import { t } from '../../language';
import { toast } from '../../ui';

const REFRESH_PAUSE_MS = 1000;

/** The refresh button of a list: says how it went, and refuses to be pressed in a hurry. */
export function useRefresh(load: () => Promise<boolean>, failure: Readonly<Ref<string>>) {
  let lastRefresh = 0;

  return async function reloadFileList(): Promise<void> {
    toast.closeAll();
    if (Date.now() - lastRefresh <= REFRESH_PAUSE_MS) {
      toast.error(t('operationFrequentyMsg'));
      return;
    }
    lastRefresh = Date.now();
    if (await load()) toast.success(t('refreshSuccessfully'));
    else if (failure.value) toast.error(failure.value);
  };
}
