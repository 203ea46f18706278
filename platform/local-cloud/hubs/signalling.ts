import { randomUUID } from 'node:crypto';
import type { RawData, WebSocket } from 'ws';
import {
  CLOSE_REPLACED,
  ERROR_CODES,
  GRACE_MS,
  SILENCE_MS,
  TICK,
  TICK_MS,
  type AnswerFrame,
  type PushFrame,
  type RequestFrame,
} from '../../signalling/wire';
import type { SocketHub } from '../contract';
import { Session } from './signalling-session';

export type { Session };

/** Ends a request with an error that the client gets to see. */
export class SignallingRefusal extends Error {
  constructor(
    readonly code: number,
    message: string,
  ) {
    super(message);
  }
}

/** "left" on purpose, "broken" when the grace time is over, "replaced" by another client. */
export type EndReason = 'left' | 'broken' | 'replaced';

export interface SignallingService<State> {
  /** "/local/av" */
  path: string;
  /** The operation that every connection begins with: "enter". */
  greeting: string;
  /** Pushed to a client whose seat another one takes, before it is closed. */
  replacedEvent: string;
  /**
   * Checks a greeting and refuses what is wrong with it. One client at a time sits in a seat: a user, or
   * a user in a room.
   */
  admit(data: any): { seat: string; state: State };
  /** Answers an admitted greeting. `resumed`: the session goes on, with the state that it had. */
  greet(session: Session<State>, data: any, resumed: boolean): unknown;
  /** Each answers at once, so that requests take effect in the order in which they came. */
  operations: Record<string, (session: Session<State>, data: any) => unknown>;
  ended(session: Session<State>, reason: EndReason): void;
  log(level: 'warn' | 'error', text: string): void;
  graceMs?: number;
}

/** Codes with which a page says goodbye; all others mean a broken connection. */
const GOODBYE_CODES = [1000, 1001, 1005];
const MAX_MISSED_PONGS = SILENCE_MS / TICK_MS;
const TICK_TEXT = JSON.stringify({ event: TICK } satisfies PushFrame);

/** The server's side of `SignallingClient`, for any service with seats, requests and pushes. */
export class SignallingHub<State> implements SocketHub {
  readonly path: string;
  private readonly seats = new Map<string, Session<State>>();
  private readonly callers = new WeakMap<WebSocket, Session<State>>();
  private readonly missedPongs = new Map<WebSocket, number>();
  private readonly closedSeats = new Map<string, number>();
  private readonly ticking: ReturnType<typeof setInterval>;

  constructor(private readonly service: SignallingService<State>) {
    this.path = service.path;
    this.ticking = setInterval(() => this.tick(), TICK_MS);
    this.ticking.unref();
  }

  sessionIn(seat: string): Session<State> | undefined {
    return this.seats.get(seat);
  }

  sessions(): Session<State>[] {
    return [...this.seats.values()];
  }

  connect(socket: WebSocket): void {
    this.missedPongs.set(socket, 0);
    socket.on('pong', () => this.missedPongs.set(socket, 0));
    socket.on('message', (data: RawData) => this.receive(socket, String(data)));
    socket.on('close', (code) => this.disconnected(socket, code));
    // The close that follows says enough.
    socket.on('error', () => {});
  }

  /** Ends a session for good; its connection stays and may greet again. */
  end(session: Session<State>, reason: EndReason): void {
    if (session.ended) return;
    session.end();
    this.seats.delete(session.seat);
    this.service.ended(session, reason);
  }

  /** Puts a client out of its seat for good, as an entry from elsewhere does. */
  replace(session: Session<State>): void {
    const { socket } = session;
    this.end(session, 'replaced');
    if (socket) this.sendAway(socket);
  }

  /** Breaks a client's connection and keeps its seat closed for a while. */
  drop(seat: string, seconds: number): void {
    this.closedSeats.set(seat, Date.now() + seconds * 1000);
    this.seats.get(seat)?.socket?.terminate();
  }

  close(): void {
    clearInterval(this.ticking);
    for (const session of this.seats.values()) session.end();
    this.seats.clear();
    for (const socket of this.missedPongs.keys()) socket.terminate();
  }

