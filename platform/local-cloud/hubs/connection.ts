import type { WebSocket } from 'ws';
import { Budget } from '../rates';

/** A long request or answer costs as much as many short ones. */
const CHARACTERS_PER_REQUEST = 10_000;
/** A client with more unread data is disconnected and starts anew. */
const MOST_UNREAD_BYTES = 16 * 1024 * 1024;

/** One client's WebSocket. Requests beyond its budget wait: nothing is lost, and the others don't notice. */
export class Connection {
  missedPongs = 0;
  private readonly budget = new Budget('request');
  private readonly waiting: string[] = [];
  private isReading = false;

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
    this.charge(text.length / CHARACTERS_PER_REQUEST);
    this.socket.send(text);
  }

  get isStuck(): boolean {
    return this.socket.bufferedAmount > MOST_UNREAD_BYTES;
  }

  private read(): void {
    let pause = 0;
    while (this.waiting.length && !(pause = this.budget.spend(0))) {
      const text = this.waiting.shift()!;
      this.charge(1 + text.length / CHARACTERS_PER_REQUEST);
      this.handle(text);
    }
    this.isReading = this.waiting.length > 0;
    if (!this.isReading) return this.socket.resume();
    this.socket.pause();
    setTimeout(() => this.read(), pause).unref();
  }
}
