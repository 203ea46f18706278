import { MEDIA_KINDS, type MediaKind, type PublishedState } from '../wire';

/** How one kind of track is sent. */
export interface TrackEncoding {
  /** bit/s */
  maxBitrate: number;
  maxFramerate?: number;
  width?: number;
  height?: number;
  /** When the network is weak, keep the size of the picture and lower its rate. */
  keepSize?: boolean;
}

export interface OutgoingTrack {
  track: MediaStreamTrack;
  /** Size of its pictures, to scale them down for the receivers. */
  width?: number;
  height?: number;
}

/** What this client publishes at the moment: one track of each kind, and how each is to be sent. */
export class Outgoing {
  readonly encodings: Record<MediaKind | 'small', TrackEncoding> = {
    audio: { maxBitrate: 48_000 },
    video: { maxBitrate: 600_000, maxFramerate: 15, width: 640, height: 360 },
    small: { maxBitrate: 100_000, maxFramerate: 15, width: 320, height: 180 },
    sub: { maxBitrate: 1_200_000, maxFramerate: 15, width: 1280, height: 720, keepSize: true },
  };
  private readonly tracks: Partial<Record<MediaKind, OutgoingTrack>> = {};
  private allowed = true;
  private readonly resting = new Set<MediaKind>();
  private music = false;

  constructor(private readonly changed: (kind: MediaKind) => void) {}

  set(kind: MediaKind, track: OutgoingTrack | undefined): void {
    this.tracks[kind] = track;
    this.changed(kind);
  }

  get(kind: MediaKind): OutgoingTrack | undefined {
    return this.allowed ? this.tracks[kind] : undefined;
  }

  setEncoding(kind: MediaKind | 'small', encoding: TrackEncoding): void {
    this.encodings[kind] = encoding;
    this.changed(kind === 'small' ? 'video' : kind);
  }

  /** An audience member keeps its tracks and sends none. */
  setAllowed(allowed: boolean): void {
    this.allowed = allowed;
    MEDIA_KINDS.forEach(this.changed);
  }

  /** Sound at volume 0 and a paused screen stay published, but nothing travels. */
  setResting(kind: MediaKind, resting: boolean): void {
    if (this.resting.has(kind) === resting) return;
    if (resting) this.resting.add(kind);
    else this.resting.delete(kind);
    this.changed(kind);
  }

  setMusic(music: boolean): void {
    if (this.music === music) return;
    this.music = music;
    this.changed('audio');
  }

  isResting(kind: MediaKind): boolean {
    return this.resting.has(kind);
  }

  state(): PublishedState {
    return {
      audio: this.get('audio') ? 1 : 0,
      video: this.get('video') ? 1 : 0,
      sub: this.get('sub') ? 1 : 0,
      music: this.music ? 1 : 0,
    };
  }
}
