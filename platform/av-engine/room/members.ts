/*
 * Keeps one Peer for each other member and applies the hub's pushes to it. Published states are
 * compared before and after a change, so that only kinds that differ raise availability events.
 * `prepare` has to finish before peers are added, since each takes the certificates as they are at
 * that moment. Changes in what the others watch flow back into Outgoing as numbers of watchers.
 */
import { AVAILABILITY_EVENTS, type EngineEventHub } from '../events';
import {
  MEDIA_KINDS,
  type AvPushes,
  type EnterAnswer,
  type Flag,
  type MediaKind,
  type MemberRecord,
  type PublishedState,
} from '../wire';
import type { Outgoing } from './outgoing';
import { Peer, type PeerOptions } from './peer';
import type { Subscriptions } from './subscriptions';

const CERTIFICATE_KEY: EcKeyGenParams = { name: 'ECDSA', namedCurve: 'P-256' };
const NOTHING: PublishedState = { audio: 0, video: 0, sub: 0, music: 0 };

interface MembersOptions {
  events: EngineEventHub;
  outgoing: Outgoing;
  subscriptions: Subscriptions;
  request: PeerOptions['request'];
  /** A member's published tracks, or one of the tracks itself, have changed. */
  onTrack(userId: string): void;
}

/** The others in the room. */
export class Members {
  private readonly peers = new Map<string, Peer>();
  private certificates: RTCCertificate[] = [];
  private prepared: Promise<void> | undefined;
  private ownEntry = 0;

  constructor(private readonly options: MembersOptions) {}

  /** One certificate serves all connections; making one for each would slow a full room down. */
  prepare(): Promise<void> {
    // Later calls share this promise, so the room can start it early and the session can wait for
    // it.
    this.prepared ??= RTCPeerConnection.generateCertificate(CERTIFICATE_KEY).then((certificate) => {
      this.certificates = [certificate];
    });
    return this.prepared;
  }

  all(): Peer[] {
    return [...this.peers.values()];
  }

  publishes(userId: string, kind: MediaKind): boolean {
    return this.peers.get(userId)?.record[kind] === 1;
  }

  receiver(userId: string, kind: MediaKind): RTCRtpReceiver | undefined {
    return this.peers.get(userId)?.receiver(kind);
  }

  /**
   * Gives 0 for a member who is not here; undefined comes from a peer from which nothing is
   * awaited.
   */
  async receivedPackets(userId: string): Promise<number | undefined> {
    const peer = this.peers.get(userId);
    return peer ? peer.receivedPackets() : 0;
  }

  /** Takes over the hub's list; members who stay through a new entry raise no second entry event. */
  meet({ entry, members }: EnterAnswer): void {
    // Set before a peer is added: each compares it with the member's entry to decide which side
    // offers.
    this.ownEntry = entry;
    const present = new Set(members.map(({ userId }) => userId));
    for (const userId of [...this.peers.keys()]) {
      if (!present.has(userId)) this.left({ userId, reason: 0 });
    }
    for (const record of members) {
      const before = this.peers.get(record.userId);
      if (!before) {
        this.entered(record);
        continue;
      }
      // The old peer's connection numbers derive from the earlier entries, so a new peer replaces
      // it. Its record stays readable and shows what has changed meanwhile.
      before.close();
      this.add(record);
      this.announce(record.userId, before.record, record);
    }
  }

  entered(record: MemberRecord): void {
    this.add(record);
    this.options.events.emit('onRemoteUserEnterRoom', record.userId);
    this.announce(record.userId, NOTHING, record);
  }

  left({ userId, reason }: AvPushes['left']): void {
    const peer = this.peers.get(userId);
    if (!peer) return;
    // A copy, because the record is emptied in place; without it nothing would seem to have
    // changed.
    const before = { ...peer.record };
    // Emptied before the events, so that a handler that asks for a track finds none published.
    Object.assign(peer.record, NOTHING);
    this.announce(userId, before, NOTHING);
    peer.close();
    this.peers.delete(userId);
    // Counted after the removal, so that the remaining watchers share the pictures per second
    // among fewer.
    MEDIA_KINDS.forEach((kind) => this.countWatchers(kind));
    this.options.onTrack(userId);
    this.options.events.emit('onRemoteUserLeaveRoom', userId, reason);
  }

  stateChanged({ userId, ...state }: AvPushes['state']): void {
    const peer = this.peers.get(userId);
    if (!peer) return;
    const before = { ...peer.record };
    // Applied before the events, so that their handlers already see the new state.
    peer.setState(state);
    this.announce(userId, before, state);
  }

  wanted({ from, ...want }: AvPushes['want']): void {
    // The peer has to store the wish first, since the count below asks each peer what it watches.
    this.peers.get(from)?.wanted(want);
    this.countWatchers(want.kind);
  }

  signalled({ from, ...signal }: AvPushes['signal']): void {
    this.peers.get(from)?.signalled(signal);
  }

  tellWants(userId?: string): void {
    if (userId === undefined) this.peers.forEach((peer) => peer.tellWants());
    else this.peers.get(userId)?.tellWants();
  }

  update(kind: MediaKind): void {
    this.peers.forEach((peer) => peer.update(kind));
  }

  /** Ends all connections and raises no events. */
  clear(): void {
    // Taken before the map is emptied, so that `onTrack` can run for each of them afterwards, when
    // no receiver is found any more.
    const userIds = [...this.peers.keys()];
    this.peers.forEach((peer) => peer.close());
    this.peers.clear();
    userIds.forEach(this.options.onTrack);
  }

  private add(record: MemberRecord): void {
    const { outgoing, subscriptions, request, onTrack } = this.options;
    const peer = new Peer({
      record,
      ownEntry: this.ownEntry,
      certificates: this.certificates,
      outgoing,
      wants: (kind) => subscriptions.of(record.userId, kind),
      request,
      onTracks: onTrack,
    });
    this.peers.set(record.userId, peer);
    // Also opens the connection if this side offers it and a track is already awaited.
    peer.tellWants();
  }

  private countWatchers(kind: MediaKind): void {
    this.options.outgoing.setWatchers(kind, this.all().filter((peer) => peer.watches(kind)).length);
  }

  private announce(userId: string, before: PublishedState, after: PublishedState): void {
    // From nothing to audio and video, for example, `onTrack` runs once and two events follow.
    const changed = MEDIA_KINDS.filter((kind) => before[kind] !== after[kind]);
    if (changed.length === 0) return;
    this.options.onTrack(userId);
    for (const kind of changed)
      this.options.events.emit(AVAILABILITY_EVENTS[kind], userId, after[kind] as Flag);
  }
}
