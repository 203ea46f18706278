import { computed, ref, type Ref } from 'vue';
import { t } from '../../language';
import { carryOut, failureText, leaveTrace } from '../../http';
import { isConfirmed, toast } from '../../ui';
import type { FileRow } from '../rows';
import type { DriveService } from '../drive-service';

const MOST_OF_A_NAME = 50;

interface DeletionOptions {
  service: Pick<DriveService, 'deleteFile' | 'getPersonalUploadedFiles'>;
  rows: Readonly<Ref<readonly FileRow[]>>;
  /** What is asked before one file is deleted. */
  question?: (file: FileRow) => string;
  /** Ends unfinished uploads, and drops their rows. */
  dropUploads(...keys: string[]): void;
  /** Brings the list up to date; `deleted` are the files that are gone, none after a failure. */
  onDeleted(deleted: readonly FileRow[]): Promise<unknown>;
}

/** Ticked rows and their deletion. */
export function useDeletion(options: DeletionOptions) {
  const { service, rows, question = () => t('deleteSingleItem'), dropUploads, onDeleted } = options;
  const ticked = ref<string[]>([]);
  /** Rows that are being deleted and fade out. */
  const deletedKeys = ref<string[]>([]);
  const multipleSelection = computed(() =>
    rows.value.filter(({ fileKey }) => ticked.value.includes(fileKey)),
  );

  /** Without an answer the drive tells whether they are gone. */
  async function deleteFiles(files: readonly FileRow[]): Promise<void> {
    const ids = files.flatMap(({ materialId }) => materialId ?? []);
    if (ids.length === 0) return;
    const findOut = async () => {
      const names = new Set(files.map(({ fileName }) => fileName));
      const find = (name: string) => service.getPersonalUploadedFiles(name, 0, 1, MOST_OF_A_NAME);
      const found = (await Promise.all([...names].map(find))).flatMap(({ list }) => list);
      return found.every(({ id, material_id }) => !ids.includes(material_id || id || '')) || undefined;
    };
    const tellSilence = (failure: unknown) => void toast.warning(failureText(failure));
    await carryOut<unknown>(() => service.deleteFile(ids), findOut, tellSilence);
  }

  async function remove(keys: readonly string[], title: string): Promise<void> {
    if (!(await isConfirmed({ title, type: 'error' }))) return;
    // An upload may have become a file while the user was asked.
    let deleted = rows.value.filter(({ fileKey }) => keys.includes(fileKey));
    dropUploads(...keys);
    ticked.value = [];
    deletedKeys.value = [...keys];
    try {
      await deleteFiles(deleted);
    } catch (error) {
      leaveTrace(error);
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
    deleteFile: (file: FileRow) => remove([file.fileKey], question(file)),
    async deleteMutiple(): Promise<void> {
      const keys = multipleSelection.value.map(({ fileKey }) => fileKey);
      if (keys.length > 0) await remove(keys, t('deleteAllItems', { x: keys.length }));
    },
  };
}
