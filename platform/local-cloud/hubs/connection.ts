import type { WebSocket } from 'ws';
import { Budget } from '../rates';

/** A client with more unread data is disconnected and starts anew. */
export const MOST_UNREAD_BYTES = 16 * 1024 * 1024;
/** With more unread answers its next requests wait. */
const MOST_UNREAD_ANSWERS = 1024 * 1024;
const LOOK_AGAIN_MS = 100;

const CHARACTERS_PER_REQUEST = 10_000;
/** A long request or answer costs as much as many short ones. */
export const requestsIn = (characters: number) => 1 + characters / CHARACTERS_PER_REQUEST;

/** One client's WebSocket. Requests beyond its budget wait: nothing is lost, and the others don't notice. */
export class Connection {
  missedPongs = 0;
  private readonly budget = new Budget('request');
  private readonly waiting: string[] = [];
  private isReading = false;
  private unreadAnswers = 0;

  constructor(
    private readonly socket: WebSocket,
    /** Network address of the client. */
    readonly address: string,
    private readonly handle: (text: string) => void,
  ) {
    socket.on('message', (data) => {
      this.waiting.push(String(data));
      if (!this.isReading) this.read();
    });
  }

  /** Requests that take the server long count several times. */
  charge(requests: number): void {
    this.budget.spend(requests);
  }

  answer(text: string): void {
    this.charge(requestsIn(text.length) - 1);
    this.unreadAnswers += text.length;
    this.socket.send(text, () => (this.unreadAnswers -= text.length));
  }

  get isStuck(): boolean {
    return this.socket.bufferedAmount > MOST_UNREAD_BYTES;
  }

  /** Milliseconds until the next request has its turn. */
  private pause(): number {
    return this.unreadAnswers > MOST_UNREAD_ANSWERS ? LOOK_AGAIN_MS : this.budget.spend(0);
  }

  private read(): void {
    let pause = 0;
    while (this.waiting.length && !(pause = this.pause())) {
      const text = this.waiting.shift()!;
      this.charge(requestsIn(text.length));
      this.handle(text);
    }
    this.isReading = this.waiting.length > 0;
    if (!this.isReading) return this.socket.resume();
    this.socket.pause();
    setTimeout(() => this.read(), pause).unref();
  }
}
