import { STORAGE_FULL } from './wire';

export interface Transfer {
  method: 'PUT' | 'POST';
  address: string;
  headers?: Record<string, string>;
  body?: Blob | BufferSource;
  /** 0 to 1; ends with 1 when the server has taken everything. */
  onProgress?: (fraction: number) => void;
  /** Waits before the next tries when the connection breaks. */
  pauses?: readonly number[];
  answer?: 'json' | 'text';
  signal?: AbortSignal;
}

/** `status` 0: the server could not be reached. `code` is the server's own word for it. */
export class TransferError extends Error {
  constructor(
    readonly status: number,
    code = '',
  ) {
    const reason = `${status} ${code}`.trim();
    super(status ? `The server refused the file (${reason})` : 'The server cannot be reached');
  }
}

const RETRY_MS = [500, 2_000];
/** Long enough for a home connection that is down for a minute or two. */
export const PATIENT_RETRY_MS = [500, 2_000, 5_000, 10_000, 15_000, 30_000, 30_000, 30_000];
/** A dead line ends no request by itself. */
const LONGEST_SILENCE_MS = 60_000;

/** Passes on only progress beyond all before; a second try begins at 0 again. */
export function forwards(tell: (fraction: number) => void): (fraction: number) => void {
  let furthest = 0;
  return (fraction) => {
    if (fraction > furthest) tell((furthest = fraction));
  };
}

/** A cloud's SDK may leave an upload that was cancelled without an end. */
export function endedBy<Result>(signal: AbortSignal | undefined, upload: Promise<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    signal?.addEventListener('abort', () => reject(new TransferError(0)), { once: true });
    upload.then(resolve, reject);
  });
}

/** A slow line may take any time. `send` tells of each sign of life. */
export function unlessSilent<Result>(send: (isAlive: () => void) => Promise<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    let silence: ReturnType<typeof setTimeout> | undefined;
    function listen(): void {
      clearTimeout(silence);
      silence = setTimeout(() => reject(new TransferError(0)), LONGEST_SILENCE_MS);
    }
    listen();
    void send(listen)
      .then(resolve, reject)
      .finally(() => clearTimeout(silence));
  });
}

const isPassing = (error: unknown) =>
  error instanceof TransferError &&
  (error.status === 0 || (error.status >= 500 && error.status !== STORAGE_FULL));

/** Repeats what a broken line or a fault of the server has ended, after one of the pauses each time. */
export async function repeated<Result>(
  task: () => Promise<Result>,
  pauses: number[],
  signal?: AbortSignal,
): Promise<Result> {
  for (;;) {
    signal?.throwIfAborted();
    try {
      return await task();
    } catch (error) {
      signal?.throwIfAborted();
      const pause = isPassing(error) ? pauses.shift() : undefined;
      if (pause === undefined) throw error;
      await new Promise((resolve) => {
        setTimeout(resolve, pause);
        signal?.addEventListener('abort', resolve);
        addEventListener('online', resolve, { once: true });
      });
    }
  }
}

const GONE = 404;

/**
 * Clouds forget an upload in pieces once its file is whole: when their last answer is lost, they refuse the next try, and
 * only the file tells that it is there.
 */
export async function isStored(refusal: unknown, address: string, size: number): Promise<boolean> {
  if (!(refusal instanceof TransferError) || refusal.status !== GONE) return false;
  const answer = await fetch(address, { method: 'HEAD', cache: 'no-store' }).catch(() => undefined);
  return answer?.ok === true && Number(answer.headers.get('content-length')) === size;
}

/**
 * Sends a file and gives the server's answer. A PUT stores the same however often it comes, so it is tried
 * again.
 */
export async function transfer(order: Transfer): Promise<any> {
  const pauses = [...(order.pauses ?? (order.method === 'PUT' ? RETRY_MS : []))];
  const onProgress = forwards((fraction) => order.onProgress?.(fraction));
  return repeated(() => send({ ...order, onProgress }), pauses, order.signal);
}

/** `fetch` cannot tell how far an upload is. */
function send({ method, address, headers = {}, body, onProgress, answer, signal }: Transfer): Promise<any> {
  return new Promise((resolve, reject) => {
    const request = new XMLHttpRequest();
    request.open(method, address);
    request.responseType = answer ?? 'json';
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value);
    const abort = () => request.abort();
    let silence = setTimeout(abort, LONGEST_SILENCE_MS);
    signal?.addEventListener('abort', abort);
    request.upload.onprogress = ({ loaded, total }) => {
      clearTimeout(silence);
      silence = setTimeout(abort, LONGEST_SILENCE_MS);
      if (loaded < total) onProgress?.(loaded / total);
    };
    request.onload = () => {
      if (request.status < 200 || request.status > 299) return reject(new TransferError(request.status));
      onProgress?.(1);
      resolve(request.response);
    };
    request.onerror = () => reject(new TransferError(0));
    request.onabort = request.onerror;
    request.onloadend = () => {
      clearTimeout(silence);
      signal?.removeEventListener('abort', abort);
    };
    request.send(body);
  });
}
