import { computed, onScopeDispose, ref, watch } from 'vue';
import { UploadRecords } from '@foundation/courseware';
import { t } from '@foundation/language';
import { LocalStore } from '@foundation/settings';
import { toast } from '@foundation/ui';
import { useEntrance } from '../page';
import { entranceText } from '../texts';
import { useDeletion } from './use-deletion';
import { useFileChoice } from './use-file-choice';
import { useFileList } from './use-file-list';
import { useRename } from './use-rename';
import { useUploads } from './use-uploads';

const REFRESH_PAUSE_MS = 1000;
/** Time to read a few file names. */
const LONG_NOTICE_MS = 8000;

/** Uploads of an earlier run have lost their files; the user hears of them when the drive opens. */
function takeInterrupted(): string[] {
  const names = UploadRecords.all().map(({ fileName }) => fileName);
  UploadRecords.remove(...UploadRecords.keys());
  return names;
}

/** A teacher's own files. */
export function useDrive(isOpen: () => boolean, isBindPhone: () => boolean) {
  const { ipc, services } = useEntrance();
  let interrupted = takeInterrupted();
  let lastRefresh = 0;

  const showWarningTip = ref(LocalStore.getSingleData('showFileDishWarningTip') !== false);
  const pageSize = computed(() => (showWarningTip.value ? 7 : 8));

  const uploads = useUploads(() => void list.update());
  const list = useFileList(uploads, pageSize, isBindPhone);
  const renaming = useRename(list.update);
  const deletion = useDeletion(list.rows, uploads.drop, list.update);
  const fileUpload = useFileChoice(
    async (file) => {
      const isStarted = await uploads.start(file);
      if (isStarted && (list.currentPage.value > 1 || list.keyword.value)) void list.open({ page: 1 });
      return isStarted;
    },
    () => list.capacity.value.available_capacity,
  );

  async function reloadFileList(): Promise<void> {
    toast.closeAll();
    if (Date.now() - lastRefresh <= REFRESH_PAUSE_MS) {
      toast.error(t('operationFrequentyMsg'));
      return;
    }
    lastRefresh = Date.now();
    if (await list.open({ keyword: list.keyword.value })) toast.success(t('refreshSuccessfully'));
    else if (list.failure.value) toast.error(list.failure.value);
  }

  function closeWarningTip(): void {
    showWarningTip.value = false;
    LocalStore.setData({ showFileDishWarningTip: false });
    void list.open();
  }

  watch(
    isOpen,
    (open) => {
      if (!open) return;
      void list.open({ page: 1 });
      if (interrupted.length > 0) {
        toast.warning(entranceText('interrupted', { names: interrupted.join(', ') }), {
          duration: LONG_NOTICE_MS,
        });
      }
      interrupted = [];
    },
    { immediate: true },
  );
  // Users with a bound phone keep their files elsewhere.
  watch(isBindPhone, () => isOpen() && void list.open({ page: 1 }));

  onScopeDispose(ipc.registerIpcEvent('uploadFile', uploads.retry));
  void services.courseWareService.initCos();

  return {
    ...list,
    ...renaming,
    ...deletion,
    pageSize,
    showWarningTip,
    fileUpload,
    retryFile: uploads.retry,
    reloadFileList,
    closeWarningTip,
  };
}

export type Drive = ReturnType<typeof useDrive>;
