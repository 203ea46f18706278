import { LocalStore } from '../settings';
import { FileStates } from './kinds';

/** An unfinished upload of the drive, readable by all windows under its own key. */
export interface UploadRecord {
  /** "file_" and a random id. */
  fileKey: string;
  fileName: string;
  state: typeof FileStates.UPLOADING | typeof FileStates.UPLOAD_FAILED;
  /** KB with a bound phone, bytes without. */
  fileSize: number;
  /** 0 to 100. */
  progress: number;
  md5: string;
}

function keys(): string[] {
  return LocalStore.getSingleData('file_key_list') ?? [];
}

export interface UploadRecordList {
  keys(): string[];
  /** In the order in which the uploads were started. */
  all(): UploadRecord[];
  add(record: UploadRecord): void;
  /** False when the record has been removed meanwhile. */
  update(record: UploadRecord): boolean;
  remove(...keys: string[]): void;
}

/** Records and the list of their keys. A record counts only while it is listed; any window may remove both. */
export const UploadRecords: UploadRecordList = {
  keys,

  all() {
    const listed = keys();
    const records = LocalStore.getData(...listed) as Record<string, UploadRecord | undefined>;
    return listed.flatMap((key) => records[key] ?? []);
  },

  add(record) {
    LocalStore.setData({ file_key_list: [...keys(), record.fileKey], [record.fileKey]: record });
  },

  update(record) {
    const isListed = keys().includes(record.fileKey);
    if (isListed) LocalStore.setData({ [record.fileKey]: record });
    return isListed;
  },

  remove(...removed) {
    if (removed.length === 0) return;
    LocalStore.setData({ file_key_list: keys().filter((key) => !removed.includes(key)) });
    LocalStore.clearData(...removed);
  },
};

/** An upload ends with the page that works on it: nobody is asked to wait for it, and the drive names it later. */
export const endedWithPage = (record: UploadRecord): UploadRecord => ({
  ...record,
  state: FileStates.UPLOAD_FAILED,
  progress: 100,
});

/** Records that end with the page. */
export function createUploadRecords(): UploadRecordList {
  const records = new Map<string, UploadRecord>();
  return {
    keys: () => [...records.keys()],
    all: () => [...records.values()],
    add: (record) => void records.set(record.fileKey, record),
    update(record) {
      const isListed = records.has(record.fileKey);
      if (isListed) records.set(record.fileKey, record);
      return isListed;
    },
    remove: (...removed) => removed.forEach((key) => records.delete(key)),
  };
}
