/*
 * Forwards publishing to `outgoing` and subscriptions to `subscriptions` and keeps no state
 * itself; a subclass has to supply both objects before the first call.
 */
import type {
  EncodedKind,
  MediaRoom,
  OutgoingTrack,
  PictureSubscription,
  TrackEncoding,
} from '../media-room';
import type { MediaKind } from '../wire';
import type { Outgoing } from './outgoing';
import type { Subscriptions } from './subscriptions';

type TrackChoice = Pick<
  MediaRoom,
  'publish' | 'setEncoding' | 'subscribeSound' | 'muteSound' | 'subscribePicture'
>;

/** A room that keeps what is published and subscribed, before the entry as well. */
export abstract class TrackRoom implements TrackChoice {
  protected abstract readonly outgoing: Outgoing;
  protected abstract readonly subscriptions: Subscriptions;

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

  /**
   * Leaves out audio, since `Subscriptions.of` answers audio from the sound switch and the mutes
   * and would ignore a picture stored for it.
   */
  subscribePicture(userId: string, kind: 'video' | 'sub', change: Partial<PictureSubscription>): void {
    this.subscriptions.setPicture(userId, kind, change);
  }
}
