import type { Ref } from 'vue';
import { steadyNow } from '@common/steady-time';
import { t } from '../../language';
import { toast, type Toast } from '../../ui';

const REFRESH_PAUSE_MS = 1000;

/** The refresh button of a list: says how it went, and refuses to be pressed in a hurry. */
export function useRefresh(load: () => Promise<boolean>, failure: Readonly<Ref<string>>) {
  let lastRefresh = 0;
  /** Of the last press. Notices of others stay: they may wait for an answer. */
  let notice: Toast | undefined;

  return async function reloadFileList(): Promise<void> {
    notice?.close();
    if (steadyNow() - lastRefresh <= REFRESH_PAUSE_MS) {
      notice = toast.error(t('operationFrequentyMsg'));
      return;
    }
    lastRefresh = steadyNow();
    if (await load()) notice = toast.success(t('refreshSuccessfully'));
    else if (failure.value) notice = toast.error(failure.value);
  };
}
