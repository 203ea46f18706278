/*
 * Composes the teacher's drive list from stored files, uploads started in this window and uploads
 * that the course home has recorded. The shared drive helpers do the paging, uploading, renaming
 * and deleting; this code joins them, so that a finished upload reloads the list and a deletion
 * also clears the board. Records of the course home are read again at intervals while the view is
 * open, since nothing here announces their changes.
 */
import { useIntervalFn } from '@vueuse/core';
import { computed, ref, shallowRef, watch } from 'vue';
import {
  createUploadRecords,
  rowOfUpload,
  uploadFailureText,
  UploadRecords,
  type FileRow,
} from '@foundation/courseware';
import {
  useCapacity,
  useDeletion,
  useFileChoice,
  useFileList,
  useRefresh,
  useRename,
  useUploads,
} from '@foundation/courseware/drive';
import { t } from '@foundation/language';
import { isConfirmed, toast } from '@foundation/ui';
import { useClassroom } from '../../page';
import type { Courseware } from './use-courseware';

const PAGE_SIZE = 4;
const HOME_CHECK_MS = 1000;

/** The teacher's own files, with the uploads of this window and of the course home. */
export function useDriveFiles(
  isOpen: () => boolean,
  { deletionQuestion, removeFromBoard }: Courseware,
  hide: () => void,
) {
  const { services, ipc } = useClassroom();
  const service = services.quorvoCourseWare;
  const isBindPhone = () => service.getBindPhoneStatus();

  /** Uploads of the course home, which shows how far they are. */
  const homeUploads = shallowRef(UploadRecords.all());
  const isHomeUpload = (key: string) => homeUploads.value.some(({ fileKey }) => fileKey === key);

  const own = useUploads({
    service,
    records: createUploadRecords(),
    mustOpen: true,
    // `list` is declared further down, so this arrow may only run after the setup is done; calling
    // it earlier would throw.
    onFinished: () => void list.update(),
    onFailed(reason) {
      toast.error(uploadFailureText(reason));
      ipc.consoleLog(reason, 'error');
      services.log.recordError(reason).catch(() => {});
    },
  });
  const { capacity, readCapacity } = useCapacity(service);
  const list = useFileList({
    pageSize: ref(PAGE_SIZE),
    isBindPhone,
    uploads: () => homeUploads.value,
    ask({ page, keyword }) {
      void readCapacity();
      return service.getPersonalUploadedFiles(keyword, homeUploads.value.length, page, PAGE_SIZE);
    },
    onLoaded: (_files, keys) => own.settle(keys),
  });
  // This window's uploads stand only on page 1, ahead of the files. They are copied first because
  // `reverse` works in place and would turn the upload list itself round.
  const rows = computed<FileRow[]>(() => {
    const uploads = list.currentPage.value === 1 ? [...own.uploads].reverse() : [];
    return [...uploads.map((upload) => rowOfUpload(upload, isBindPhone())), ...list.rows.value];
  });

  const renaming = useRename(service, list.rename);
  const deletion = useDeletion({
    service,
    rows,
    question: deletionQuestion,
    // Own uploads get all keys, the shared records just those of the course home. Reading the
    // records again at once keeps the timer below from taking this deletion for a change made
    // elsewhere and reloading.
    dropUploads(...keys) {
      own.drop(...keys);
      UploadRecords.remove(...keys.filter(isHomeUpload));
      homeUploads.value = UploadRecords.all();
    },
    async onDeleted(deleted) {
      deleted.forEach(removeFromBoard);
      // Files are seen to be gone; an upload might have ended by itself.
      if (deleted.some(({ materialId }) => !materialId)) toast.success(t('deleteSuccessMsg'));
      await list.forget(deleted);
    },
  });

  // Offers a screen share for a large video. The view is hidden and the event sent only after
  // consent; otherwise nothing changes.
  async function proposeSharing(): Promise<void> {
    const isWanted = await isConfirmed({
      title: t('mp4UploadExceed'),
      confirmText: t('mp4UploadConfirmText'),
      cancelText: t('mp4UploadCancelText'),
      buttonRightDown: true,
      isShadowClose: false,
      width: 680,
    });
    if (!isWanted) return;
    hide();
    service.emit('useShareScreen');
  }
  const upload = useFileChoice({
    async start(file) {
      const isStarted = await own.start(file);
      // New uploads are visible on page 1 alone, so somebody on page 3 is taken there once the
      // upload has started.
      if (isStarted && list.currentPage.value > 1) void list.open({ page: 1 });
      return isStarted;
    },
    availableMegabytes: () => capacity.value.available_capacity,
    goesOnWhenFull: true,
    log: ipc.logFailure,
    onLargeVideo: () => void proposeSharing(),
  });

  useIntervalFn(() => {
    if (!isOpen()) return;
    // Only a shrinking number reloads the list: from 3 records to 2 it asks the server, from 2 to
    // 3 the new record is simply taken over.
    const before = homeUploads.value.length;
    homeUploads.value = UploadRecords.all();
    // One has become a file of the drive, or was deleted there.
    if (homeUploads.value.length < before) void list.update();
  }, HOME_CHECK_MS);
  // Immediate, so that a view already open at setup gets its files too.
  watch(isOpen, (open) => open && void list.open(), { immediate: true });

  // The list is spread first, so that `rows` and `total` below replace its own; in the other order
  // the uploads of this window would be lost.
  return {
    ...list,
    rows,
    total: computed(() => list.total.value),
    pageSize: PAGE_SIZE,
    capacity,
    renaming,
    deletedKeys: deletion.deletedKeys,
    deleteFile: deletion.deleteFile,
    upload,
    reloadFileList: useRefresh(() => list.open(), list.failure),
    /** An upload that the course home has begun can be repeated by it alone: it has the file. */
    retry(row: FileRow): void {
      if (isHomeUpload(row.fileKey)) ipc.sendToEntrance(row.fileKey);
      else own.retry(row.fileKey);
    },
  };
}
