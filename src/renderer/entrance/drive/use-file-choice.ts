import { fileKindOf } from '@foundation/courseware';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { getFileExtension } from '@foundation/utilities';
import { useEntrance } from '../page';
import { entranceText } from '../texts';

const MEGABYTE = 1024 * 1024;

/** Why the drive doesn't take a file; nothing when it does. */
function refusalOf({ name, size }: File): string | undefined {
  const kind = fileKindOf(name);
  if (!kind) return `${t('refuseFileType')} ${getFileExtension(name)}`;
  return size > kind.limit ? t(kind.tooLarge) : undefined;
}

/** Takes chosen and dropped files. `start` begins an upload, or says that the same file is on its way already. */
export function useFileChoice(start: (file: File) => Promise<boolean>, availableMegabytes: () => number) {
  const { ipc } = useEntrance();

  async function startOrRefuse(file: File): Promise<string | undefined> {
    try {
      return refusalOf(file) ?? ((await start(file)) ? undefined : t('fileUploading'));
    } catch (error) {
      // A folder, or a file that has gone meanwhile.
      ipc.consoleLog(error);
      return entranceText('unreadable');
    }
  }

  /** A file that finds no room ends the choice: the user has to make some first. */
  return async (chosen: readonly File[]): Promise<void> => {
    const refused = new Map<string, string[]>();
    for (const file of chosen) {
      const hasRoom = file.size <= availableMegabytes() * MEGABYTE;
      const reason = hasRoom ? await startOrRefuse(file) : t('cannotStoreUp');
      if (reason) refused.set(reason, [...(refused.get(reason) ?? []), file.name]);
      if (!hasRoom) break;
    }
    for (const [reason, names] of refused) {
      toast.error(chosen.length > 1 ? `${reason} (${names.join(', ')})` : reason);
    }
  };
}
