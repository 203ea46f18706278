/*
 * Sends uploads to the server's storage address with the token from the credentials, either as one
 * PUT or patiently, with repetitions after a break.
 */
import type { ObjectStorageOptions, PutOptions, StorageCredentials } from './contract';
import { storePatiently } from './parts';
import { transfer } from './transfer';
import { CredentialedUploads } from './uploads';
import { STORAGE_TOKEN_HEADER, storagePath, type StoredObject } from './wire';

/** Client of the platform's object storage. */
export class ObjectStorage extends CredentialedUploads {
  private readonly server: string;

  constructor({ server, getAuthorization }: ObjectStorageOptions) {
    super(getAuthorization);
    this.server = server;
  }

  protected async send(
    { Bucket, Key, Body, onProgress, isPatient, signal }: PutOptions,
    authorize: () => Promise<StorageCredentials>,
  ): Promise<StoredObject> {
    // Asked once for the whole upload: the parts of a large file reuse this token.
    const { XCosSecurityToken } = await authorize();
    const order = {
      address: this.server + storagePath(Bucket, Key),
      headers: { [STORAGE_TOKEN_HEADER]: XCosSecurityToken },
      body: Body,
      onProgress: (percent: number) => onProgress?.({ percent }),
      signal,
    };
    // Only a `Blob` above 4 MiB goes in parts; one of exactly 4 MiB is still a single PUT.
    return isPatient ? storePatiently(order) : transfer({ ...order, method: 'PUT' });
  }
}
