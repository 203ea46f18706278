import { steadyNow } from '@common/steady-time';
import { noNetwork, Requests, SignallingError, type Success } from './requests';
import {
  ANSWER_MS,
  CLOSE_REPLACED,
  CLOSE_SILENT,
  ERROR_CODES,
  SILENCE_MS,
  TICK,
  TICK_MS,
  type AnswerFrame,
  type GreetingFields,
  type PushFrame,
} from './wire';

export { SignallingError };

/**
 * Connection states after `open`. "replaced": a newer client of the same user has logged in, perhaps before an `open`
 * that returns; "refused": the hub rejected the handshake of a reconnection. After these two the client does not
 * reconnect.
 */
export type SignallingState = 'disconnected' | 'connecting' | 'connected' | 'replaced' | 'refused';

interface SignallingOptions {
  /** "ws://127.0.0.1:1234/local/av" */
  address: string;
  /** The handshake. Called for every connection, so that a renewed signature is used at once. */
  greeting(): { op: string; data: object };
  onPush(event: string, data: any): void;
  /**
   * Runs after each accepted handshake and before "connected". Unless `resumed`, the hub has a new session
   * without any state: repeat the requests that set it up.
   */
  onGreeted?(answer: any, resumed: boolean): void | Promise<void>;
  onState?(state: SignallingState, error?: SignallingError): void;
  /** `since` of an earlier client in whose place this one returns. */
  since?: number;
}

const RETRY_MS = [0, 200, 500, 1_000, 2_000, 3_000];

/**
 * Requests, pushes and automatic reconnection of one page. Delivery is exactly once and in order, also across
 * a short break: the hub repeats missed pushes, the client repeats unanswered requests.
 */
export class SignallingClient {
  private client = crypto.randomUUID();
  private socket: WebSocket | undefined;
  private greetingId = 0;
  private greeted = false;
  private staying = false;
  private received = 0;
  /** The hub's time of the first login; 0 before it. */
  since: number;
  private lastHeard = 0;
  private failures = 0;
  private readonly requests = new Requests((frame) => this.socket?.send(frame));
  private retryTimer: ReturnType<typeof setTimeout> | undefined;
  private silenceTimer: ReturnType<typeof setInterval> | undefined;

  constructor(private readonly options: SignallingOptions) {
    this.since = options.since ?? 0;
  }

  get connected(): boolean {
    return this.greeted;
  }

  /**
   * Connects and resolves with the answer to the handshake; from then on it reconnects until `close`. On an
   * open connection it repeats the handshake. A first connection that fails is not retried.
   */
  async open(): Promise<any> {
    if (this.socket && this.greeted) return this.greet(this.socket);
    this.dropSocket(CLOSE_SILENT);
    const answer = await this.connect();
    this.staying = true;
    this.failures = 0;
    return answer;
  }

  /**
   * Rejects after `ANSWER_MS`. Without a connection it rejects at once, or with `waits` is sent after the
   * reconnection. With `lasts` it has no time-out: it rejects only when the session is lost.
   */
  request(op: string, data?: object, { waits = false, lasts = false } = {}): Promise<any> {
    if (!this.greeted && !(waits && this.staying)) return Promise.reject(noNetwork());
    return new Promise((resolve, fail) => {
      this.requests.ask(op, data, this.greeted, { lasts, settle: (answer) => resolve(answer.data), fail });
    });
  }

  /** Disconnects for good, without any further event. */
  close(): void {
    this.since = 0;
    this.leave();
  }

  private leave(): void {
    this.staying = false;
    this.dropSocket();
    this.requests.failAll();
  }

  private connect(): Promise<any> {
    const socket = new WebSocket(this.options.address);
    this.socket = socket;
    this.lastHeard = steadyNow();
    return new Promise((resolve, reject) => {
      const lose = (code: number, error: SignallingError = noNetwork()) => {
        clearTimeout(timer);
        reject(error);
        if (this.socket === socket) this.lost(code, error);
      };
      const timer = setTimeout(() => lose(CLOSE_SILENT), ANSWER_MS);
      socket.onopen = () => {
        clearTimeout(timer);
        this.greet(socket).then(resolve, (error) => lose(CLOSE_SILENT, error));
      };
      socket.onmessage = (event) => {
        if (this.socket === socket) this.receive(JSON.parse(event.data));
      };
      socket.onclose = (event) => lose(event.code);
      this.silenceTimer = setInterval(() => {
        if (steadyNow() - this.lastHeard >= SILENCE_MS) lose(CLOSE_SILENT);
      }, TICK_MS);
    });
  }

  private async greet(socket: WebSocket): Promise<any> {
    const { op, data } = this.options.greeting();
    const { client, received, since } = this;
    const fields: GreetingFields = { client, returns: since > 0, since, received };
    const { data: answer, resumed = false } = await new Promise<Success>((resolve, fail) => {
      const settle = (answer: Success) => {
        this.accepted(answer);
        resolve(answer);
      };
      this.greetingId = this.requests.ask(op, { ...data, ...fields }, true, { settle, fail });
    });
    await this.options.onGreeted?.(answer, resumed);
    if (this.socket !== socket) throw noNetwork();
    return answer;
  }

  /** Synchronous, because the missed pushes may follow in the next frame. */
  private accepted({ resumed, start = 0, since = 1 }: Success): void {
    const isNewSocket = !this.greeted;
    this.greeted = true;
    this.since = since;
    if (!resumed) {
      this.received = start;
      // The new session cannot tell whether these have run.
      this.requests.failAll(true);
    }
    if (isNewSocket) this.requests.sendAll();
  }

  private receive(frame: AnswerFrame | PushFrame): void {
    this.lastHeard = steadyNow();
    if (!('event' in frame)) return this.requests.receive(frame);
    if (frame.event === TICK) return;
    if (frame.n !== undefined) {
      if (frame.n <= this.received) return;
      this.received = frame.n;
    }
    this.options.onPush(frame.event, frame.data);
  }

  private lost(code: number, error: SignallingError): void {
    const wasGreeted = this.greeted;
    this.dropSocket(code);
    if (code === CLOSE_REPLACED) {
      this.client = crypto.randomUUID();
      Object.assign(this, { received: 0, since: 0 });
      this.end('replaced');
    } else if (error.code !== ERROR_CODES.noNetwork) {
      this.end('refused', error);
    } else if (this.staying) {
      if (wasGreeted && this.failures === 0) this.options.onState?.('disconnected');
      const wait = RETRY_MS[Math.min(this.failures, RETRY_MS.length - 1)];
      this.retryTimer = setTimeout(() => void this.comeBack(), wait);
    }
  }

  private async comeBack(): Promise<void> {
    if (this.failures++ === 0) this.options.onState?.('connecting');
    // After a failure `lost` has already planned the next try or reported the end.
    const isBack = await this.connect().then(
      () => true,
      () => false,
    );
    if (!isBack) return;
    this.failures = 0;
    this.options.onState?.('connected');
  }

  private end(state: SignallingState, error?: SignallingError): void {
    const wasStaying = this.staying;
    this.leave();
    // Who returns by a new handshake is sent away before he stays.
    if (wasStaying || state === 'replaced') this.options.onState?.(state, error);
  }

  private dropSocket(code = 1000): void {
    clearTimeout(this.retryTimer);
    clearInterval(this.silenceTimer);
    const socket = this.socket;
    this.socket = undefined;
    this.greeted = false;
    this.requests.fail(this.greetingId);
    if (socket && socket.readyState < WebSocket.CLOSING) socket.close(code);
  }
}
