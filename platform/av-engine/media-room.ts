import type { RoleType } from './constants';
import type { UserVolume } from './contract';
import type { EngineEventHub } from './events';
import type { EnterRequest, MediaKind } from './wire';

/** A local track for the others in the room. */
export interface OutgoingTrack {
  track: MediaStreamTrack;
  /** Size of its pictures, to scale them down for the receivers. */
  width?: number;
  height?: number;
  /** The others still count it as published, but no data is sent. */
  paused?: boolean;
}

/** How one kind of track is encoded. */
export interface TrackEncoding {
  /** bit/s */
  maxBitrate: number;
  maxFramerate?: number;
  width?: number;
  height?: number;
  /** On a weak network, lower the frame rate before the resolution. */
  keepSize?: boolean;
  /** Stereo music, not speech. */
  music?: boolean;
}

/** `small`: the camera for receivers that ask for a small picture. */
export type EncodedKind = MediaKind | 'small';

/** In force until the engine sets others. */
export const DEFAULT_ENCODINGS: Readonly<Record<EncodedKind, TrackEncoding>> = {
  audio: { maxBitrate: 48_000 },
  video: { maxBitrate: 600_000, maxFramerate: 15, width: 640, height: 360 },
  small: { maxBitrate: 100_000, maxFramerate: 15, width: 320, height: 180 },
  sub: { maxBitrate: 1_200_000, maxFramerate: 15, width: 1280, height: 720, keepSize: true },
};

export interface PictureSubscription {
  /** A visible view shows the picture. */
  on: boolean;
  small: boolean;
  /** Pixels across in that view; 0: unknown. */
  width: number;
}

export interface RoomFigures {
  isConnected: boolean;
  /** Milliseconds. */
  roundTrip: number;
  /** Percent. */
  upLoss: number;
  downLoss: number;
  /** kbit/s of one copy. */
  videoBitrate: number;
  screenBitrate: number;
  users: { userId: string; roundTrip: number; downLoss: number }[];
}

export interface MediaRoomOptions {
  /**
   * The room raises what happens in it: entry and exit, the others and what they publish, commands, and the
   * state of the connection.
   */
  events: EngineEventHub;
  /** `track` of this user may answer differently now. */
  onTrack(userId: string): void;
  /** Test mode: these records replace the capture sources; undefined takes them back. */
  onTestSources(list: object[] | undefined): void;
}

/**
 * Carries tracks and commands between the members of a room. Devices, views and effects are the engine's, so
 * another carrier only has to fill this interface.
 */
export interface MediaRoom {
  /**
   * Answered by `onEnterRoom`. Tracks that are published or subscribed before count from the entry on. `returns`: see
   * `RoomParams`.
   */
  enter(entry: EnterRequest, returns?: boolean): void;
  /** Always answered by `onExitRoom`. */
  exit(): void;
  setRole(role: RoleType): void;
  /** Replaces the track of this kind; without one nothing of the kind is published any more. */
  publish(kind: MediaKind, track?: OutgoingTrack): void;
  setEncoding(kind: EncodedKind, encoding: TrackEncoding): void;

  /** Subscriptions may name users who are not in the room yet. */
  subscribeSound(on: boolean): void;
  muteSound(userId: string, muted: boolean): void;
  subscribePicture(userId: string, kind: 'video' | 'sub', change: Partial<PictureSubscription>): void;
  /** Published and subscribed tracks, once they can be shown or played. */
  track(userId: string, kind: MediaKind): MediaStreamTrack | undefined;
  /** See `AvEngine.getReceivedPackets`. */
  receivedPackets?(userId: string): Promise<number | undefined>;
  /** Of everybody else whose sound is published, silent ones too. */
  levels(): UserVolume[];

  /** False outside a room. */
  sendCommand(cmdId: number, text: string): boolean;
  /** Undefined outside a room. */
  figures(): Promise<RoomFigures | undefined>;
  /** Leaves without an answer. */
  close(): void;
}
