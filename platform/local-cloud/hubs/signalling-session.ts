import type { WebSocket } from 'ws';
import { GRACE_MS, SILENCE_MS, TICK_MS, type PushFrame } from '../../signalling/wire';

/** Longer than a dead connection can go unnoticed and then keep its session. */
const KEEP_MS = SILENCE_MS + GRACE_MS + TICK_MS;

/**
 * No session counts where another one does. A client whose new session began with an answer that got lost
 * would otherwise take it for the old one, and never learn what has changed in between.
 */
const PUSHES_PER_SESSION = 1e9;
let sessions = 0;

interface Kept {
  at: number;
  text: string;
}

/** One text for all of them; each adds only the number of its own push. */
export function pushToAll(sessions: Iterable<Session<any>>, event: string, data?: unknown): void {
  const text = JSON.stringify({ event, data } satisfies PushFrame).slice(1);
  for (const session of sessions) session.pushText(text);
}

/** One client in its seat. It outlives short breaks of the connection. */
export class Session<State> {
  readonly start = ++sessions * PUSHES_PER_SESSION;
  private lastPush = this.start;
  /** Last push that found a connection. */
  private lastSent = this.start;
  private readonly pushes = new Map<number, Kept>();
  private readonly answers = new Map<number, Kept>();
  private current: WebSocket | undefined;
  private graceTimer: ReturnType<typeof setTimeout> | undefined;
  private over = false;

  constructor(
    readonly seat: string,
    readonly client: string,
    readonly state: State,
  ) {}

  get ended(): boolean {
    return this.over;
  }

  get socket(): WebSocket | undefined {
    return this.current;
  }

  /** Reaches the client once and in order, even if its connection is broken at the moment. */
  push(event: string, data?: unknown): void {
    pushToAll([this], event, data);
  }

  /** `text`: the frame without its number and its opening brace. */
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
   * Hands over what the client has missed. One that does not say what it has received knows nothing of
   * numbers: it gets what found no connection, and its requests may count from 1 again.
   */
  attach(socket: WebSocket, received?: number): void {
    clearTimeout(this.graceTimer);
    this.current = socket;
    if (received === undefined) this.answers.clear();
    const seen = received ?? this.lastSent;
    for (const [n, { text }] of this.pushes) if (n > seen) this.send(socket, n, text);
  }

  /** The connection has broken; `expire` runs unless the client is back in time. */
  detach(graceMs: number, expire: () => void): void {
    this.current = undefined;
    this.graceTimer = setTimeout(expire, graceMs);
  }

  end(): void {
    this.over = true;
    this.current = undefined;
    clearTimeout(this.graceTimer);
  }

  /** What the request with this id was answered, if the client asks again. */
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
