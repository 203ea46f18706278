import OSS, { type Checkpoint } from 'ali-oss/dist/aliyun-oss-sdk.min.js';
import type { SecondProviderOptions, SecondPutOptions, SecondStorage } from './contract';
import { endedBy, forwards, isStored, PATIENT_RETRY_MS, repeated, TransferError } from './transfer';

/** The SDK ends a request after a minute, too soon for pictures on a slow line. */
const LONGEST_REQUEST_MS = 3 * 60_000;
const MOST_REPETITIONS = 2;
const DENIED = 403;

function failureOf({ status = DENIED, code }: { status?: number; code?: string }): TransferError {
  // The SDK's own error carries the request with its credentials. One without a status is about the storage's settings.
  return new TransferError(Math.max(0, status), code);
}

/** The object storage of Aliyun. */
export class AliyunStorage implements SecondStorage {
  constructor(private readonly options: Omit<SecondProviderOptions, 'server'>) {}

  put(key: string, file: Blob): Promise<{ name: string; url: string }> {
    return this.send(key, file, (client) => client.put(key, file));
  }

  async multipartUpload(
    key: string,
    file: Blob,
    { progress, signal }: SecondPutOptions = {},
  ): Promise<{ name: string; url: string }> {
    const pauses = [...PATIENT_RETRY_MS];
    let hasArrived = false;
    const tell = forwards((fraction) => {
      hasArrived = true;
      pauses.splice(0, pauses.length, ...PATIENT_RETRY_MS);
      progress?.(fraction);
    });
    let checkpoint: Checkpoint | undefined;
    const follow = (fraction: number, begun?: Checkpoint) => {
      checkpoint = begun;
      tell(fraction);
    };
    /** After a break only the parts under way are sent again. */
    const sendParts = (client: OSS) => {
      signal?.addEventListener('abort', () => client.cancel());
      return endedBy(signal, client.multipartUpload(key, file, { checkpoint, progress: follow }));
    };
    try {
      const stored = await this.send(key, file, sendParts, pauses, signal);
      tell(1);
      return stored;
    } catch (error) {
      const isRefused = error instanceof TransferError && error.status === DENIED;
      if (!isRefused || hasArrived) throw error;
      // Credentials may be good for whole files only.
      const sendWhole = (client: OSS) => endedBy(signal, client.put(key, file));
      const stored = await this.send(key, file, sendWhole, pauses, signal);
      tell(1);
      return stored;
    }
  }

  /** The SDK gives up after seconds. */
  private async send(
    key: string,
    file: Blob,
    upload: (client: OSS) => Promise<unknown>,
    pauses = [...PATIENT_RETRY_MS],
    signal?: AbortSignal,
  ) {
    const client = new OSS({
      ...this.options,
      secure: true,
      authorizationV4: true,
      timeout: LONGEST_REQUEST_MS,
      retryMax: MOST_REPETITIONS,
    });
    const attempt = () =>
      upload(client).catch((error) => {
        throw failureOf(error);
      });
    // Only small files come back with their address.
    const url = client.generateObjectUrl(key);
    await repeated(attempt, pauses, signal).catch(async (error) => {
      if (!(await isStored(error, url, file.size))) throw error;
    });
    return { name: key, url };
  }
}
