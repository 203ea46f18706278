import { wait } from '@common/wait';
import { NO_ROOM, RECORDER_HEADERS, RECORDING_PATH } from './wire';

interface RecorderAccount {
  userId: string;
  userSig: string;
}

interface ClipOptions {
  /** "http://127.0.0.1:1234" */
  server: string;
  channelId: string;
  /** Called again after a 403: signatures expire. */
  account(): Promise<RecorderAccount>;
  /** The server rejected the clip for good. */
  onRefused(message: string): void;
  /** The server has no room for the pieces, which wait here; or it has taken them after all. */
  onFull(isFull: boolean): void;
}

const FIRST_PAUSE_MS = 500;
/** Shorter than the time that the server waits for more after the class. */
const LONGEST_PAUSE_MS = 4000;
/** Upper limit of one request when many pieces are queued. */
const LARGEST_BODY = 2 * 1024 * 1024;
/** Enough for the largest body on a connection that can carry a recording at all. */
const ANSWER_LIMIT_MS = 60_000;

/** Uploads a clip while it is recorded. Pieces are queued and retried until the server has them. */
export class ClipUpload {
  private readonly address: string;
  private waiting: Blob[] = [];
  private sent = 0;
  private isRunning = false;
  private running = Promise.resolve();
  private isRefused = false;
  private isFull = false;
  private current: RecorderAccount | undefined;

  constructor(private readonly options: ClipOptions) {
    const { server, channelId } = options;
    this.address = `${server}${RECORDING_PATH}${channelId}/${Date.now()}`;
  }

  add(piece: Blob): void {
    if (this.isRefused || piece.size === 0) return;
    this.waiting.push(piece);
    if (!this.isRunning) this.running = this.run();
  }

  /** Resolves when the server has taken or refused all pieces. */
  done(): Promise<void> {
    return this.running;
  }

  private async run(): Promise<void> {
    this.isRunning = true;
    let pause = FIRST_PAUSE_MS;
    while (this.waiting.length > 0 && !this.isRefused) {
      const body = this.takeQueued();
      if (await this.send(body)) {
        this.sent += body.size;
        pause = FIRST_PAUSE_MS;
      } else {
        this.waiting.unshift(body);
        await wait(pause);
        pause = Math.min(pause * 2, LONGEST_PAUSE_MS);
      }
    }
    this.isRunning = false;
  }

  private takeQueued(): Blob {
    let size = 0;
    const count = this.waiting.findIndex((piece) => (size += piece.size) > LARGEST_BODY);
    return new Blob(this.waiting.splice(0, count === -1 ? this.waiting.length : Math.max(1, count)));
  }

  /** False: try again. */
  private async send(body: Blob): Promise<boolean> {
    try {
      this.current ??= await this.options.account();
      const headers = {
        [RECORDER_HEADERS.userId]: this.current.userId,
        [RECORDER_HEADERS.signature]: this.current.userSig,
      };
      const signal = AbortSignal.timeout(ANSWER_LIMIT_MS);
      const answer = await fetch(`${this.address}?at=${this.sent}`, { method: 'PUT', headers, body, signal });
      if (answer.status === 403) this.current = undefined;
      const isFull = answer.status === NO_ROOM;
      if (isFull || answer.ok) this.followSpace(isFull);
      if (answer.status === 400 || answer.status === 409) {
        this.isRefused = true;
        this.options.onRefused(await answer.text());
      }
      return answer.ok;
    } catch {
      return false;
    }
  }

  private followSpace(isFull: boolean): void {
    if (isFull === this.isFull) return;
    this.isFull = isFull;
    this.options.onFull(isFull);
  }
}
