import COS from 'cos-js-sdk-v5';
import type { ObjectStorageOptions, SliceOptions, StorageCredentials } from './contract';
import { endedBy, forwards, TransferError } from './transfer';
import { CredentialedUploads } from './uploads';
import { STORAGE_PATH, type StoredObject } from './wire';

/** `server` names another server that speaks the same protocol. */
type TencentStorageOptions = Pick<ObjectStorageOptions, 'getAuthorization'> & { server?: string };

/** The object storage of Tencent Cloud. */
export class TencentStorage extends CredentialedUploads {
  private readonly address: COS.COSOptions;

  constructor({ server, getAuthorization }: TencentStorageOptions) {
    super(getAuthorization);
    this.address = server ? { Domain: `${server}${STORAGE_PATH}/{Bucket}` } : { Protocol: 'https:' };
  }

  protected async send(
    { Body, SliceSize, onProgress, isPatient: _, signal, ...target }: SliceOptions,
    credentials: StorageCredentials,
    isSliced: boolean,
  ): Promise<StoredObject> {
    signal?.throwIfAborted();
    // An SDK object keeps its first credentials and sends three files at a time: each upload gets its own.
    const client = new COS({
      ...this.address,
      SecretId: credentials.TmpSecretId,
      SecretKey: credentials.TmpSecretKey,
      SecurityToken: credentials.XCosSecurityToken,
      StartTime: credentials.StartTime,
      ExpiredTime: credentials.ExpiredTime,
    });
    const tell = forwards((percent) => onProgress?.({ percent }));
    const order = {
      ...target,
      onTaskReady(id: string) {
        if (signal?.aborted) client.cancelTask(id);
        signal?.addEventListener('abort', () => client.cancelTask(id));
      },
      Body: Body instanceof Blob ? Body : new Blob([Body]),
      // The SDK counts a file as done that the server may still refuse.
      onProgress: ({ percent }: COS.ProgressInfo) => percent < 1 && tell(percent),
    };
    try {
      const upload = isSliced
        ? client.sliceUploadFile({ ...order, ChunkSize: SliceSize })
        : client.putObject(order);
      const { Location } = await endedBy(signal, upload);
      tell(1);
      return { Location: `http://${Location}` };
    } catch (error) {
      const { statusCode = 0, code } = error as Partial<COS.CosSdkError>;
      throw new TransferError(statusCode, code);
    }
  }
}
