/*
 * Keeps what outlasts a single stay in a room and replaces the stay itself, a `Visit`, whenever
 * the user enters, leaves or loses the connection. Calls about tracks, levels and commands go to
 * the current visit and have plain answers when there is none. Each new visit waits for `left`, so
 * two clients are never in a room for the same user at once.
 */
import { wait } from '@common/wait';
import { LeaveReason, type RoleType } from '../constants';
import type { UserVolume } from '../contract';
import type { MediaRoom, MediaRoomOptions, RoomFigures } from '../media-room';
import { Outgoing } from '../room/outgoing';
import { Subscriptions } from '../room/subscriptions';
import { TrackRoom } from '../room/track-room';
import type { EnterRequest, MediaKind } from '../wire';
import type { RtcClient } from './sdk';
import { Visit } from './visit';

/** Before a lost room is entered again. */
const RETURN_PAUSE_MS = 2_000;

interface TencentRoomOptions extends MediaRoomOptions {
  createClient(): RtcClient;
}

/** A room whose members send their tracks to the cloud once, however many receive them. */
export class TencentRoom extends TrackRoom implements MediaRoom {
  /**
   * Own tracks and subscriptions live here and not in the visit, so they survive a return; without
   * a visit the wish is only kept.
   */
  protected readonly outgoing = new Outgoing((kind) => this.visit?.stage.publish(kind));
  protected readonly subscriptions = new Subscriptions((userId) => this.visit?.incoming.update(userId));
  private entry: EnterRequest | undefined;
  private visit: Visit | undefined;
  private left: Promise<unknown> = Promise.resolve();

  constructor(private readonly options: TencentRoomOptions) {
    super();
  }

  enter(entry: EnterRequest): void {
    this.close();
    this.entry = entry;
    void this.open(entry, false).enter(this.left);
  }

  /** The SDK gives up when it cannot enter again after a longer break; a class must not end by that. */
  private comeBack(): void {
    this.close();
    const pause = wait(RETURN_PAUSE_MS);
    // The pause runs while the old visit is leaving; the longer of the two decides.
    void this.open(this.entry!, true).enter(Promise.all([this.left, pause]));
  }

  private open(entry: EnterRequest, isReturn: boolean): Visit {
    const { options, outgoing, subscriptions } = this;
    this.visit = new Visit({
      client: options.createClient(),
      entry,
      isReturn,
      events: options.events,
      outgoing,
      subscriptions,
      onTrack: options.onTrack,
      onEnd: () => this.close(),
      onLost: () => this.comeBack(),
    });
    return this.visit;
  }

  exit(): void {
    this.close();
    this.options.events.emitLater('onExitRoom', LeaveReason.Left);
  }

  setRole(role: RoleType): void {
    // Kept up to date so that a return uses the latest role, in a copy that leaves the caller's
    // request as it was.
    if (this.entry) this.entry = { ...this.entry, role };
    if (this.visit) this.visit.stage.setRole(role);
    else this.options.events.emitLater('onSwitchRole', 0, '');
  }

  track(userId: string, kind: MediaKind): MediaStreamTrack | undefined {
    return this.visit?.incoming.track(userId, kind);
  }

  levels(): UserVolume[] {
    return this.visit?.reports.levels ?? [];
  }

  sendCommand(cmdId: number, text: string): boolean {
    return this.visit?.sendCommand(cmdId, text) ?? false;
  }

  async figures(): Promise<RoomFigures | undefined> {
    return this.visit?.figures();
  }

  close(): void {
    const { left, visit } = this;
    this.visit = undefined;
    // Adds to the chain, so several quick exits are all waited for. Without a visit nothing
    // happens, and `close` can be called twice.
    if (visit) this.left = Promise.all([left, visit.leave()]);
  }
}
