import { askCredentials } from './credentials';
import { TransferError } from './transfer';
import type {
  FileStorage,
  ObjectStorageOptions,
  PutCallback,
  PutOptions,
  SliceOptions,
  StorageCredentials,
  StorageError,
} from './contract';
import { STORAGE_FULL, type StoredObject } from './wire';

export const DENIED = 403;
const ERROR_CODES: Record<number, string> = {
  0: 'NetworkError',
  [DENIED]: 'AccessDenied',
  413: 'EntityTooLarge',
  [STORAGE_FULL]: 'InsufficientStorage',
};

/**
 * Asks for credentials before each upload and tells how it ended; how the file travels is up to the
 * provider. After a refusal callers get new credentials and try again.
 */
export abstract class CredentialedUploads implements FileStorage {
  constructor(private readonly getAuthorization: ObjectStorageOptions['getAuthorization']) {}

  /** `authorize` is asked again when its credentials have ended before the file has arrived. */
  protected abstract send(
    options: SliceOptions,
    authorize: () => Promise<StorageCredentials>,
    isSliced: boolean,
  ): Promise<StoredObject>;

  putObject(options: PutOptions, callback: PutCallback): void {
    this.upload(options, false, callback);
  }

  sliceUploadFile(options: SliceOptions, callback: PutCallback): void {
    this.upload(options, true, callback);
  }

  private upload(options: SliceOptions, isSliced: boolean, callback: PutCallback): void {
    const { Bucket, Region, Key } = options;
    const authorize = () =>
      askCredentials<StorageCredentials>(
        (answer) => this.getAuthorization({ Bucket, Region, Key }, answer),
        new TransferError(DENIED),
      );
    this.send(options, authorize, isSliced).then(
      (stored) => callback(null, stored),
      (error) => callback(describe(error)),
    );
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
