/*
 * Follows what the other members publish and receives of it what is subscribed. SDK events add and
 * remove streams in a map; each stream has its own `update`, which first brings the SDK to the
 * subscription and then looks for the track. `onTrack` tells the owner that the answer of `track`
 * may have changed for a user, so it has to ask again. The constructor registers the handlers, so
 * an instance must exist before its client enters, or early events would go unheard.
 */
import type { TRTCStreamType } from 'trtc-sdk-v5';
import { LeaveReason } from '../constants';
import { AVAILABILITY_EVENTS, type EngineEventHub } from '../events';
import type { Subscriptions } from '../room/subscriptions';
import { settling } from '../settling';
import { MEDIA_KINDS, type MediaKind } from '../wire';
import { noteFailure } from './failures';
import type { RtcClient } from './sdk';

/**
 * The SDK's enum is imported as a type only and has no values at run time, hence the strings.
 */
const STREAM_TYPES = { video: 'main' as TRTCStreamType, sub: 'sub' as TRTCStreamType };
/**
 * A missing stream type counts as the camera picture.
 */
const pictureKind = (type: TRTCStreamType | undefined) => (type === STREAM_TYPES.sub ? 'sub' : 'video');

export interface IncomingOptions {
  client: RtcClient;
  events: EngineEventHub;
  subscriptions: Subscriptions;
  onTrack(userId: string): void;
}

/** Something that another member publishes. */
interface Stream {
  userId: string;
  /** The track, once it has been received. */
  track?: MediaStreamTrack;
  /** Brings the SDK to what is subscribed. */
  update(): Promise<void>;
}

/** The others in the room, what they publish, and the tracks of it that we receive. */
export class Incoming {
  /**
   * Filled and emptied by the enter and exit events; `lose` needs it to report everyone who was
   * still there.
   */
  private readonly members = new Set<string>();
  /**
   * Keyed by kind and user, as in `video lt_anna`. An entry lasts as long as the stream is
   * published, whether or not it is subscribed.
   */
  private readonly streams = new Map<string, Stream>();

  constructor(private readonly options: IncomingOptions) {
    const { client, events } = options;
    client.on('remote-user-enter', ({ userId }) => {
      this.members.add(userId);
      events.emit('onRemoteUserEnterRoom', userId);
    });
    // A member who leaves the stage counts as gone, too.
    client.on('remote-user-exit', ({ userId, reason = LeaveReason.Left }) =>
      this.gone(userId, reason in LeaveReason ? reason : LeaveReason.Left),
    );
    client.on('remote-audio-available', ({ userId }) => this.published(userId, 'audio'));
    client.on('remote-audio-unavailable', ({ userId }) => this.unpublished(userId, 'audio'));
    client.on('remote-video-available', ({ userId, streamType }) =>
      this.published(userId, pictureKind(streamType)),
    );
    client.on('remote-video-unavailable', ({ userId, streamType }) =>
      this.unpublished(userId, pictureKind(streamType)),
    );
    // The track's own kind is asked first, because the event for a sound can carry the stream type
    // of a picture.
    client.on('track', ({ userId, streamType, track }) =>
      this.refresh(userId, track.kind === 'audio' ? 'audio' : pictureKind(streamType)),
    );
  }

  track(userId: string, kind: MediaKind): MediaStreamTrack | undefined {
    // Muted sound is withheld here at once, without waiting for the SDK to carry out the mute.
    const isMuted = kind === 'audio' && !this.options.subscriptions.of(userId, kind).on;
    return isMuted ? undefined : this.streams.get(`${kind} ${userId}`)?.track;
  }

  /** Subscriptions have changed; without a user: everybody's. */
  update(userId?: string): void {
    for (const stream of this.streams.values()) {
      if (userId !== undefined && userId !== stream.userId) continue;
      void stream.update();
      // Called even if the track stays the same, since muting alone changes what `track` returns.
      this.options.onTrack(stream.userId);
    }
  }

