import type { WebSocket } from 'ws';
import { ANSWER_MS, GRACE_MS, SILENCE_MS, TICK_MS, type PushFrame } from '../../signalling/wire';

/** Longer than a dead connection can go unnoticed and then keep its session. */
const KEEP_PUSHES_MS = SILENCE_MS + GRACE_MS + TICK_MS;
/** After `ANSWER_MS` a client no longer asks again. */
const KEEP_ANSWERS_MS = 2 * ANSWER_MS;

interface Kept {
  at: number;
  text: string;
}

/** One client in its seat. It outlives short breaks of the connection. */
export class Session<State> {
  private lastPush = 0;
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
    if (this.over) return;
    const n = ++this.lastPush;
    const text = JSON.stringify({ n, event, data } satisfies PushFrame);
    keep(this.pushes, n, text, KEEP_PUSHES_MS);
    this.current?.send(text);
  }

  canResumeAfter(received: number): boolean {
    return received === this.lastPush || this.pushes.has(received + 1);
  }

  /** Hands over what the client has missed. */
  attach(socket: WebSocket, received: number): void {
    clearTimeout(this.graceTimer);
    this.current = socket;
    for (const [n, { text }] of this.pushes) {
      if (n > received) socket.send(text);
    }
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
    keep(this.answers, id, text, KEEP_ANSWERS_MS);
  }
}

function keep(kept: Map<number, Kept>, key: number, text: string, lifetimeMs: number): void {
  const now = Date.now();
  for (const [old, { at }] of kept) {
    if (now - at < lifetimeMs) break;
    kept.delete(old);
  }
  kept.set(key, { at: now, text });
}
