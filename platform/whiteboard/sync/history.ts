import { wait } from '@common/wait';
import { BOARD_HEADERS, FORMER_HISTORY, type HistoryAnswer, type SyncRecord } from '../wire';

export interface HistoryAccess {
  /** "http://127.0.0.1:1234" */
  server: string;
  classId: string;
  appId: string;
  userId: string;
  signature: string;
  renewSign?(): Promise<string>;
}

/** Until an answer begins. */
const ANSWER_MS = 4000;
/** The board of a long lesson takes a while on a slow line. */
const LONGEST_ANSWER_MS = 60_000;
/** Without an answer by then a break of the network has swallowed the request. */
const STORING_MS = 10_000;
/** Records of this time are written in one request. */
const PAUSE_MS = 150;
const RETRY_MS = 2000;
const ASK_AGAIN_MS = 500;
/** `keepalive` requests may hold 64 KiB together: one being sent and the last one of a closing window. */
const PARCEL_BYTES = 30_000;

export function boardAddress({ server, classId }: HistoryAccess): string {
  return `${server}/local/board/${encodeURIComponent(classId)}`;
}

export function boardHeaders({ appId, userId, signature }: HistoryAccess): Record<string, string> {
  return {
    [BOARD_HEADERS.appId]: appId,
    [BOARD_HEADERS.userId]: encodeURIComponent(userId),
    [BOARD_HEADERS.signature]: signature,
  };
}

export const FORBIDDEN = 403;

/** The server accepts a signature for some time only. False: there is no other one. */
export async function hasNewSignature(access: HistoryAccess): Promise<boolean> {
  const refused = access.signature;
  if (access.renewSign) access.signature = await access.renewSign();
  return access.signature !== refused;
}

export async function askBoard(
  access: HistoryAccess,
  address: string,
  { headers, ...init }: RequestInit = {},
): Promise<Response> {
  const ask = () => fetch(address, { ...init, headers: { ...boardHeaders(access), ...headers } });
  const response = await ask();
  return response.status === FORBIDDEN && (await hasNewSignature(access)) ? ask() : response;
}

/** Status codes of proxies without an answer from the server. */
const NO_ANSWER = [502, 503, 504];

/** The server has answered with an error; trying again is pointless. */
export class HistoryRefusal extends Error {
  constructor(
    status: number,
    /** Error code of the answer's body, if any. */
    readonly code?: number,
  ) {
    super(`The board's history answered ${status}`);
  }
}

/** Client of the history server, which stores the class's records for late joiners. */
export class History {
  /** Which one the server has told, once it has. */
  private name = '';
  private waiting: string[] = [];
  private timer?: ReturnType<typeof setTimeout>;
  private isSending = false;
  private isRefused = false;
  private readonly sendAll = () => {
    while (this.waiting.length > 0) void this.send();
  };

  constructor(
    private readonly access: HistoryAccess,
    /** Called once, when the server refuses this member's records. */
    private readonly onRefused: (refusal: HistoryRefusal) => void,
  ) {
    addEventListener('pagehide', this.sendAll);
  }

  async read(after: number): Promise<HistoryAnswer> {
    const patience = new AbortController();
    const timer = setTimeout(() => patience.abort(), ANSWER_MS);
    const response = await askBoard(this.access, this.address({ after }), {
      signal: AbortSignal.any([patience.signal, AbortSignal.timeout(LONGEST_ANSWER_MS)]),
    }).finally(() => clearTimeout(timer));
    if (NO_ANSWER.includes(response.status)) throw new Error('The history cannot be reached');
    if (!response.ok) {
      const { code } = await response.json().catch(() => ({}));
      throw new HistoryRefusal(response.status, code);
    }
    const answer = (await response.json()) as HistoryAnswer;
    this.name = answer.history;
    return answer;
  }

  private address(fields: object): string {
    const query = new URLSearchParams({ ...fields, ...(this.name && { history: this.name }) });
    return `${boardAddress(this.access)}/records?${query}`;
  }

  /** Reads the whole history and retries for a while without a connection. */
  async readAll(): Promise<HistoryAnswer> {
    const end = performance.now() + ANSWER_MS;
    for (;;) {
      try {
        return await this.read(0);
      } catch (error) {
        if (error instanceof HistoryRefusal || performance.now() + ASK_AGAIN_MS > end) throw error;
        await wait(ASK_AGAIN_MS);
      }
    }
  }

  write(record: SyncRecord): void {
    this.waiting.push(JSON.stringify(record));
    this.plan(PAUSE_MS);
  }

  /** Sends the remaining records. */
  close(): void {
    removeEventListener('pagehide', this.sendAll);
    this.sendAll();
  }

  /** Plans the next request; one at a time, to keep the order. */
  private plan(wait: number): void {
    if (this.isSending || this.waiting.length === 0) return;
    this.timer ??= setTimeout(() => {
      this.timer = undefined;
      void this.send();
    }, wait);
  }

  private async send(): Promise<void> {
    this.isSending = true;
    const parcel = this.nextParcel();
    const status = await this.post(parcel);
    this.isSending = false;
    if (status >= 500) this.waiting.unshift(...parcel);
    else if (status >= 400 && !this.isRefused) {
      this.isRefused = true;
      this.onRefused(new HistoryRefusal(status, status === FORMER_HISTORY ? status : undefined));
    }
    this.plan(status >= 500 ? RETRY_MS : PAUSE_MS);
  }

  private nextParcel(): string[] {
    let bytes = 0;
    const end = this.waiting.findIndex((record, index) => {
      bytes += new TextEncoder().encode(record).length + 1;
      return index > 0 && bytes > PARCEL_BYTES;
    });
    return this.waiting.splice(0, end < 0 ? Infinity : end);
  }

  private async post(records: string[]): Promise<number> {
    try {
      const response = await askBoard(this.access, this.address({}), {
        method: 'POST',
        headers: { 'content-type': 'application/json' },
        body: `{"records":[${records.join()}]}`,
        keepalive: true,
        signal: AbortSignal.timeout(STORING_MS),
      });
      // The body counts against the `keepalive` limit until the answer has been read.
      await response.arrayBuffer();
      return response.status;
    } catch {
      return 503;
    }
  }
}
