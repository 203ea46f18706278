import type { ObjectStorageOptions, PutOptions, StorageCredentials } from './contract';
import { PATIENT_RETRY_MS, transfer } from './transfer';
import { CredentialedUploads } from './uploads';
import { STORAGE_TOKEN_HEADER, storagePath, type StoredObject } from './wire';

/** Client of the platform's object storage, which takes files of any size in one piece. */
export class ObjectStorage extends CredentialedUploads {
  private readonly server: string;

  constructor({ server, getAuthorization }: ObjectStorageOptions) {
    super(getAuthorization);
    this.server = server;
  }

  protected send(
    { Bucket, Key, Body, onProgress, isPatient, signal }: PutOptions,
    { XCosSecurityToken }: StorageCredentials,
  ): Promise<StoredObject> {
    return transfer({
      method: 'PUT',
      address: this.server + storagePath(Bucket, Key),
      headers: { [STORAGE_TOKEN_HEADER]: XCosSecurityToken },
      body: Body,
      onProgress: (percent) => onProgress?.({ percent }),
      pauses: isPatient ? PATIENT_RETRY_MS : undefined,
      signal,
    });
  }
}
