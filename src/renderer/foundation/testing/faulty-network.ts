import { WebSocket as NodeSocket } from 'ws';
import { wait } from '@common/wait';
import type { QuickTime } from './quick-time';
import type { Chance } from './seeded';

/** After this time a page gives a request up by itself; a connection that breaks fails at once. */
const GIVEN_UP_MS = 10_000;
const FARTHEST_MS = 300;
const STALLED_MS = 3000;

export type Fault =
  /** The server answers that it can't do this now. */
  | { kind: 'refusal' }
  /** The server agrees, and does nothing. */
  | { kind: 'no effect' }
  /** The request never arrives. `ms`: until the page knows that nothing comes. */
  | { kind: 'lost request'; ms: number }
  /** The server does it, and nobody learns that. */
  | { kind: 'lost answer'; ms: number }
  | { kind: 'late request' | 'late answer'; ms: number };

const FAULTS = ['refusal', 'lost request', 'lost answer', 'late request', 'late answer'] as const;

export const lateRequest = (chance: Chance, longestMs: number): Fault => ({
  kind: 'late request',
  ms: chance.between(50, longestMs),
});

export function anyFault(chance: Chance): Fault {
  const kind = chance.oneOf(FAULTS);
  if (kind === 'refusal') return { kind };
  if (kind.startsWith('late')) return { kind, ms: chance.between(500, 8000) };
  return { kind, ms: chance.oneOf([0, GIVEN_UP_MS]) };
}

/** Milliseconds to a server and back. Each stands somewhere else, and now and then a line stalls. */
export function farServers(chance: Chance): (path: string) => number {
  const ways = new Map<string, number>();
  return (path) => {
    const server = path.split('/')[0]!;
    const way = ways.get(server) ?? chance.between(0, FARTHEST_MS);
    ways.set(server, way);
    return chance.isHit(0.02) ? STALLED_MS : way;
  };
}

/** One member's way to the server. */
export class FaultyNetwork {
  private isCut = false;
  private isClosed = false;
  private lostService = '';
  private requests = 0;
  private readonly sockets = new Set<NodeSocket>();

  constructor(
    private readonly time: QuickTime,
    /** The fault of a request, if any; `path` without host and query. */
    private readonly faultOf: (path: string) => Fault | undefined,
    /** Milliseconds to its server and back. */
    private readonly wayOf: (path: string) => number = () => 0,
  ) {}

  /** Every connection breaks, and none comes about until `mend`. */
  cut(): void {
    this.isCut = true;
    for (const socket of this.sockets) socket.terminate();
  }

  /** The same for one service alone, by its path: "/local/im". */
  lose(service: string): void {
    this.lostService = service;
    for (const socket of this.sockets) if (this.isLost(socket)) socket.terminate();
  }

  mend(): void {
    this.isCut = false;
    this.lostService = '';
  }

  private isLost({ url }: NodeSocket): boolean {
    return this.isCut || (this.lostService !== '' && url.includes(this.lostService));
  }

  /** The page is gone: its connections end in good order, its requests are never answered. */
  close(): void {
    this.isClosed = true;
    for (const socket of this.sockets) socket.close(1001);
  }

  get isDown(): boolean {
    return this.isCut;
  }

  /** A request is on its way, or its answer. */
  get isBusy(): boolean {
    return this.requests > 0;
  }

  fetch = (address: string | URL, init?: RequestInit): Promise<Response> => {
    this.requests += 1;
    return this.send(address, init).finally(() => (this.requests -= 1));
  };

  private async send(address: string | URL, init: RequestInit = {}): Promise<Response> {
    const path = new URL(address).pathname.slice(1);
    const fault = this.faultOf(path);
    if (this.isClosed) return new Promise(() => {});
    if (this.isCut) return this.nothing(0);
    if (fault?.kind === 'refusal') return Response.json({ code: 500, msg: 'Not now', data: {} });
    if (fault?.kind === 'no effect') return Response.json({ code: 0, msg: '', data: {} });
    if (fault?.kind === 'lost request') return this.nothing(fault.ms);
    const way = this.wayOf(path) / 2;
    const there = fault?.kind === 'late request' ? fault.ms : way;
    const back = fault?.kind === 'late answer' ? fault.ms : way;
    if (there) await wait(there);
    // Browsers also send these for a page that has closed.
    if (this.isClosed && !init.keepalive) return new Promise(() => {});

    const { signal: _signal, ...request } = init;
    const answer = fetch(address, request).then(async (response) => {
      const { status, headers } = response;
      return new Response(await response.arrayBuffer(), { status, headers });
    });
    const response = await this.time.during(answer);
    if (back) await wait(back);
    if (this.isClosed) return new Promise(() => {});
    if (fault?.kind === 'lost answer') return this.nothing(fault.ms);
    return this.isCut ? this.nothing(GIVEN_UP_MS) : response;
  }

  /** For the page's `WebSocket`. */
  socketClass(): typeof NodeSocket {
    const follow = (socket: NodeSocket) => this.follow(socket);
    return class extends NodeSocket {
      constructor(address: string) {
        super(address);
        follow(this);
      }
    } as typeof NodeSocket;
  }

  private follow(socket: NodeSocket): void {
    this.sockets.add(socket);
    socket.on('close', () => this.sockets.delete(socket));
    // Told by the "close" that follows.
    socket.on('error', () => {});
    void this.time.during(new Promise((done) => socket.once('open', done).once('close', done)));
    if (this.isClosed || this.isLost(socket)) socket.terminate();
  }

  private async nothing(after: number): Promise<never> {
    await wait(after);
    if (this.isClosed) return new Promise(() => {});
    throw new TypeError('Failed to fetch');
  }
}
