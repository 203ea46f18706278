import { computed, onMounted, onScopeDispose, ref, watch } from 'vue';
import { t } from '@foundation/language';
import { failureText } from '@foundation/http';
import { toast, useRecovery } from '@foundation/ui';
import { mayEndUploads } from '../ending-uploads';
import { useEntrance } from '../page';
import type { VersionNews } from '../services/updater-service';
import { useEntranceStore } from '../store';
import { entranceText } from '../texts';

/** An update of which nothing more is heard has failed. */
const LONGEST_SILENCE_MS = 30_000;

/** Looks for a newer client when the page starts and each time the update view opens, and installs it. */
export function useUpdate() {
  const { ipc, services } = useEntrance();
  const store = useEntranceStore();
  const news = ref<VersionNews>();
  const isLoading = ref(true);
  const errText = ref('');
  /** The start found no server: its check is made up for, since some versions must be updated. */
  const isDue = ref(false);
  /** A mandatory update's view can't be closed; the about view always closes. */
  const closeIcon = computed(() => store.versionModalState === 'about' || news.value?.mode !== 'must');
  const isUpdateProgress = ref(false);
  const percentage = ref(0);
  let silence: ReturnType<typeof setTimeout> | undefined;

  function tell(answer: VersionNews, isStart: boolean): void {
    if (isStart) {
      if (answer.isAlert) store.changeVersionModalState('update');
      store.changeHasNewVersion(services.updater.compareVersionWithLocal());
    }
    services.updater.updateCheckedVersion(answer.version);
  }

  async function init(isStart = false): Promise<void> {
    isLoading.value = true;
    try {
      const answer = await services.updater.checkVersion();
      news.value = answer;
      errText.value = '';
      isDue.value = false;
      if (answer.version) tell(answer, isStart);
    } catch (error) {
      isDue.value ||= isStart;
      errText.value = failureText(error, t('failObVInfo'));
    } finally {
      isLoading.value = false;
    }
  }

  function close(): void {
    clearTimeout(silence);
    isUpdateProgress.value = false;
    store.changeVersionModalState('');
  }

  function fail(): void {
    // Complete, it would have restarted the client, unless a room is open.
    if (isUpdateProgress.value && percentage.value === 100) toast.success(entranceText('updateLater'));
    else if (isUpdateProgress.value) toast.error(entranceText('updateFailed'));
    close();
  }

  function showProgress(percent: number): void {
    percentage.value = Math.floor(percent);
    clearTimeout(silence);
    if (isUpdateProgress.value) silence = setTimeout(fail, LONGEST_SILENCE_MS);
  }

  async function update(): Promise<void> {
    // The new version starts by itself.
    if (!(await mayEndUploads())) return;
    isUpdateProgress.value = true;
    showProgress(0);
    services.updater.checkForUpdate();
  }

  function openWebSite(address: string): void {
    if (address) ipc.openExternal(address);
    else toast.error(t('openFailed'));
  }

  watch(
    () => store.versionModalState,
    (view) => {
      if (view === 'update') void init();
    },
  );
  onScopeDispose(ipc.registerIpcEvent('updateDownloadProgress', showProgress));
  onScopeDispose(ipc.registerIpcEvent('updateError', fail));
  onScopeDispose(() => clearTimeout(silence));
  onMounted(() => init(true));
  useRecovery(
    () => isDue.value,
    () => init(true),
  );

  return {
    news: computed(() => (news.value?.version ? news.value : undefined)),
    isLoading,
    errText,
    closeIcon,
    isUpdateProgress,
    percentage,
    init,
    close,
    update,
    openWebSite,
  };
}

export type UpdateState = ReturnType<typeof useUpdate>;
