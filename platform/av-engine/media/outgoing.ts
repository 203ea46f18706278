import { MEDIA_KINDS, type MediaKind, type PublishedState, type Want } from '../wire';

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

const LEAST_FRAMERATE = 3;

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
  private readonly watchers: Partial<Record<MediaKind, number>> = {};
  private picturesPerSecond = Infinity;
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

  setWatchers(kind: MediaKind, count: number): void {
    const before = this.framerateLimit(kind);
    this.watchers[kind] = count;
    if (this.framerateLimit(kind) !== before) this.changed(kind);
  }

  /** Each receiver costs an encoder of its own; this is what all of them together may do. */
  setPicturesPerSecond(count: number): void {
    if (this.picturesPerSecond === count) return;
    this.picturesPerSecond = count;
    this.changed('video');
    this.changed('sub');
  }

  /** For one receiver: no more pixels than it shows. */
  encodingFor({ kind, small, width: shown }: Want): TrackEncoding {
    const encoding = this.encodings[kind === 'video' && small ? 'small' : kind];
    const { width = 0, height = 0, maxFramerate = Infinity } = encoding;
    const share = shown > 0 && width > 0 ? Math.min(1, shown / width) : 1;
    return {
      ...encoding,
      width: width && Math.round(width * share),
      height: height && Math.round(height * share),
      maxFramerate: Math.min(maxFramerate, this.framerateLimit(kind)),
    };
  }

  isResting(kind: MediaKind): boolean {
    return this.resting.has(kind);
  }

  private framerateLimit(kind: MediaKind): number {
    if (kind === 'audio') return Infinity;
    return Math.max(LEAST_FRAMERATE, Math.floor(this.picturesPerSecond / (this.watchers[kind] || 1)));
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
