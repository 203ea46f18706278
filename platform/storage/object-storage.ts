import { askCredentials } from './credentials';
import { transfer, TransferError } from './transfer';
import type {
  FileStorage,
  ObjectStorageOptions,
  PutCallback,
  PutOptions,
  StorageCredentials,
  StorageError,
} from './contract';
import { STORAGE_TOKEN_HEADER, storagePath, type StoredObject } from './wire';

const DENIED = 403;
const ERROR_CODES: Record<number, string> = {
  0: 'NetworkError',
  [DENIED]: 'AccessDenied',
  413: 'EntityTooLarge',
};

/** Client of the platform's object storage. After a refusal callers get new credentials and try again. */
export class ObjectStorage implements FileStorage {
  constructor(private readonly options: ObjectStorageOptions) {}

  putObject(options: PutOptions, callback: PutCallback): void {
    this.put(options).then(
      (stored) => callback(null, stored),
      (error) => callback(describe(error)),
    );
  }

  /** The server takes files of any size in one piece. */
  sliceUploadFile(options: PutOptions & { SliceSize?: number }, callback: PutCallback): void {
    this.putObject(options, callback);
  }

  private async put({ Bucket, Region, Key, Body, onProgress }: PutOptions): Promise<StoredObject> {
    const { XCosSecurityToken } = await askCredentials<StorageCredentials>(
      (callback) => this.options.getAuthorization({ Bucket, Region, Key }, callback),
      new TransferError(DENIED),
    );
    return transfer({
      method: 'PUT',
      address: this.options.server + storagePath(Bucket, Key),
      headers: { [STORAGE_TOKEN_HEADER]: XCosSecurityToken },
      body: Body,
      onProgress: (percent) => onProgress?.({ percent }),
    });
  }
}

function describe(error: unknown): StorageError {
  const statusCode = error instanceof TransferError ? error.status : 0;
  const Code = ERROR_CODES[statusCode] ?? 'InternalError';
  return {
    statusCode,
    Code,
    error: { Code },
    message: error instanceof Error ? error.message : String(error),
  };
}
