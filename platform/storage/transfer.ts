export interface Transfer {
  method: 'PUT' | 'POST';
  address: string;
  headers?: Record<string, string>;
  body: Blob | BufferSource;
  /** 0 to 1; ends with 1 when the server has taken everything. */
  onProgress?: (fraction: number) => void;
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

/** Waits before the next tries of an upload whose connection broke. */
const RETRY_MS = [500, 2_000];

/** Passes on only progress beyond all before; a second try begins at 0 again. */
export function forwards(tell: (fraction: number) => void): (fraction: number) => void {
  let furthest = 0;
  return (fraction) => {
    if (fraction > furthest) tell((furthest = fraction));
  };
}

/**
 * Sends a file and gives the server's JSON answer. A PUT stores the same however often it comes, so it is
 * tried again.
 */
export async function transfer(order: Transfer): Promise<any> {
  const pauses = order.method === 'PUT' ? [...RETRY_MS] : [];
  const onProgress = forwards((fraction) => order.onProgress?.(fraction));
  for (;;) {
    try {
      return await send({ ...order, onProgress });
    } catch (error) {
      const isPassing = error instanceof TransferError && (error.status === 0 || error.status >= 500);
      const pause = isPassing ? pauses.shift() : undefined;
      if (pause === undefined) throw error;
      await new Promise((resolve) => setTimeout(resolve, pause));
    }
  }
}

/** `fetch` cannot tell how far an upload is. */
function send({ method, address, headers = {}, body, onProgress }: Transfer): Promise<any> {
  return new Promise((resolve, reject) => {
    const request = new XMLHttpRequest();
    request.open(method, address);
    request.responseType = 'json';
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value);
    request.upload.onprogress = ({ loaded, total }) => {
      if (loaded < total) onProgress?.(loaded / total);
    };
    request.onload = () => {
      if (request.status < 200 || request.status > 299) return reject(new TransferError(request.status));
      onProgress?.(1);
      resolve(request.response);
    };
    request.onerror = () => reject(new TransferError(0));
    request.onabort = request.onerror;
    request.send(body);
  });
}
