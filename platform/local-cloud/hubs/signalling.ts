import { randomUUID } from 'node:crypto';
import type { IncomingMessage } from 'node:http';
import type { WebSocket } from 'ws';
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
import type { Rates } from '../rates';
import { readJson } from '../read-json';
import { Connection } from './connection';
import { Session } from './signalling-session';

export type { Session };

/** Thrown by an operation: the client gets its code and message as the answer. */
export class SignallingRefusal extends Error {
  constructor(
    readonly code: number,
    message: string,
  ) {
    super(message);
  }
}

/** "left": logged out or closed; "broken": no reconnection in time; "replaced": by a newer client. */
export type EndReason = 'left' | 'broken' | 'replaced';

interface SignallingService<State> {
  /** "/local/av" */
  path: string;
  /** Name of the handshake, the first operation of every connection: "enter". */
  greeting: string;
  /** Pushed to a client whose session a newer one replaces, before its connection is closed. */
  replacedEvent: string;
  /**
   * Authenticates a handshake, or throws a `SignallingRefusal`. There is one session for each key: a user,
   * or a user in a room.
   */
  admit(data: any): { key: string; state: State };
  /** Milliseconds that a handshake waits for its turn; infinite: its client shall try again later. */
  turnOf?(data: any, address: string): number;
  /** Answers an authenticated handshake. `resumed`: the earlier session goes on with its state. */
  greet(session: Session<State>, data: any, resumed: boolean): unknown;
  /** Request handlers. They are synchronous, so that requests take effect in order of arrival. */
  operations: Record<string, (session: Session<State>, data: any) => unknown>;
  ended(session: Session<State>, reason: EndReason): void;
  rates: Rates;
  log(level: 'warn' | 'error', text: string): void;
  graceMs?: number;
}

/** WebSocket close codes of a client that leaves on purpose; all others mean a broken connection. */
const GOODBYE_CODES = [1000, 1001, 1005];
/** A greeting counts as this many requests. */
const COST_OF_GREETING = 100;
/** It is kept as long as the session, and viewers of lives need no login for one. */
const LONGEST_CLIENT_ID = 200;
const MAX_MISSED_PONGS = SILENCE_MS / TICK_MS;
const TICK_TEXT = JSON.stringify({ event: TICK } satisfies PushFrame);

/** Server of `SignallingClient` for any service: sessions, requests, pushes and reconnection. */
export class SignallingHub<State> implements SocketHub {
  readonly path: string;
  private readonly byKey = new Map<string, Session<State>>();
  private readonly callers = new WeakMap<WebSocket, Session<State>>();
  private readonly connections = new Map<WebSocket, Connection>();
  private readonly closedUntil = new Map<string, number>();
  private readonly ticking: ReturnType<typeof setInterval>;
  private lastLogin = 0;

  constructor(private readonly service: SignallingService<State>) {
    this.path = service.path;
    this.ticking = setInterval(() => this.tick(), TICK_MS);
    this.ticking.unref();
  }

  sessionOf(key: string): Session<State> | undefined {
    return this.byKey.get(key);
  }

  sessions(): Session<State>[] {
    return [...this.byKey.values()];
  }

  connect(socket: WebSocket, request?: IncomingMessage): void {
    const address = request?.socket.remoteAddress ?? '';
    const connection = new Connection(socket, address, (text) => this.receive(socket, connection, text));
    this.connections.set(socket, connection);
    socket.on('pong', () => (connection.missedPongs = 0));
    socket.on('close', (code) => this.disconnected(socket, code));
    // Handled by the "close" event that follows.
    socket.on('error', () => {});
  }

  /** Ends a session for good. Its connection stays open for another handshake. */
  end(session: Session<State>, reason: EndReason): void {
    if (session.ended) return;
    session.end();
    this.byKey.delete(session.key);
    this.service.ended(session, reason);
  }

  /** Ends a session as a newer client does, and closes its connection. */
  replace(session: Session<State>): void {
    const { socket } = session;
    this.end(session, 'replaced');
    if (socket) this.sendAway(socket);
  }

  /** For tests: breaks a client's connection and refuses its reconnections for a while. */
  drop(key: string, seconds: number): void {
    this.closedUntil.set(key, Date.now() + seconds * 1000);
    this.byKey.get(key)?.socket?.terminate();
  }

