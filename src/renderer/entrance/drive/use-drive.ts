import { computed, onScopeDispose, ref, watch } from 'vue';
import { endedWithPage, fileNames, uploadFailureText, UploadRecords } from '@foundation/courseware';
import {
  useCapacity,
  useDeletion,
  useFileChoice,
  useFileList,
  useRefresh,
  useRename,
  useUploads,
} from '@foundation/courseware/drive';
import { LocalStore } from '@foundation/settings';
import { toast } from '@foundation/ui';
import { useEntrance } from '../page';
import { entranceText } from '../texts';

/** Time to read a few file names. */
const LONG_NOTICE_MS = 8000;

/** Uploads of an earlier run or login have lost their files; the user hears of them when the drive opens. */
function takeInterrupted(): string[] {
  const names = UploadRecords.all().map(({ fileName }) => fileName);
  UploadRecords.remove(...UploadRecords.keys());
  return names;
}

/** A teacher's own files. */
export function useDrive(isOpen: () => boolean, isBindPhone: () => boolean) {
  const { ipc, services } = useEntrance();
  const service = services.courseWareService;
  let interrupted = takeInterrupted();

  const showWarningTip = ref(LocalStore.getSingleData('showFileDishWarningTip') !== false);
  const pageSize = computed(() => (showWarningTip.value ? 7 : 8));

  const uploads = useUploads({
    service,
    records: UploadRecords,
    onFinished: () => void list.update(),
    onFailed(reason) {
      toast.error(uploadFailureText(reason));
      ipc.consoleLog(reason);
    },
  });
  const { capacity, readCapacity } = useCapacity(service);
  const list = useFileList({
    pageSize,
    isBindPhone,
    uploads: () => uploads.uploads,
    ask({ page, keyword }) {
      void readCapacity();
      const unfinished = UploadRecords.all().filter(({ fileName }) => fileName.includes(keyword));
      return service.getPersonalUploadedFiles(keyword, unfinished.length, page, pageSize.value);
    },
    onLoaded: (_files, keys) => uploads.settle(keys),
  });
  const renaming = useRename(service, list.rename);
  const deletion = useDeletion({
    service,
    rows: list.rows,
    dropUploads: uploads.drop,
    onDeleted: list.forget,
  });
  const fileUpload = useFileChoice({
    async start(file) {
      const isStarted = await uploads.start(file);
      if (isStarted && (list.currentPage.value > 1 || list.keyword.value)) void list.open({ page: 1 });
      return isStarted;
    },
    availableMegabytes: () => capacity.value.available_capacity,
    log: (error) => ipc.consoleLog(error),
  });
  const reloadFileList = useRefresh(() => list.open({ keyword: list.keyword.value }), list.failure);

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
        toast.warning(entranceText('interrupted', { names: fileNames(interrupted) }), {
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
  onScopeDispose(() => {
    const unfinished = UploadRecords.all();
    // Other windows show them for as long as this one works on them.
    uploads.drop(...uploads.uploads.map(({ fileKey }) => fileKey));
    // Users who log out have agreed to lose them; after a login that the server has ended they are named.
    if (LocalStore.has('token')) unfinished.map(endedWithPage).forEach(UploadRecords.add);
  });
  void service.initCos();

  return {
    ...list,
    ...renaming,
    ...deletion,
    capacity,
    pageSize,
    showWarningTip,
    fileUpload,
    retryFile: uploads.retry,
    reloadFileList,
    closeWarningTip,
  };
}

export type Drive = ReturnType<typeof useDrive>;
