import { ref } from 'vue';
import { carryOut, failureText, leaveTrace } from '../../http';
import { t } from '../../language';
import { toast } from '../../ui';
import { editableName, renamed, type FileRow } from '../rows';
import type { DriveService } from '../drive-service';

/** Edits one name at a time, without its suffix. `onRenamed` brings the list up to date. */
export function useRename(
  service: Pick<DriveService, 'renameFile'>,
  onRenamed: (fileKey: string, name: string) => Promise<unknown>,
) {
  const renamedKey = ref('');
  const rename = ref('');
  const isSaving = ref(false);

  function close(): void {
    renamedKey.value = '';
    rename.value = '';
  }

  /** Without an answer it is sent again: the same name twice does no harm. */
  async function save(materialId: string, name: string): Promise<void> {
    const send = () => service.renameFile(materialId, name);
    const tellSilence = (failure: unknown) => void toast.warning(failureText(failure));
    await carryOut<unknown>(send, () => send().then(() => true), tellSilence);
  }

  return {
    renamedKey,
    rename,
    isSaving,
    close,

    renameFile({ fileKey, fileName }: FileRow): void {
      if (isSaving.value) return;
      renamedKey.value = fileKey;
      rename.value = editableName(fileName);
    },

    /** Leaving the box saves. An unchanged name is not sent: the box shows it shortened. */
    async renameBlur({ fileKey, fileName, materialId }: FileRow): Promise<void> {
      if (isSaving.value || renamedKey.value !== fileKey || !materialId) return;
      const text = rename.value.trim();
      if (!text) toast.warning(t('filenameEmptyMsg'));
      if (!text || text === editableName(fileName)) return close();
      isSaving.value = true;
      try {
        const name = renamed(fileName, text);
        await save(materialId, name);
        await onRenamed(fileKey, name);
      } catch (error) {
        leaveTrace(error);
        toast.error(t('renameFailedMsg'));
      }
      isSaving.value = false;
      close();
    },
  };
}

export type Renaming = ReturnType<typeof useRename>;