  close(): void {
    clearInterval(this.ticking);
    for (const session of this.byKey.values()) session.end();
    this.byKey.clear();
    for (const socket of this.connections.keys()) socket.terminate();
  }

  private receive(socket: WebSocket, connection: Connection, text: string): void {
    const request = readRequest(text);
    if (!request) {
      const refusal = new SignallingRefusal(ERROR_CODES.badRequest, 'This is no request');
      connection.answer(this.failure(0, refusal));
    } else if (request.op === this.service.greeting) this.greet(socket, connection, request);
    else connection.answer(this.run(socket, request));
  }

  private greet(socket: WebSocket, connection: Connection, request: RequestFrame): void {
    connection.charge(COST_OF_GREETING);
    const wait = this.service.turnOf?.(request.data ?? {}, connection.address) ?? 0;
    if (wait === 0) this.admit(socket, connection, request);
    // The refused client tries again, as after any other break.
    else if (wait === Infinity) socket.terminate();
    else {
      const isThere = () => this.connections.has(socket);
      setTimeout(() => isThere() && this.admit(socket, connection, request), wait).unref();
    }
  }

  private admit(socket: WebSocket, connection: Connection, { id, data }: RequestFrame): void {
    const { client, returns, since, received } = greetingFields(data);
    try {
      const { key, state } = this.service.admit(data ?? {});
      if (Date.now() < (this.closedUntil.get(key) ?? 0)) return socket.terminate();

      const before = this.callers.get(socket);
      if (before && before.key !== key) this.end(before, 'left');

      let session = this.byKey.get(key);
      const isOlder = returns && session && session.client !== client && since <= session.since;
      if (isOlder) return this.sendAway(socket);
      const resumed = session?.client === client && session.canResumeAfter(received);
      if (!resumed && !this.service.rates.take('entry', `${this.path} ${key}`)) return socket.terminate();
      if (!session || !resumed) {
        if (session?.client === client) this.end(session, 'replaced');
        else if (session) this.replace(session);
        session = new Session<State>(key, client, state, (returns && since) || this.loginTime());
        this.byKey.set(key, session);
      }
      const answer = this.service.greet(session, data ?? {}, resumed);
      const { start } = session;
      connection.answer(success(id, answer, { resumed, start, since: session.since }));
      if (session.socket !== socket) session.socket?.terminate();
      this.callers.set(socket, session);
      session.attach(socket, received);
    } catch (error) {
      connection.answer(this.failure(id, error));
    }
  }

  /** Later than all before. */
  private loginTime(): number {
    this.lastLogin = Math.max(Date.now(), this.lastLogin + 1);
    return this.lastLogin;
  }

  private run(socket: WebSocket, { id, op, data }: RequestFrame): string {
    const session = this.callers.get(socket);
    const earlier = session?.earlierAnswer(id);
    if (earlier) return earlier;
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
    return text;
  }

  private disconnected(socket: WebSocket, code: number): void {
    this.connections.delete(socket);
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
    for (const [socket, connection] of this.connections) {
      if (connection.missedPongs >= MAX_MISSED_PONGS || connection.isStuck) socket.terminate();
      else {
        connection.missedPongs += 1;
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

type Greeted = Required<Pick<Extract<AnswerFrame, { ok: true }>, 'resumed' | 'start' | 'since'>>;

function success(id: number, data: unknown, greeting?: Greeted): string {
  return JSON.stringify({ id, ok: true, data, ...greeting } satisfies AnswerFrame);
}

function readRequest(text: string): RequestFrame | undefined {
  try {
    const frame = readJson(text) as RequestFrame | undefined;
    return typeof frame?.op === 'string' && Number.isSafeInteger(frame.id) ? frame : undefined;
  } catch {
    return undefined;
  }
}

/** All fields are optional, for simple clients that never resume a session. */
function greetingFields(data: any): { client: string; returns: boolean; since: number; received?: number } {
  const isClient = typeof data?.client === 'string' && data.client && data.client.length <= LONGEST_CLIENT_ID;
  return {
    client: isClient ? data.client : randomUUID(),
    returns: data?.returns === true,
    since: Number.isSafeInteger(data?.since) ? Math.min(data.since, Date.now()) : 0,
    ...(Number.isSafeInteger(data?.received) ? { received: data.received } : {}),
  };
}
