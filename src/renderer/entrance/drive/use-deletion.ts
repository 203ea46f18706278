import { computed, ref, type Ref } from 'vue';
import type { FileRow } from '@foundation/courseware';
import { t } from '@foundation/language';
import { isConfirmed, toast } from '@foundation/ui';
import { useEntrance } from '../page';

/** Ticked rows and their deletion. `dropUploads` ends unfinished ones, `onDeleted` brings the list up to date. */
export function useDeletion(
  rows: Readonly<Ref<readonly FileRow[]>>,
  dropUploads: (...keys: string[]) => void,
  onDeleted: () => Promise<unknown>,
) {
  const { services } = useEntrance();
  const ticked = ref<string[]>([]);
  /** Rows on their way out. */
  const deletedKeys = ref<string[]>([]);
  const multipleSelection = computed(() =>
    rows.value.filter(({ fileKey }) => ticked.value.includes(fileKey)),
  );

  async function remove(keys: readonly string[], title: string): Promise<void> {
    if (!(await isConfirmed({ title, type: 'error' }))) return;
    // An upload may have become a file while the user was asked.
    const ids = rows.value.flatMap(({ fileKey, materialId }) =>
      materialId && keys.includes(fileKey) ? materialId : [],
    );
    dropUploads(...keys);
    ticked.value = [];
    deletedKeys.value = [...keys];
    try {
      if (ids.length > 0) await services.courseWareService.deleteFile(ids);
    } catch {
      toast.error(t('deleteFailedMsg'));
    }
    await onDeleted();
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
