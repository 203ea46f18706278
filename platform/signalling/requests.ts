/*
 * Tracks requests until each is answered, fails or times out. `ask` numbers a request, stores it
 * in `waiting` and sends it or leaves it queued; `receive` and `fail` both remove it through
 * `take` before they call its handler. So a request settles or fails once at most, and a late
 * answer to a removed one is ignored.
 */
import { ANSWER_MS, ERROR_CODES, type AnswerFrame, type RequestFrame } from './wire';

export class SignallingError extends Error {
  constructor(
    readonly code: number,
    message: string,
  ) {
    super(message);
  }

  /** For error reports: JSON leaves out an error's message otherwise. */
  toJSON() {
    return { code: this.code, message: this.message };
  }
}

export const noNetwork = (message = 'No connection') => new SignallingError(ERROR_CODES.noNetwork, message);

export type Success = Extract<AnswerFrame, { ok: true }>;

interface Request {
  frame: string;
  wasSent: boolean;
  /** Called synchronously when the answer arrives. */
  settle(answer: Success): void;
  fail(error: SignallingError): void;
  /** None for a request without a time-out. */
  timer: ReturnType<typeof setTimeout> | undefined;
}

/** Pending requests in the order of their creation. */
export class Requests {
  private lastId = 0;
  private readonly waiting = new Map<number, Request>();

  constructor(private readonly send: (frame: string) => void) {}

  /** Without `now` the request is queued until `sendAll`. */
  ask(
    op: string,
    data: object | undefined,
    now: boolean,
    { lasts = false, ...handlers }: Pick<Request, 'settle' | 'fail'> & { lasts?: boolean },
  ): number {
    const id = ++this.lastId;
    const frame = JSON.stringify({ id, op, data } satisfies RequestFrame);
    // Runs from now even for a queued request, so the wait for a connection counts towards the 10
    // s.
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
    // Goes through a copy, as `fail` deletes entries and its handlers may ask anew. With
    // `onlySent`, queued requests stay for `sendAll`.
    for (const [id, { wasSent }] of [...this.waiting]) if (wasSent || !onlySent) this.fail(id);
  }

  sendAll(): void {
    // Repeats requests already sent too, with their old ids, in the order of creation. A handshake
    // being settled is no longer among them.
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
