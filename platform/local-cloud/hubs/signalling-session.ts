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

/** More than an honest client misses in that time. Sessions share the texts of their pushes. */
const KEEP_CHARACTERS = { answers: 1_000_000, pushes: 10_000_000 };

/** The latest texts by their numbers. */
class KeptTexts {
  private readonly texts = new Map<number, { at: number; text: string }>();
  private characters = 0;

  constructor(private readonly most: number) {}

  has(id: number): boolean {
    return this.texts.has(id);
  }

  get(id: number): string | undefined {
    return this.texts.get(id)?.text;
  }

  add(id: number, text: string): void {
    const now = Date.now();
    this.texts.set(id, { at: now, text });
    this.characters += text.length;
    for (const [old, kept] of this.texts) {
      if (old === id || (now - kept.at < KEEP_MS && this.characters <= this.most)) break;
      this.texts.delete(old);
      this.characters -= kept.text.length;
    }
  }

  clear(): void {
    this.texts.clear();
    this.characters = 0;
  }

  *after(id: number): Generator<[id: number, text: string]> {
    for (const [next, { text }] of this.texts) if (next > id) yield [next, text];
  }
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
  private readonly pushes = new KeptTexts(KEEP_CHARACTERS.pushes);
  private readonly answers = new KeptTexts(KEEP_CHARACTERS.answers);
  private current: WebSocket | undefined;
  private graceTimer: ReturnType<typeof setTimeout> | undefined;
  private over = false;

  constructor(
    readonly key: string,
    readonly client: string,
    readonly state: State,
    /** When its client logged in. */
    readonly since = Date.now(),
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
    this.pushes.add(n, text);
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
    for (const [n, text] of this.pushes.after(seen)) this.send(socket, n, text);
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
    return this.answers.get(id);
  }

  keepAnswer(id: number, text: string): void {
    this.answers.add(id, text);
  }

  private send(socket: WebSocket, n: number, text: string): void {
    this.lastSent = n;
    socket.send(`{"n":${n},${text}`);
  }
}
