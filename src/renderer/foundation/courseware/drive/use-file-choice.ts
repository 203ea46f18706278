import { t } from '../../language';
import { toast } from '../../ui';
import { getFileExtension } from '../../utilities';
import { refusalOfFilm } from '../films';
import { fileKindOf, MaterialTypes } from '../kinds';
import { courseFileText, fileNames } from '../texts';

const MEGABYTE = 1024 * 1024;

interface FileChoiceOptions {
  /** Begins an upload, or says that the same file is on its way already. */
  start(file: File): Promise<boolean>;
  availableMegabytes(): number;
  /** A file that finds no room is left out; otherwise it ends the choice, as the user has to make some first. */
  goesOnWhenFull?: boolean;
  log(error: unknown): void;
  /** A better way to show a video that is too large for the drive. */
  onLargeVideo?: () => void;
}

/** Takes chosen and dropped files. */
export function useFileChoice(options: FileChoiceOptions) {
  const { start, availableMegabytes, goesOnWhenFull = false, log, onLargeVideo } = options;

  /** Why the drive doesn't take a file; nothing when it does. */
  async function refusalOf(file: File): Promise<string | undefined> {
    const { name, size } = file;
    const kind = fileKindOf(name);
    if (!kind) return `${t('refuseFileType')} ${getFileExtension(name)}`;
    if (size > kind.limit) return t(kind.tooLarge);
    if (size === 0) return courseFileText('empty');
    return kind.type === MaterialTypes.VIDEO ? refusalOfFilm(file) : undefined;
  }

  async function startOrRefuse(file: File): Promise<string | undefined> {
    try {
      return (await refusalOf(file)) ?? ((await start(file)) ? undefined : t('fileUploading'));
    } catch (error) {
      // A folder, or a file that has gone meanwhile.
      log(error);
      return courseFileText('unreadable');
    }
  }

  function isLargeVideo({ name, size }: File): boolean {
    const kind = fileKindOf(name);
    return kind?.type === MaterialTypes.VIDEO && size > kind.limit;
  }

  return async (chosen: readonly File[]): Promise<void> => {
    const refused = new Map<string, string[]>();
    let hasLargeVideo = false;
    /** Files after the one that found no room. */
    let leftOut = 0;
    for (const [index, file] of chosen.entries()) {
      const hasRoom = file.size <= availableMegabytes() * MEGABYTE;
      if (hasRoom && onLargeVideo && isLargeVideo(file)) {
        hasLargeVideo = true;
        continue;
      }
      const reason = hasRoom ? await startOrRefuse(file) : t('cannotStoreUp');
      if (reason) refused.set(reason, [...(refused.get(reason) ?? []), file.name]);
      if (hasRoom || goesOnWhenFull) continue;
      leftOut = chosen.length - index - 1;
      break;
    }
    for (const [reason, names] of refused) {
      const text = chosen.length > 1 ? `${reason} (${fileNames(names)})` : reason;
      const isFull = leftOut > 0 && reason === t('cannotStoreUp');
      toast.error(isFull ? courseFileText('alsoLeftOut', { text, count: leftOut }) : text);
    }
    if (hasLargeVideo) onLargeVideo?.();
  };
}
