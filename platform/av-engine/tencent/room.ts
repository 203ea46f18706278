import { LeaveReason, type RoleType } from '../constants';
import type { UserVolume } from '../contract';
import type {
  EncodedKind,
  MediaRoom,
  MediaRoomOptions,
  OutgoingTrack,
  PictureSubscription,
  RoomFigures,
  TrackEncoding,
} from '../media-room';
import { Outgoing } from '../room/outgoing';
import { Subscriptions } from '../room/subscriptions';
import type { EnterRequest, MediaKind } from '../wire';
import type { RtcClient } from './sdk';
import { Visit } from './visit';

export interface TencentRoomOptions extends MediaRoomOptions {
  createClient(): RtcClient;
}

/** A room whose members send their tracks to the cloud once, however many receive them. */
export class TencentRoom implements MediaRoom {
  private readonly outgoing = new Outgoing((kind) => this.visit?.stage.publish(kind));
  private readonly subscriptions = new Subscriptions((userId) => this.visit?.incoming.update(userId));
  private visit: Visit | undefined;
  private left: Promise<unknown> = Promise.resolve();

  constructor(private readonly options: TencentRoomOptions) {}

  enter(entry: EnterRequest): void {
    this.close();
    const { left, options, outgoing, subscriptions } = this;
    this.visit = new Visit({
      client: options.createClient(),
      entry,
      events: options.events,
      outgoing,
      subscriptions,
      onTrack: options.onTrack,
      onEnd: () => this.close(),
    });
    void this.visit.enter(left);
  }

  exit(): void {
    this.close();
    this.options.events.emitLater('onExitRoom', LeaveReason.Left);
  }

  setRole(role: RoleType): void {
    if (this.visit) this.visit.stage.setRole(role);
    else this.options.events.emitLater('onSwitchRole', 0, '');
  }

  publish(kind: MediaKind, track?: OutgoingTrack): void {
    this.outgoing.set(kind, track);
  }

  setEncoding(kind: EncodedKind, encoding: TrackEncoding): void {
    this.outgoing.setEncoding(kind, encoding);
  }

  subscribeSound(on: boolean): void {
    this.subscriptions.setSound(on);
  }

  muteSound(userId: string, muted: boolean): void {
    this.subscriptions.mute(userId, muted);
  }

  subscribePicture(userId: string, kind: MediaKind, change: Partial<PictureSubscription>): void {
    this.subscriptions.setPicture(userId, kind, change);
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
    if (visit) this.left = Promise.all([left, visit.leave()]);
  }
}