  private receive(socket: WebSocket, text: string): void {
    const request = readRequest(text);
    if (!request) {
      const refusal = new SignallingRefusal(ERROR_CODES.badRequest, 'This is no request');
      socket.send(this.failure(0, refusal));
    } else if (request.op === this.service.greeting) this.greet(socket, request);
    else this.run(socket, request);
  }

  private greet(socket: WebSocket, { id, data }: RequestFrame): void {
    const { client, returns, received } = greetingFields(data);
    try {
      const { seat, state } = this.service.admit(data ?? {});
      if (Date.now() < (this.closedSeats.get(seat) ?? 0)) return socket.terminate();

      const before = this.callers.get(socket);
      if (before && before.seat !== seat) this.end(before, 'left');

      let session = this.seats.get(seat);
      if (returns && session && session.client !== client) return this.sendAway(socket);
      const resumed = session?.client === client && session.canResumeAfter(received);
      if (!session || !resumed) {
        if (session?.client === client) this.end(session, 'replaced');
        else if (session) this.replace(session);
        session = new Session<State>(seat, client, state);
        this.seats.set(seat, session);
      }
      const answer = this.service.greet(session, data ?? {}, resumed);
      socket.send(success(id, answer, { resumed, start: session.start }));
      if (session.socket !== socket) session.socket?.terminate();
      this.callers.set(socket, session);
      session.attach(socket, received);
    } catch (error) {
      socket.send(this.failure(id, error));
    }
  }

  private run(socket: WebSocket, { id, op, data }: RequestFrame): void {
    const session = this.callers.get(socket);
    const earlier = session?.earlierAnswer(id);
    if (earlier) return socket.send(earlier);
    let text: string;
    try {
      if (!session || session.ended) throw new SignallingRefusal(ERROR_CODES.notGreeted, 'Log in first');
      const operation = Object.hasOwn(this.service.operations, op) && this.service.operations[op];
      if (!operation) throw new SignallingRefusal(ERROR_CODES.badRequest, `There is no operation "${op}"`);
      text = success(id, operation(session, data ?? {}));
    } catch (error) {
      text = this.failure(id, error);
    }
    session?.keepAnswer(id, text);
    socket.send(text);
  }

  private disconnected(socket: WebSocket, code: number): void {
    this.missedPongs.delete(socket);
    const session = this.callers.get(socket);
    if (session?.socket !== socket) return;
    if (GOODBYE_CODES.includes(code)) this.end(session, 'left');
    else session.detach(this.service.graceMs ?? GRACE_MS, () => this.end(session, 'broken'));
  }

  private sendAway(socket: WebSocket): void {
    socket.send(JSON.stringify({ event: this.service.replacedEvent } satisfies PushFrame));
    socket.close(CLOSE_REPLACED);
  }

  private tick(): void {
    for (const [socket, missed] of this.missedPongs) {
      if (missed >= MAX_MISSED_PONGS) socket.terminate();
      else {
        this.missedPongs.set(socket, missed + 1);
        socket.ping();
        socket.send(TICK_TEXT);
      }
    }
  }

  private failure(id: number, error: unknown): string {
    const refused = error instanceof SignallingRefusal;
    if (!refused) this.service.log('error', `${this.path}: ${error instanceof Error ? error.stack : error}`);
    const frame: AnswerFrame = {
      id,
      ok: false,
      code: refused ? error.code : ERROR_CODES.serverFault,
      message: refused ? error.message : 'The server could not do this',
    };
    return JSON.stringify(frame);
  }
}

function success(id: number, data: unknown, greeting?: { resumed: boolean; start: number }): string {
  return JSON.stringify({ id, ok: true, data, ...greeting } satisfies AnswerFrame);
}

function readRequest(text: string): RequestFrame | undefined {
  try {
    const frame = JSON.parse(text);
    return typeof frame?.op === 'string' && Number.isSafeInteger(frame.id) ? frame : undefined;
  } catch {
    return undefined;
  }
}

/** Clients that only speak the plain frames may leave them out. */
function greetingFields(data: any): { client: string; returns: boolean; received?: number } {
  return {
    client: typeof data?.client === 'string' && data.client ? data.client : randomUUID(),
    returns: data?.returns === true,
    ...(Number.isSafeInteger(data?.received) ? { received: data.received } : {}),
  };
}
