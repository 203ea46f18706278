import {
  MEDIA_KINDS,
  type AvRequests,
  type MediaKind,
  type MemberRecord,
  type Signal,
  type Want,
} from '../wire';
import { Link } from './link';
import type { Outgoing } from './outgoing';

const RETRY_MS = 1000;
const CONNECTIONS_PER_ENTRY = 10_000;

export interface PeerOptions {
  record: MemberRecord;
  /** Number of the own entry: of two members the one who entered later offers the connection. */
  ownEntry: number;
  certificates: RTCCertificate[];
  outgoing: Outgoing;
  /** This client's subscription to the member. */
  wants(kind: MediaKind): Want;
  request<Op extends 'want' | 'signal'>(op: Op, data: AvRequests[Op]): void;
  onTracks(userId: string): void;
}

/** Another member: what it publishes, what both sides subscribe to, and the connection for it. */
export class Peer {
  readonly record: MemberRecord;
  private readonly theirWants = new Map<MediaKind, Want>();
  private readonly told = new Map<MediaKind, string>();
  private link: Link | undefined;
  /** Number of the latest one, unique across entries, so that late signals of an earlier entry are ignored. */
  private connections: number;
  private retryTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly options: PeerOptions) {
    this.record = { ...options.record };
    this.connections = Math.max(options.ownEntry, options.record.entry) * CONNECTIONS_PER_ENTRY;
  }

  get userId(): string {
    return this.record.userId;
  }

  receiver(kind: MediaKind): RTCRtpReceiver | undefined {
    return this.link?.receiver(kind);
  }

  /** Undefined while nothing is to come. */
  async receivedPackets(): Promise<number | undefined> {
    return this.link?.receivedPackets() ?? (this.isAwaited ? 0 : undefined);
  }

  get connected(): Link | undefined {
    return this.link?.isConnected ? this.link : undefined;
  }

  /** Tells the member what has changed in the own subscriptions. */
  tellWants(): void {
    if (this.record.entry === 0) return;
    for (const kind of MEDIA_KINDS) {
      const want = this.options.wants(kind);
      const text = JSON.stringify(want);
      if (text === this.told.get(kind) || (!want.on && !this.told.has(kind))) continue;
      this.told.set(kind, text);
      this.options.request('want', { to: this.userId, ...want });
    }
    this.connectIfNeeded();
  }

  /** After a change of what is published here. */
  update(kind: MediaKind): void {
    this.link?.update(kind);
    this.connectIfNeeded();
  }

  setState(state: Omit<MemberRecord, 'userId' | 'entry'>): void {
    const hadMusic = this.record.music;
    Object.assign(this.record, state);
    this.connectIfNeeded();
    if (this.link && hadMusic !== this.record.music) this.renew('description');
  }

  wanted(want: Want): void {
    this.theirWants.set(want.kind, want);
    this.update(want.kind);
  }

  watches(kind: MediaKind): boolean {
    return this.theirWants.get(kind)?.on === true;
  }

  signalled(signal: Signal): void {
    if (this.offers) {
      if (signal.renew) this.renew(signal.renew);
      else if (signal.connection === this.link?.number) this.link.receive(signal);
      return;
    }
    if (signal.connection < this.connections) return;
    if (signal.connection > this.connections) {
      this.connections = signal.connection;
      this.openLink();
    }
    this.link?.receive(signal);
  }

  close(): void {
    clearTimeout(this.retryTimer);
    this.link?.close();
    this.link = undefined;
  }

  private get offers(): boolean {
    return this.options.ownEntry > this.record.entry && this.record.entry > 0;
  }

  /** The member sends something that is subscribed to here. */
  private get isAwaited(): boolean {
    return MEDIA_KINDS.some((kind) => this.record[kind] && this.options.wants(kind).on);
  }

  /** Only when a track has to be sent in either direction. */
  private connectIfNeeded(): void {
    if (this.link || !this.offers) return;
    const { outgoing } = this.options;
    const isWatched = MEDIA_KINDS.some((kind) => outgoing.get(kind) && this.watches(kind));
    if (this.isAwaited || isWatched) this.connect();
  }

  private connect(): void {
    this.connections++;
    this.openLink().offer();
  }

  private renew(what: 'description' | 'connection'): void {
    if (!this.offers) this.signal({ renew: what });
    else if (what === 'description' && this.link) this.link.offer();
    else this.connect();
  }

  private renewSoon(): void {
    clearTimeout(this.retryTimer);
    this.retryTimer = setTimeout(() => this.renew('connection'), RETRY_MS);
  }

  private openLink(): Link {
    this.link?.close();
    const { certificates, outgoing, onTracks } = this.options;
    this.link = new Link({
      connection: this.connections,
      certificates,
      outgoing,
      receivesMusic: () => this.record.music === 1,
      wantOf: (kind) => this.theirWants.get(kind),
      signal: (signal) => this.signal(signal),
      onTracks: () => onTracks(this.userId),
      onFailed: () => this.renewSoon(),
    });
    return this.link;
  }

  private signal(signal: Omit<Signal, 'connection'>): void {
    this.options.request('signal', { to: this.userId, connection: this.connections, ...signal });
  }
}
