import { ANSWER_MS, ERROR_CODES, type AnswerFrame, type RequestFrame } from './wire';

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

export const noNetwork = (message = 'No connection') => new SignallingError(ERROR_CODES.noNetwork, message);

export type Success = Extract<AnswerFrame, { ok: true }>;

interface Request {
  frame: string;
  wasSent: boolean;
  /** Called in the turn in which the answer came. */
  settle(answer: Success): void;
  fail(error: SignallingError): void;
  /** None for a request that lasts until it is answered. */
  timer: ReturnType<typeof setTimeout> | undefined;
}

/** Requests without an answer yet, in the order in which they were made. */
export class Requests {
  private lastId = 0;
  private readonly waiting = new Map<number, Request>();

  constructor(private readonly send: (frame: string) => void) {}

  /** Without `now` it goes out with the next `sendAll`. */
  ask(
    op: string,
    data: object | undefined,
    now: boolean,
    { lasts = false, ...handlers }: Pick<Request, 'settle' | 'fail'> & { lasts?: boolean },
  ): number {
    const id = ++this.lastId;
    const frame = JSON.stringify({ id, op, data } satisfies RequestFrame);
    const timer = lasts ? undefined : setTimeout(() => this.fail(id, noNetwork('No answer')), ANSWER_MS);
    this.waiting.set(id, { frame, wasSent: now, timer, ...handlers });
    if (now) this.send(frame);
    return id;
  }

  receive(answer: AnswerFrame): void {
    const request = this.take(answer.id);
    if (answer.ok) request?.settle(answer);
    else request?.fail(new SignallingError(answer.code, answer.message));
  }

  fail(id: number, error = noNetwork()): void {
    this.take(id)?.fail(error);
  }

  failAll(onlySent = false): void {
    for (const [id, { wasSent }] of [...this.waiting]) if (wasSent || !onlySent) this.fail(id);
  }

  sendAll(): void {
    for (const request of this.waiting.values()) {
      request.wasSent = true;
      this.send(request.frame);
    }
  }

  private take(id: number): Request | undefined {
    const request = this.waiting.get(id);
    this.waiting.delete(id);
    clearTimeout(request?.timer);
    return request;
  }
}
