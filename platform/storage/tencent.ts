import COS from 'cos-js-sdk-v5';
import type { ObjectStorageOptions, SliceOptions, StorageCredentials } from './contract';
import { PART_BYTES } from './parts';
import {
  endedBy,
  forwards,
  isStored,
  PATIENT_RETRY_MS,
  repeated,
  TransferError,
  unlessSilent,
} from './transfer';
import { CredentialedUploads, DENIED } from './uploads';
import { STORAGE_PATH, type StoredObject } from './wire';

/** `server` names another server that speaks the same protocol. */
type TencentStorageOptions = Pick<ObjectStorageOptions, 'getAuthorization'> & { server?: string };

/** The SDK would wait for ever on a dead line. What it sends may take any time. */
const LONGEST_ANSWER_MS = 3 * 60_000;

const isDenied = (error: unknown) => error instanceof TransferError && error.status === DENIED;

/** The object storage of Tencent Cloud. */
export class TencentStorage extends CredentialedUploads {
  private readonly address: COS.COSOptions;

  constructor({ server, getAuthorization }: TencentStorageOptions) {
    super(getAuthorization);
    this.address = server ? { Domain: `${server}${STORAGE_PATH}/{Bucket}` } : { Protocol: 'https:' };
  }

  protected async send(
    { Body, SliceSize, onProgress, isPatient, signal, ...target }: SliceOptions,
    authorize: () => Promise<StorageCredentials>,
    isSliced: boolean,
  ): Promise<StoredObject> {
    let credentials = await authorize();
    const body = Body instanceof Blob ? Body : new Blob([Body]);
    const tell = forwards((percent) => onProgress?.({ percent }));
    /** The SDK gives up after seconds. */
    const ask = <Answer>(request: () => Promise<Answer>) => {
      const attempt = () =>
        endedBy(signal, request()).catch(({ statusCode = 0, code }: Partial<COS.CosSdkError>) => {
          throw new TransferError(statusCode, code);
        });
      return repeated(attempt, isPatient ? [...PATIENT_RETRY_MS] : [], signal);
    };

    const sendWhole = () => {
      const client = this.connect(credentials);
      let task = '';
      const order = {
        ...target,
        onTaskReady(id: string) {
          task = id;
          if (signal?.aborted) client.cancelTask(id);
          signal?.addEventListener('abort', () => client.cancelTask(id));
        },
        Body: body,
        // The SDK counts a file as done that the server may still refuse.
        onProgress: ({ percent }: COS.ProgressInfo) => percent < 1 && tell(percent),
      };
      const put = (isAlive: () => void) => {
        const onProgress = (progress: COS.ProgressInfo) => {
          isAlive();
          order.onProgress(progress);
        };
        return client.putObject({ ...order, onProgress });
      };
      return ask(() => {
        if (isSliced) return client.sliceUploadFile({ ...order, ChunkSize: SliceSize });
        return unlessSilent(put).catch((error) => {
          // One that stands still would hold the place of the next.
          client.cancelTask(task);
          throw error;
        });
      });
    };

    /** Each request is checked: credentials may end before the last one. */
    const askFreshly = async <Answer>(
      request: (client: COS) => Promise<Answer>,
      limitMs = LONGEST_ANSWER_MS,
    ) => {
      const send = () => ask(() => request(this.connect(credentials, limitMs)));
      try {
        return await send();
      } catch (error) {
        if (!isDenied(error)) throw error;
        credentials = await authorize();
        return send();
      }
    };

    /** After a break only the piece under way is sent again. */
    const sendPieces = async () => {
      const Headers = { 'Content-Type': body.type };
      const { UploadId } = await askFreshly((client) => client.multipartInit({ ...target, Headers }));
      const Parts: COS.Part[] = [];
      for (let start = 0; start < body.size; start += PART_BYTES) {
        const PartNumber = Parts.length + 1;
        const piece = { ...target, UploadId, PartNumber, Body: body.slice(start, start + PART_BYTES) };
        const send = (client: COS) =>
          unlessSilent((isAlive) => {
            const onProgress = ({ loaded }: COS.ProgressInfo) => {
              isAlive();
              tell((0.99 * (start + loaded)) / body.size);
            };
            const order = { ...piece, onProgress };
            return client.multipartUpload(order);
          });
        const { ETag } = await askFreshly(send, 0);
        // Pages may not be allowed to read what names a piece.
        if (!ETag) throw new TransferError(DENIED, 'NoETag');
        Parts.push({ PartNumber, ETag });
      }
      const order = { ...target, UploadId, Parts };
      return askFreshly((client) => client.multipartComplete(order)).catch(async (error) => {
        const address = this.connect(credentials).getObjectUrl({ ...target, Sign: false }, () => {});
        if (await isStored(error, address, body.size))
          return { Location: address.replace(/^https?:\/\//, '') };
        throw error;
      });
    };

    const isLarge = isPatient && !isSliced && body.size > PART_BYTES;
    const { Location } = await (isLarge
      ? sendPieces().catch((error) => {
          // Credentials may be good for whole files only.
          if (isDenied(error)) return sendWhole();
          throw error;
        })
      : sendWhole());
    tell(1);
    return { Location: `http://${Location}` };
  }

  /** An SDK object keeps its first credentials and sends three files at a time: each upload gets its own. */
  private connect(credentials: StorageCredentials, Timeout = 0): COS {
    return new COS({
      ...this.address,
      SecretId: credentials.TmpSecretId,
      SecretKey: credentials.TmpSecretKey,
      SecurityToken: credentials.XCosSecurityToken,
      StartTime: credentials.StartTime,
      ExpiredTime: credentials.ExpiredTime,
      Timeout,
    });
  }
}
