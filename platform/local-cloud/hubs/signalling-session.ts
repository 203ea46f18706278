import type { WebSocket } from 'ws';
import { GRACE_MS, SILENCE_MS, TICK_MS, type PushFrame } from '../../signalling/wire';

/** Time to keep pushes and answers for: a dead connection is noticed late, then the grace time runs. */
const KEEP_MS = SILENCE_MS + GRACE_MS + TICK_MS;

/**
 * Each session numbers its pushes from a start of its own. When the handshake's answer gets lost, the client
 * reconnects with a number of its old session; equal ranges would resume the new one without its first pushes.
 */
const PUSHES_PER_SESSION = 1e9;
let sessions = 0;

interface Kept {
  at: number;
  text: string;
}

/** Serialises the frame once for all sessions; each adds only its own push number. */
export function pushToAll(sessions: Iterable<Session<any>>, event: string, data?: unknown): void {
  const text = JSON.stringify({ event, data } satisfies PushFrame).slice(1);
  for (const session of sessions) session.pushText(text);
}

/** State of one client on the server. It survives short breaks of the connection. */
export class Session<State> {
  readonly start = ++sessions * PUSHES_PER_SESSION;
  private lastPush = this.start;
  /** Number of the last push that was sent over a connection. */
  private lastSent = this.start;
  private readonly pushes = new Map<number, Kept>();
  private readonly answers = new Map<number, Kept>();
  private current: WebSocket | undefined;
  private graceTimer: ReturnType<typeof setTimeout> | undefined;
  private over = false;

  constructor(
    readonly key: string,
    readonly client: string,
    readonly state: State,
  ) {}

  get ended(): boolean {
    return this.over;
  }

  get socket(): WebSocket | undefined {
    return this.current;
  }

  /** Delivered exactly once and in order, after a reconnection if need be. */
  push(event: string, data?: unknown): void {
    pushToAll([this], event, data);
  }

  /** `text`: the JSON frame without its number and its opening brace. */
  pushText(text: string): void {
    if (this.over) return;
    const n = ++this.lastPush;
    keep(this.pushes, n, text);
    if (this.current) this.send(this.current, n, text);
  }

  canResumeAfter(received = this.lastSent): boolean {
    return received === this.lastPush || this.pushes.has(received + 1);
  }

  /**
   * Sends the pushes that the client has missed. Simple clients don't tell what they have received: they get
   * the pushes that could not be sent, and their request ids may start from 1 again.
   */
  attach(socket: WebSocket, received?: number): void {
    clearTimeout(this.graceTimer);
    this.current = socket;
    if (received === undefined) this.answers.clear();
    const seen = received ?? this.lastSent;
    for (const [n, { text }] of this.pushes) if (n > seen) this.send(socket, n, text);
  }

  /** The connection has broken; `expire` runs unless the client reconnects within `graceMs`. */
  detach(graceMs: number, expire: () => void): void {
    this.current = undefined;
    this.graceTimer = setTimeout(expire, graceMs);
  }

  end(): void {
    this.over = true;
    this.current = undefined;
    clearTimeout(this.graceTimer);
  }

  /** The answer already given to this request id, for a client that repeats the request. */
  earlierAnswer(id: number): string | undefined {
    return this.answers.get(id)?.text;
  }

  keepAnswer(id: number, text: string): void {
    keep(this.answers, id, text);
  }

  private send(socket: WebSocket, n: number, text: string): void {
    this.lastSent = n;
    socket.send(`{"n":${n},${text}`);
  }
}

function keep(kept: Map<number, Kept>, key: number, text: string): void {
  const now = Date.now();
  for (const [old, { at }] of kept) {
    if (now - at < KEEP_MS) break;
    kept.delete(old);
  }
  kept.set(key, { at: now, text });
}
