import { RECORDER_HEADERS, RECORDING_PATH } from './wire';

export interface RecorderAccount {
  userId: string;
  userSig: string;
}

export interface TapeOptions {
  /** "http://127.0.0.1:1234" */
  server: string;
  channelId: string;
  /** Asked again when the server no longer takes the signature. */
  account(): Promise<RecorderAccount>;
  /** The server will never take the rest of this tape. */
  onRefused(message: string): void;
}

const FIRST_PAUSE_MS = 500;
const LONGEST_PAUSE_MS = 10_000;
/** After a long break everything that waits goes out in shares of this size. */
const LARGEST_SHARE = 32 * 1024 * 1024;

const wait = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));

/** Sends a recording while it is being made. A broken connection only delays it. */
export class TapeUpload {
  private readonly address: string;
  private waiting: Blob[] = [];
  private sent = 0;
  private isRunning = false;
  private isRefused = false;
  private current: RecorderAccount | undefined;

  constructor(private readonly options: TapeOptions) {
    const { server, channelId } = options;
    this.address = `${server}${RECORDING_PATH}${channelId}/${Date.now()}`;
  }

  add(piece: Blob): void {
    if (this.isRefused || piece.size === 0) return;
    this.waiting.push(piece);
    if (!this.isRunning) void this.run();
  }

  private async run(): Promise<void> {
    this.isRunning = true;
    let pause = FIRST_PAUSE_MS;
    while (this.waiting.length > 0 && !this.isRefused) {
      const share = this.takeShare();
      if (await this.send(share)) {
        this.sent += share.size;
        pause = FIRST_PAUSE_MS;
      } else {
        this.waiting.unshift(share);
        await wait(pause);
        pause = Math.min(pause * 2, LONGEST_PAUSE_MS);
      }
    }
    this.isRunning = false;
  }

  private takeShare(): Blob {
    let size = 0;
    const count = this.waiting.findIndex((piece) => (size += piece.size) > LARGEST_SHARE);
    return new Blob(this.waiting.splice(0, count === -1 ? this.waiting.length : Math.max(1, count)));
  }

  /** False: later perhaps. */
  private async send(body: Blob): Promise<boolean> {
    try {
      this.current ??= await this.options.account();
      const headers = {
        [RECORDER_HEADERS.userId]: this.current.userId,
        [RECORDER_HEADERS.signature]: this.current.userSig,
      };
      const answer = await fetch(`${this.address}?at=${this.sent}`, { method: 'PUT', headers, body });
      if (answer.status === 403) this.current = undefined;
      if (answer.status === 400 || answer.status === 409) {
        this.isRefused = true;
        this.options.onRefused(await answer.text());
      }
      return answer.ok;
    } catch {
      return false;
    }
  }
}
