import { STORAGE_FULL } from '@platform/storage/wire';
import { ownTexts, t } from '../language';

const text = ownTexts({
  storageFull: {
    zh: '上传失败：服务器存储空间已满',
    en: 'The upload failed: the server has no storage space left',
  },
});

/** Why an upload has failed, in the user's words. Storages name the server's status in different ways. */
export function uploadFailureText(reason: unknown, usual = t('uploadFailReUploadMsg')): string {
  const { status, statusCode = status } = (reason ?? {}) as { status?: number; statusCode?: number };
  return statusCode === STORAGE_FULL ? text('storageFull') : usual;
}
