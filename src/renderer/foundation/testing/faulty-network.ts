import { WebSocket as NodeSocket } from 'ws';
import type { QuickTime } from './quick-time';
import type { Chance } from './seeded';

/** After this time a page gives a request up by itself. */
const GIVEN_UP_MS = 10_000;

export type Fault =
  /** The server answers that it can't do this now. */
  | { kind: 'refusal' }
  /** The request never arrives. */
  | { kind: 'lost request' }
  /** The server does it, and nobody learns that. */
  | { kind: 'lost answer' }
  | { kind: 'late request' | 'late answer'; ms: number };

const FAULTS = ['refusal', 'lost request', 'lost answer', 'late request', 'late answer'] as const;

export function anyFault(chance: Chance): Fault {
  const kind = chance.oneOf(FAULTS);
  return kind.startsWith('late') ? ({ kind, ms: chance.between(500, 8000) } as Fault) : ({ kind } as Fault);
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
    /** What happens to a request; `path` without host and query. */
    private readonly faultOf: (path: string) => Fault | undefined,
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
    if (fault?.kind === 'lost request') return this.nothing(GIVEN_UP_MS);
    if (fault?.kind === 'late request') await wait(fault.ms);
    if (this.isClosed) return new Promise(() => {});

    const { signal: _signal, ...request } = init;
    const answer = fetch(address, request).then(async (response) => {
      const { status, headers } = response;
      return new Response(await response.arrayBuffer(), { status, headers });
    });
    const response = await this.time.during(answer);
    if (fault?.kind === 'late answer') await wait(fault.ms);
    if (this.isClosed) return new Promise(() => {});
    return fault?.kind === 'lost answer' || this.isCut ? this.nothing(GIVEN_UP_MS) : response;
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

const wait = (ms: number) => new Promise((done) => setTimeout(done, ms));
