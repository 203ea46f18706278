import { BOARD_HEADERS, type HistoryAnswer, type SyncRecord } from '../wire';

export interface HistoryAccess {
  /** "http://127.0.0.1:1234" */
  server: string;
  classId: string;
  appId: string;
  userId: string;
  signature: string;
}

const ANSWER_MS = 4000;
/** The browser lets closing windows send at most 64 KiB. */
const PARTING_BYTES = 60_000;

/** The class's records on the server, for members who come late. */
export class History {
  private readonly address: string;
  private readonly headers: Record<string, string>;
  private waiting: SyncRecord[] = [];
  private writing = false;

  constructor(access: HistoryAccess) {
    this.address = `${access.server}/local/board/${encodeURIComponent(access.classId)}`;
    this.headers = {
      [BOARD_HEADERS.appId]: access.appId,
      [BOARD_HEADERS.userId]: encodeURIComponent(access.userId),
      [BOARD_HEADERS.signature]: access.signature,
    };
  }

  async read(after: number): Promise<HistoryAnswer> {
    const response = await fetch(`${this.address}/records?after=${after}`, {
      headers: this.headers,
      signal: AbortSignal.timeout(ANSWER_MS),
    });
    if (!response.ok) throw new Error(`The board's history answered ${response.status}`);
    return (await response.json()) as HistoryAnswer;
  }

  /** One write at a time, in order; what fails goes again with the next. */
  write(record: SyncRecord): void {
    this.waiting.push(record);
    if (!this.writing) void this.flush();
  }

  private async flush(): Promise<void> {
    this.writing = true;
    while (this.waiting.length > 0) {
      const records = this.waiting;
      this.waiting = [];
      if (!(await this.post(records))) {
        this.waiting = [...records, ...this.waiting];
        break;
      }
    }
    this.writing = false;
  }

  private async post(records: SyncRecord[]): Promise<boolean> {
    const body = JSON.stringify({ records });
    try {
      const response = await fetch(`${this.address}/records`, {
        method: 'POST',
        headers: { ...this.headers, 'content-type': 'application/json' },
        body,
        keepalive: body.length < PARTING_BYTES,
      });
      // A refused record would be refused again; only a missing answer is worth another try.
      return response.status < 500;
    } catch {
      return false;
    }
  }

  /** Stores a file beside the board and gives its address. */
  upload(file: File, onProgress: (part: number) => void): Promise<string> {
    return new Promise((resolve, reject) => {
      const request = new XMLHttpRequest();
      request.open('POST', `${this.address}/files`);
      for (const [name, value] of Object.entries(this.headers)) request.setRequestHeader(name, value);
      request.setRequestHeader('content-type', file.type || 'application/octet-stream');
      request.upload.onprogress = ({ loaded, total }) => onProgress(total > 0 ? loaded / total : 0);
      request.onerror = () => reject(new Error('The picture could not be stored'));
      request.onload = () => {
        if (request.status !== 200) return reject(new Error(`The storage answered ${request.status}`));
        resolve((JSON.parse(request.responseText) as { url: string }).url);
      };
      request.send(file);
    });
  }
}
