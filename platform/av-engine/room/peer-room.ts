/*
 * Wires the parts of a room together and offers them as one MediaRoom. Changes of the own tracks
 * go to the peers and then to the hub; changes of subscriptions go to the members and back to the
 * page through `onTrack`. The session enters, leaves and reconnects, and starts or stops the
 * encoder budget on the way. Most other methods only pass their call on.
 */
import { RoleType } from '../constants';
import type { UserVolume } from '../contract';
import type { Journal } from '../journal';
import type { MediaRoom, MediaRoomOptions, RoomFigures } from '../media-room';
import { volumeOf } from '../sound/level';
import type { EnterRequest, MediaKind } from '../wire';
import { followEncoderBudget } from './encoder-budget';
import { LinkReports } from './link-reports';
import { Members } from './members';
import { Outgoing } from './outgoing';
import { RoomSession } from './session';
import { Subscriptions } from './subscriptions';
import { TrackRoom } from './track-room';

/** An audio level that old belongs to sound that has ended. */
const FRESH_MS = 500;

interface PeerRoomOptions extends MediaRoomOptions {
  /** "http://127.0.0.1:1234" */
  address: string;
  journal: Journal;
}

/** A room whose members send their tracks directly to each other; the hub only connects them. */
export class PeerRoom extends TrackRoom implements MediaRoom {
  protected readonly outgoing: Outgoing;
  protected readonly subscriptions: Subscriptions;
  private readonly members: Members;
  private readonly session: RoomSession;
  private readonly reports: LinkReports;
  /**
   * Does nothing until the first entry, so that it can be called without a check.
   */
  private stopBudget = () => {};

  constructor({ address, journal, ...options }: PeerRoomOptions) {
    super();
    const { events, onTrack } = options;
    // Uses members and session, which are assigned further down; this works because Outgoing does
    // not call back while it is constructed.
    this.outgoing = new Outgoing((kind) => {
      this.members.update(kind);
      this.session.announce();
    });
    this.subscriptions = new Subscriptions((userId) => {
      this.members.tellWants(userId);
      // Without a user id the change concerns everybody, so each peer's tracks are looked at
      // again.
      if (userId === undefined) this.members.all().forEach((peer) => onTrack(peer.userId));
      else onTrack(userId);
    });
    this.members = new Members({
      events,
      outgoing: this.outgoing,
      subscriptions: this.subscriptions,
      request: (op, data) => this.session.request(op, data),
      onTrack,
    });
    this.session = new RoomSession({
      ...options,
      address,
      outgoing: this.outgoing,
      members: this.members,
      onEntered: ({ journal: isRead }) => {
        // A hub that has forgotten this client leads here again without `onLeft` in between; the
        // earlier timer would otherwise go on beside the new one.
        this.stopBudget();
        this.stopBudget = followEncoderBudget((count) => this.outgoing.setPicturesPerSecond(count));
        if (isRead) journal.read((calls) => this.session.request('journal', { calls }));
      },
      onLeft: () => {
        journal.keep();
        this.stopBudget();
      },
    });
    this.reports = new LinkReports(this.members);
    // Started early to save time on entering; the session waits for the same promise before it
    // opens its connection.
    void this.members.prepare();
  }

  enter(entry: EnterRequest, returns?: boolean): void {
    // Comes first, so that the state announced after entering already shows no tracks for an
    // audience member.
    this.outgoing.setAllowed(entry.role !== RoleType.TRTCRoleAudience);
    void this.session.enter(entry, returns);
  }

  exit(): void {
    this.session.exit();
  }

  setRole(role: RoleType): void {
    this.session.setRole(role);
  }

  track(userId: string, kind: MediaKind): MediaStreamTrack | undefined {
    // A receiver can exist for sound that is not subscribed to, since one negotiation covers all
    // kinds; such sound is withheld here.
    const isMuted = kind === 'audio' && !this.subscriptions.of(userId, kind).on;
    if (isMuted || !this.members.publishes(userId, kind)) return undefined;
    return this.members.receiver(userId, kind)?.track;
  }

  receivedPackets(userId: string): Promise<number | undefined> {
    return this.members.receivedPackets(userId);
  }

  levels(): UserVolume[] {
    const audible = this.members.all().filter(({ record }) => record.audio);
    return audible.map((peer) => ({ userId: peer.userId, volume: volumeFrom(peer.receiver('audio')) }));
  }

  sendCommand(cmdId: number, text: string): boolean {
    // True means sent or queued, not that the hub has taken it.
    return this.session.request('command', { cmdId, text });
  }

  async figures(): Promise<RoomFigures | undefined> {
    const { session } = this;
    if (!session.isEntered) return undefined;
    // Runs alongside the reading of the statistics. The `catch` is attached at once because the
    // result may never be awaited, and a failed ping would then be an unhandled rejection.
    const toHub = session.isConnected ? session.roundTrip().catch(() => Infinity) : Infinity;
    const figures = await this.reports.read();
    // Without a figure from any member, the way to the hub stands in.
    const roundTrip = figures.users.length ? figures.roundTrip : await toHub;
    return { ...figures, roundTrip, isConnected: session.isConnected };
  }

  close(): void {
    this.session.close();
  }
}

function volumeFrom(receiver: RTCRtpReceiver | undefined): number {
  const source = receiver?.getSynchronizationSources()[0];
  // The source's timestamp counts from the epoch, while `performance.now()` alone counts from the
  // start of the page.
  const now = performance.timeOrigin + performance.now();
  // Browsers keep the last source for a while after sound stops: a level 600 ms old gives 0, one
  // of 500 ms still counts.
  if (!source || now - source.timestamp > FRESH_MS) return 0;
  return volumeOf(source.audioLevel ?? 0);
}
