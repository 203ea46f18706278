import { reactive } from 'vue';
import { carryOut } from '../../http';
import { atMost } from '@common/at-most';
import { fileMd5, randomId } from '../../utilities';
import type { DriveService } from '../drive-service';
import { fileKindOf, FileStates, MaterialTypes } from '../kinds';
import { measureFile } from '../measures';
import type { UploadFile } from '../object-uploads';
import type { MaterialRecord } from '../records';
import type { UploadRecord, UploadRecordList } from '../upload-records';

/** Browsers limit the connections to one server; requests of the lists need some too. */
const MOST_AT_ONCE = 3;
/** More than a teacher adds within a moment. */
const NEWEST_FILES = 50;

/** Only files of a known kind are uploaded. */
const typeOf = (file: File) => fileKindOf(file.name)!.type;

interface UploadOptions {
  service: Pick<
    DriveService,
    | 'initCos'
    | 'getBindPhoneStatus'
    | 'uploadFile'
    | 'uploadFileToMaterialCenter'
    | 'transcodeFile'
    | 'getPersonalUploadedFiles'
  >;
  /** Where uploads stand until the platform knows the file. */
  records: UploadRecordList;
  /** A picture, video or music that can't be opened after its upload counts as failed. */
  mustOpen?: boolean;
  /** One has become a file of the drive, or has failed. */
  onFinished(): void;
  onFailed(reason: unknown): void;
}

/** Uploads of this run, in the order in which they were started. */
export function useUploads({ service, records, mustOpen = false, onFinished, onFailed }: UploadOptions) {
  const uploads = reactive<UploadRecord[]>([]);
  /** Kept for retries as long as the upload is listed. */
  const files = new Map<string, UploadFile>();
  /** Uploads wait for a lost connection, so a deleted one is ended. */
  const transfers = new Map<string, AbortController>();
  const inTurn = atMost(MOST_AT_ONCE);

  function drop(...keys: string[]): void {
    records.remove(...keys);
    for (const key of keys) {
      files.delete(key);
      transfers.get(key)?.abort();
      const position = uploads.findIndex(({ fileKey }) => fileKey === key);
      if (position >= 0) uploads.splice(position, 1);
    }
  }

  /** False for an upload that the user has deleted, here or in a class. */
  function change(key: string, fields: Partial<UploadRecord>): boolean {
    const upload = uploads.find(({ fileKey }) => fileKey === key);
    if (!upload) return false;
    Object.assign(upload, fields);
    const isListed = records.update({ ...upload });
    if (!isListed) drop(key);
    return isListed;
  }

  function store(key: string, file: UploadFile): Promise<string> {
    const transfer = new AbortController();
    transfers.set(key, transfer);
    const stored = new Promise<string>((resolve, reject) => {
      let shown = 0;
      void service.uploadFile(file, {
        isPatient: true,
        signal: transfer.signal,
        progress({ percent }) {
          const progress = Math.floor(100 * percent);
          if (progress !== shown) change(key, { progress });
          shown = progress;
        },
        success: resolve,
        error: (reason, isRepeated) => isRepeated || reject(reason),
      });
    });
    return stored.finally(() => transfers.delete(key));
  }

  async function describe(key: string, file: UploadFile, url: string): Promise<MaterialRecord> {
    const type = typeOf(file);
    const measures = await measureFile(url, type);
    const isOpened = type === MaterialTypes.DOCUMENT || Object.keys(measures).length > 0;
    if (mustOpen && !isOpened) throw new Error('The uploaded file can’t be opened');
    return {
      title: file.name,
      url,
      material_size: file.size / 1024,
      material_property: { file_id: key, ...measures },
    };
  }

  /** Once: whether a request without an answer has arrived, the drive tells. */
  async function register(key: string, file: UploadFile, record: MaterialRecord): Promise<void> {
    const type = typeOf(file);
    const send = () =>
      service.getBindPhoneStatus()
        ? service.uploadFileToMaterialCenter(type, record)
        : service.transcodeFile(file, record.url, type);
    await carryOut<unknown>(send, async () => {
      const { list } = await service.getPersonalUploadedFiles('', 0, 1, NEWEST_FILES);
      const isDeleted = !files.has(key);
      if (!isDeleted && list.every(({ file_url }) => file_url !== record.url)) await send();
      return true;
    });
  }

  async function run(key: string, file: UploadFile): Promise<void> {
    if (!files.has(key)) return;
    try {
      const record = await describe(key, file, await store(key, file));
      // A class may have deleted it meanwhile.
      if (!change(key, { progress: 100 })) return;
      await register(key, file, record);
      // The row itself is kept until the drive's list contains the file.
      records.remove(key);
    } catch (error) {
      void service.initCos();
      const isListed = change(key, { state: FileStates.UPLOAD_FAILED, progress: 100 });
      if (isListed) onFailed(error);
      else return;
    }
    onFinished();
  }

  function add(file: UploadFile, md5: string): void {
    const fileSize = service.getBindPhoneStatus() ? file.size / 1024 : file.size;
    const fileKey = `file_${randomId()}`;
    const { UPLOADING: state } = FileStates;
    const upload: UploadRecord = { fileKey, fileName: file.name, state, fileSize, progress: 0, md5 };
    records.add(upload);
    uploads.push(upload);
    files.set(fileKey, Object.assign(file, { md5 }));
    void inTurn(() => run(fileKey, file));
  }

  return {
    uploads,
    drop,

    /** False when the same file is already uploading. */
    async start(file: UploadFile): Promise<boolean> {
      const md5 = await fileMd5(file);
      const same = uploads.find((upload) => upload.fileName === file.name && upload.md5 === md5);
      if (same?.state === FileStates.UPLOADING) return false;
      if (same) drop(same.fileKey);
      add(file, md5);
      return true;
    },

    /** Begins a failed upload anew. */
    retry(key: string): void {
      const file = files.get(key);
      const upload = uploads.find(({ fileKey }) => fileKey === key);
      if (!file || upload?.state !== FileStates.UPLOAD_FAILED) return;
      drop(key);
      add(file, upload.md5);
    },

    /** Drops those that are files of the drive now, and those that another window has deleted. */
    settle(listedFiles: ReadonlySet<string>): void {
      const listed = new Set(records.keys());
      const keys = uploads.map(({ fileKey }) => fileKey);
      drop(...keys.filter((key) => !listed.has(key) || listedFiles.has(key)));
    },
  };
}
