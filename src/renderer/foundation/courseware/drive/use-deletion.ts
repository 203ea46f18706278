import { computed, ref, type Ref } from 'vue';
import { t } from '../../language';
import { isConfirmed, toast } from '../../ui';
import type { FileRow } from '../rows';
import type { DriveService } from '../drive-service';

export interface DeletionOptions {
  service: Pick<DriveService, 'deleteFile'>;
  rows: Readonly<Ref<readonly FileRow[]>>;
  /** Ends unfinished ones. */
  dropUploads(...keys: string[]): void;
  /** Brings the list up to date; `deleted` are the files that are gone, none after a failure. */
  onDeleted(deleted: readonly FileRow[]): Promise<unknown>;
}

/** Ticked rows and their deletion. */
export function useDeletion({ service, rows, dropUploads, onDeleted }: DeletionOptions) {
  const ticked = ref<string[]>([]);
  /** Rows on their way out. */
  const deletedKeys = ref<string[]>([]);
  const multipleSelection = computed(() =>
    rows.value.filter(({ fileKey }) => ticked.value.includes(fileKey)),
  );

  async function remove(keys: readonly string[], title: string): Promise<void> {
    if (!(await isConfirmed({ title, type: 'error' }))) return;
    // An upload may have become a file while the user was asked.
    let deleted = rows.value.filter(({ fileKey }) => keys.includes(fileKey));
    const ids = deleted.flatMap(({ materialId }) => materialId ?? []);
    dropUploads(...keys);
    ticked.value = [];
    deletedKeys.value = [...keys];
    try {
      if (ids.length > 0) await service.deleteFile(ids);
    } catch {
      deleted = [];
      toast.error(t('deleteFailedMsg'));
    }
    await onDeleted(deleted);
    deletedKeys.value = [];
  }

  return {
    ticked,
    deletedKeys,
    multipleSelection,
    deleteFile: ({ fileKey }: FileRow) => remove([fileKey], t('deleteSingleItem')),
    async deleteMutiple(): Promise<void> {
      const keys = multipleSelection.value.map(({ fileKey }) => fileKey);
      if (keys.length > 0) await remove(keys, t('deleteAllItems', { x: keys.length }));
    },
  };
}
