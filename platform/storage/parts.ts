import { forwards, PATIENT_RETRY_MS, transfer, TransferError, type Transfer } from './transfer';
import type { StoredObject } from './wire';

/** Files above this size go on where they were after a break. */
export const PART_BYTES = 4 * 1024 * 1024;
const DENIED = 403;

interface PartsOrder extends Pick<Transfer, 'address' | 'onProgress' | 'signal'> {
  body: Blob;
  /** Headers with credentials. Asked once more when these have ended before the file has arrived. */
  authorize(): Promise<Record<string, string>>;
}

/** Sends a large file piece by piece: after a break only the piece under way is sent again. */
export async function transferInParts({ address, body, authorize, onProgress, signal }: PartsOrder) {
  let headers = await authorize();
  const tellWhole = forwards((fraction) => onProgress?.(fraction));

  async function send(order: Pick<Transfer, 'method' | 'body' | 'onProgress'>, query: string) {
    const whole = { ...order, address: `${address}?${query}`, pauses: PATIENT_RETRY_MS, signal };
    try {
      return await transfer({ ...whole, headers, answer: 'text' });
    } catch (error) {
      if (!(error instanceof TransferError) || error.status !== DENIED) throw error;
      headers = await authorize();
      return transfer({ ...whole, headers, answer: 'text' });
    }
  }

  const begun: string = await send({ method: 'POST' }, 'uploads');
  const id = /<UploadId>(.+)<\/UploadId>/.exec(begun)?.[1];
  if (!id) throw new Error('The server has begun no upload');
  for (let start = 0, number = 1; start < body.size; start += PART_BYTES, number += 1) {
    const part = body.slice(start, start + PART_BYTES);
    const tell = (fraction: number) => tellWhole((start + fraction * part.size) / body.size);
    await send({ method: 'PUT', body: part, onProgress: tell }, `partNumber=${number}&uploadId=${id}`);
  }
  await send({ method: 'POST' }, `uploadId=${id}`);
}

interface StoreOrder extends Pick<Transfer, 'address' | 'headers' | 'onProgress' | 'signal'> {
  body: Blob | BufferSource;
}

/** Waits for a lost connection. A large file then goes on where it was. */
export async function storePatiently({ body, headers = {}, ...order }: StoreOrder): Promise<StoredObject> {
  if (!(body instanceof Blob) || body.size <= PART_BYTES) {
    return transfer({ ...order, method: 'PUT', headers, body, pauses: PATIENT_RETRY_MS });
  }
  await transferInParts({ ...order, body, authorize: async () => headers });
  return { Location: order.address };
}
