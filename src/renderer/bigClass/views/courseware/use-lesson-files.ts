/*
 * Lists the courseware assigned to the lesson and deletes entries from it. The raw records of the
 * loaded page are kept beside the rows, because the deletion id, the class name and the upload
 * type are read from them. A deletion is confirmed, carried out, then taken off the board and out
 * of the list.
 */
import { ref, shallowRef, watch } from 'vue';
import type { FileRow, ListedFile } from '@foundation/courseware';
import { useFileList, useRefresh } from '@foundation/courseware/drive';
import { carryOut, failureText } from '@foundation/http';
import { t } from '@foundation/language';
import { isConfirmed, toast } from '@foundation/ui';
import { useClassroom } from '../../page';
import { tellSilence } from '../../tell-silence';
import type { Courseware } from './use-courseware';

const PAGE_SIZE = 4;
const MOST_FILES = 500;
const FROM_A_CLASS = 1;

/** Courseware that the platform gives this lesson. */
export function useLessonFiles(isOpen: () => boolean, { deletionQuestion, removeFromBoard }: Courseware) {
  const service = useClassroom().services.quorvoCourseWare;
  const records = shallowRef<readonly ListedFile[]>([]);
  const deletedKeys = ref<string[]>([]);

  const list = useFileList({
    pageSize: ref(PAGE_SIZE),
    // This list's sizes always come in KB.
    isBindPhone: () => true,
    ask: ({ page }) => service.getAuthUploadedFiles(page, PAGE_SIZE),
    onLoaded: (files) => (records.value = files),
  });
  // A row carries the record's `material_id`, or its `id` where that is empty, so the comparison
  // makes the same choice. Deleting uses the record's `id` in both cases.
  const recordOf = (row: FileRow) =>
    records.value.find(({ id, material_id }) => (material_id || id) === row.materialId);

  async function deleteFile(row: FileRow): Promise<void> {
    const id = recordOf(row)?.id;
    if (!id || !(await isConfirmed({ title: deletionQuestion(row), type: 'error' }))) return;
    deletedKeys.value = [row.fileKey];
    let deleted: FileRow[] = [];
    try {
      await carryOut<unknown>(
        () => service.removeFromLesson(id),
        async () => {
          // Asks for up to 500 files at once, as the page of 4 on view would not prove much. Gives
          // true when the record is gone and undefined while it is still listed.
          const { list: left } = await service.getAuthUploadedFiles(1, MOST_FILES);
          return left.every((record) => record.id !== id) || undefined;
        },
        tellSilence,
      );
      toast.success(t('deleteSuccessMsg'));
      removeFromBoard(row);
      deleted = [row];
    } catch (error) {
      toast.error(failureText(error));
    }
    // After a failure `deleted` is still empty, so no row is forgotten, yet the mark on the row is
    // cleared all the same.
    await list.forget(deleted);
    deletedKeys.value = [];
  }

  watch(isOpen, (open) => open && void list.open());

  return {
    ...list,
    pageSize: PAGE_SIZE,
    deletedKeys,
    deleteFile,
    courseOf: (row: FileRow): string => recordOf(row)?.class_name ?? '',
    mayDelete: (row: FileRow): boolean => recordOf(row)?.upload_type === FROM_A_CLASS,
    reloadFileList: useRefresh(() => list.open(), list.failure),
  };
}
