/*
 * Sends a file to the platform's own storage through `storePatiently`, at an address made of
 * server, bucket and key, with the session token in a header, and answers with a promise.
 */
import type { SecondProviderOptions, SecondPutOptions, SecondStorage } from './contract';
import { storePatiently } from './parts';
import { STORAGE_TOKEN_HEADER, storagePath } from './wire';

/** The storage that a live names instead of the usual one; here both are the platform's own. */
export class SecondProviderStorage implements SecondStorage {
  constructor(private readonly options: SecondProviderOptions) {}

  /**
   * Without options the upload reports no progress and cannot be cancelled.
   */
  put(key: string, file: Blob): Promise<{ name: string; url: string }> {
    return this.multipartUpload(key, file);
  }

  async multipartUpload(
    key: string,
    file: Blob,
    { progress, signal }: SecondPutOptions = {},
  ): Promise<{ name: string; url: string }> {
    const { server, bucket, stsToken } = this.options;
    const { Location } = await storePatiently({
      address: server + storagePath(bucket, key),
      headers: { [STORAGE_TOKEN_HEADER]: stsToken },
      body: file,
      onProgress: progress,
      signal,
    });
    // `name` repeats the key as given; only `url` comes from the answer.
    return { name: key, url: Location };
  }
}
