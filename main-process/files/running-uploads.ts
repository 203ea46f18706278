import { FileStates } from '@common/file-states';
import type { LocalStore } from '../settings/local-store';

/** Keys of files on their way into the drive, also of those that it only has to list. */
export function runningUploads(store: Pick<LocalStore, 'getSingleData'>): string[] {
  const stateOf = (key: string) => (store.getSingleData(key) as { state?: number } | undefined)?.state;
  return (store.getSingleData('file_key_list') ?? []).filter((key) => stateOf(key) === FileStates.UPLOADING);
}