  /** The connection has ended. Members who are still in the room will be reported anew. */
  lose(): void {
    // `gone` deletes from the set during the loop, which a Set allows: each member is still
    // visited once.
    this.members.forEach((userId) => this.gone(userId, LeaveReason.TimedOut));
  }

  /** Raises no events. */
  clear(): void {
    // The map is emptied before anyone is told, so that whoever asks for a track in `onTrack`
    // finds none.
    const streams = [...this.streams.values()];
    this.streams.clear();
    streams.forEach(({ userId }) => this.options.onTrack(userId));
  }

  private gone(userId: string, reason: number): void {
    this.members.delete(userId);
    // Streams end before their member does, so listeners hear of availability 0 first and of the
    // leaving last. Kinds that were not published raise nothing.
    MEDIA_KINDS.forEach((kind) => this.unpublished(userId, kind));
    this.options.events.emit('onRemoteUserLeaveRoom', userId, reason);
  }

  private published(userId: string, kind: MediaKind): void {
    const key = `${kind} ${userId}`;
    const receive = kind === 'audio' ? this.sound(userId) : this.picture(userId, kind);
    // Compares the object, not the key: if the user publishes the same kind again, a new entry
    // takes the key and the old stream's late work no longer counts.
    const isPublished = () => this.streams.get(key) === stream;
    const stream: Stream = {
      userId,
      update: settling(async () => {
        try {
          if (isPublished()) await receive();
          // Looks for the track even without a `track` event. If the stream has ended meanwhile,
          // `refresh` finds no entry and does nothing.
          this.refresh(userId, kind);
        } catch (error) {
          // A stream that has ended meanwhile can't be received any more, which is no fault.
          if (isPublished()) noteFailure(`The ${kind} of ${userId} does not arrive`, error);
        }
      }),
    };
    this.streams.set(key, stream);
    void stream.update();
    this.options.events.emit(AVAILABILITY_EVENTS[kind], userId, 1);
  }

  private unpublished(userId: string, kind: MediaKind): void {
    // A stream that is already gone is not reported twice, as when a member's exit follows the end
    // of the picture.
    if (!this.streams.delete(`${kind} ${userId}`)) return;
    this.options.onTrack(userId);
    this.options.events.emit(AVAILABILITY_EVENTS[kind], userId, 0);
  }

  /** The SDK raises no event when somebody publishes a track again that it knows. */
  private refresh(userId: string, kind: MediaKind): void {
    const { client, onTrack } = this.options;
    const stream = this.streams.get(`${kind} ${userId}`);
    const track =
      kind === 'audio'
        ? client.getAudioTrack(userId)
        : client.getVideoTrack({ userId, streamType: STREAM_TYPES[kind] });
    // The same track again is no news, so `onTrack` is called only for a real change.
    if (!stream || !track || track === stream.track) return;
    stream.track = track;
    onTrack(userId);
  }

  private sound(userId: string): () => Promise<void> {
    const { client, subscriptions } = this.options;
    return () => client.muteRemoteAudio(userId, !subscriptions.of(userId, 'audio').on);
  }

  private picture(userId: string, kind: 'video' | 'sub'): () => Promise<void> {
    const { client, subscriptions } = this.options;
    // What the SDK was last brought to, for this publication only; a stream published anew begins
    // with nothing received.
    let received = { on: false, small: false };
    return async () => {
      const { on, small } = subscriptions.of(userId, kind);
      // While off, a change of size needs no call. From on and small to on and large,
      // `updateRemoteVideo` is called below.
      if (on === received.on && (!on || small === received.small)) return;
      const stream = { userId, streamType: STREAM_TYPES[kind] };
      const config = { ...stream, option: kind === 'video' ? { small } : {} };
      if (!on) await client.stopRemoteVideo(stream);
      else if (received.on) await client.updateRemoteVideo(config);
      else await client.startRemoteVideo(config);
      // Reached only when the call succeeded; after a failure the old state stays, and the next
      // update tries again.
      received = { on, small };
    };
  }
}
