import { FileStates, UploadRecords } from '@foundation/courseware';
import { isConfirmed } from '@foundation/ui';
import { entranceText } from './texts';

/** Asks before something that would end uploads into the drive. */
export async function mayEndUploads(): Promise<boolean> {
  const isUploading = UploadRecords.all().some(({ state }) => state === FileStates.UPLOADING);
  return !isUploading || isConfirmed({ title: entranceText('uploadsEnd') });
}
