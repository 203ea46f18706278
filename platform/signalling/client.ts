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
  type RequestFrame,
} from './wire';

export class SignallingError extends Error {
  constructor(
    readonly code: number,
    message: string,
  ) {
    super(message);
  }

  /** Errors end up in reports as JSON, which would leave the message out. */
  toJSON() {
    return { code: this.code, message: this.message };
  }
}

/**
 * What happens to a client after `open`. "replaced": another client has taken the seat; "refused": the
 * hub no longer accepts the greeting. Both end the connection for good.
 */
export type SignallingState = 'disconnected' | 'connecting' | 'connected' | 'replaced' | 'refused';

export interface SignallingOptions {
  /** "ws://127.0.0.1:1234/local/av" */
  address: string;
  /** Asked for at every connection, so that a fresh signature counts at once. */
  greeting(): { op: string; data: object };
  onPush(event: string, data: any): void;
  /**
   * Runs after each accepted greeting and before "connected". Unless `resumed`, the hub knows nothing
   * of earlier requests: tell it again what it must know.
   */
  onGreeted?(answer: any, resumed: boolean): void | Promise<void>;
  onState?(state: SignallingState, error?: SignallingError): void;
}

interface PendingRequest {
  frame: string;
  isGreeting: boolean;
  settle(answer: AnswerFrame): void;
  fail(error: SignallingError): void;
}

const RETRY_MS = [0, 200, 500, 1_000, 2_000, 3_000];
const noNetwork = (message = 'No connection') => new SignallingError(ERROR_CODES.noNetwork, message);

/**
 * Requests, pushes and reconnection of one page. Across a short break nothing is lost, doubled or out of
 * order in either direction: the hub repeats the pushes that were missed, the client asks again what was
 * not answered.
 */
export class SignallingClient {
  private client = newClientId();
  private socket: WebSocket | undefined;
  private greeted = false;
  private staying = false;
  private lastId = 0;
  private received = 0;
  private lastHeard = 0;
  private failures = 0;
  private readonly pending = new Map<number, PendingRequest>();
  private retryTimer: ReturnType<typeof setTimeout> | undefined;
  private silenceTimer: ReturnType<typeof setInterval> | undefined;

  constructor(private readonly options: SignallingOptions) {}

  get connected(): boolean {
    return this.greeted;
  }

  /**
   * Connects and greets; resolves with the hub's answer and from then on stays connected until `close`.
   * On a live connection it greets once more. A first connection that fails is not tried again.
   */
  async open(): Promise<any> {
    if (this.socket && this.greeted) return this.greet(this.socket);
    this.dropSocket();
    const answer = await this.connect();
    this.staying = true;
    this.failures = 0;
    return answer;
  }

  /** Rejects at once without a connection, and after 10 s without an answer. */
  request(op: string, data?: object): Promise<any> {
    if (!this.greeted) return Promise.reject(noNetwork());
    return new Promise((resolve, reject) => {
      this.ask(op, data, {
        isGreeting: false,
        settle: (answer) => (answer.ok ? resolve(answer.data) : reject(refusal(answer))),
        fail: reject,
      });
    });
  }

  /** Leaves for good; nothing is reported afterwards. */
  close(): void {
    this.staying = false;
    this.dropSocket();
    this.failPending(() => true);
  }

  private connect(): Promise<any> {
    const socket = new WebSocket(this.options.address);
    this.socket = socket;
    this.lastHeard = Date.now();
    return new Promise((resolve, reject) => {
      const lose = (code: number, error: SignallingError = noNetwork()) => {
        reject(error);
        if (this.socket === socket) this.lost(code, error);
      };
      socket.onopen = () => this.greet(socket).then(resolve, (error) => lose(CLOSE_SILENT, error));
      socket.onmessage = (event) => {
        if (this.socket === socket) this.receive(JSON.parse(event.data));
      };
      socket.onclose = (event) => lose(event.code);
      this.silenceTimer = setInterval(() => {
        if (Date.now() - this.lastHeard >= SILENCE_MS) lose(CLOSE_SILENT);
      }, TICK_MS);
    });
  }

  private async greet(socket: WebSocket): Promise<any> {
    const isNewSocket = !this.greeted;
    const { op, data } = this.options.greeting();
    const fields: GreetingFields = { client: this.client, received: this.received };
    const answer = await new Promise<Extract<AnswerFrame, { ok: true }>>((resolve, reject) => {
      const settle = (answer: AnswerFrame) => {
        if (!answer.ok) return reject(refusal(answer));
        // Before anything else is read: the next frames are the pushes that were missed.
        this.greeted = true;
        if (!answer.resumed) this.forgetSession();
        else if (isNewSocket) this.askAgain();
        resolve(answer);
      };
      this.ask(op, { ...data, ...fields }, { isGreeting: true, settle, fail: reject });
    });
    await this.options.onGreeted?.(answer.data, answer.resumed === true);
    if (this.socket !== socket) throw noNetwork();
    return answer.data;
  }

  private ask(op: string, data: object | undefined, request: Omit<PendingRequest, 'frame'>): void {
    const id = ++this.lastId;
    const timer = setTimeout(() => {
      this.pending.delete(id);
      request.fail(noNetwork('No answer'));
    }, ANSWER_MS);
    const frame = JSON.stringify({ id, op, data } satisfies RequestFrame);
    this.pending.set(id, {
      frame,
      isGreeting: request.isGreeting,
      settle(answer) {
        clearTimeout(timer);
        request.settle(answer);
      },
      fail(error) {
        clearTimeout(timer);
        request.fail(error);
      },
    });
    this.socket?.send(frame);
  }

  private receive(frame: AnswerFrame | PushFrame): void {
    this.lastHeard = Date.now();
    if ('event' in frame) {
      if (frame.event === TICK) return;
      if (frame.n !== undefined) {
        if (frame.n <= this.received) return;
        this.received = frame.n;
      }
      this.options.onPush(frame.event, frame.data);
      return;
    }
    const request = this.pending.get(frame.id);
    this.pending.delete(frame.id);
    request?.settle(frame);
  }

  private askAgain(): void {
    for (const request of this.pending.values()) {
      if (!request.isGreeting) this.socket?.send(request.frame);
    }
  }

  private forgetSession(): void {
    this.received = 0;
    this.failPending((request) => !request.isGreeting);
  }

  private failPending(which: (request: PendingRequest) => boolean): void {
    for (const [id, request] of [...this.pending]) {
      if (!which(request)) continue;
      this.pending.delete(id);
      request.fail(noNetwork());
    }
  }

  private lost(code: number, error: SignallingError): void {
    const wasGreeted = this.greeted;
    this.dropSocket(code);
    this.failPending((request) => request.isGreeting);
    if (code === CLOSE_REPLACED) {
      this.client = newClientId();
      this.received = 0;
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
    try {
      await this.connect();
      this.failures = 0;
      this.options.onState?.('connected');
    } catch {
      // `lost` has already arranged the next try, or reported the end.
    }
  }

  private end(state: SignallingState, error?: SignallingError): void {
    const wasStaying = this.staying;
    this.close();
    if (wasStaying) this.options.onState?.(state, error);
  }

  private dropSocket(code = 1000): void {
    clearTimeout(this.retryTimer);
    clearInterval(this.silenceTimer);
    const socket = this.socket;
    this.socket = undefined;
    this.greeted = false;
    if (socket && socket.readyState < WebSocket.CLOSING) socket.close(code);
  }
}

function refusal(answer: Extract<AnswerFrame, { ok: false }>): SignallingError {
  return new SignallingError(answer.code, answer.message);
}

function newClientId(): string {
  return crypto.randomUUID();
}
