import OSS from 'ali-oss/dist/aliyun-oss-sdk.min.js';
import type { SecondProviderOptions, SecondPutOptions, SecondStorage } from './contract';
import { endedBy, TransferError } from './transfer';

/** The SDK ends a request after a minute, too soon for pictures on a slow line. */
const LONGEST_REQUEST_MS = 3 * 60_000;
const MOST_REPETITIONS = 2;

/** The object storage of Aliyun. */
export class AliyunStorage implements SecondStorage {
  constructor(private readonly options: Omit<SecondProviderOptions, 'server'>) {}

  put(key: string, file: Blob): Promise<{ name: string; url: string }> {
    return this.send(key, (client) => client.put(key, file));
  }

  multipartUpload(
    key: string,
    file: Blob,
    { progress, signal }: SecondPutOptions = {},
  ): Promise<{ name: string; url: string }> {
    return this.send(key, (client) => {
      signal?.throwIfAborted();
      signal?.addEventListener('abort', () => client.cancel());
      return endedBy(signal, client.multipartUpload(key, file, { progress }));
    });
  }

  private async send(key: string, upload: (client: OSS) => Promise<unknown>) {
    const client = new OSS({
      ...this.options,
      secure: true,
      authorizationV4: true,
      timeout: LONGEST_REQUEST_MS,
      retryMax: MOST_REPETITIONS,
    });
    try {
      await upload(client);
    } catch (error) {
      // The SDK's own error carries the request with its credentials.
      const { status = 0, code } = error as { status?: number; code?: string };
      throw new TransferError(Math.max(0, status), code);
    }
    // Only small files come back with their address.
    return { name: key, url: client.generateObjectUrl(key) };
  }
}
