/*
 * Holds the tracks and encodings that this client sends, and reports through `changed` which kind
 * needs a refresh. The peers then ask back: `get` for the track and `encodingFor` for the size and
 * frame rate that suit one receiver. The frame rate also depends on the budget of pictures per
 * second and on the number of watchers, both set from outside.
 */
import { DEFAULT_ENCODINGS, type EncodedKind, type OutgoingTrack, type TrackEncoding } from '../media-room';
import { MEDIA_KINDS, type MediaKind, type PublishedState, type Want } from '../wire';

const LEAST_FRAMERATE = 3;

/** Tracks that this client publishes at the moment: one of each kind, and how each is encoded. */
export class Outgoing {
  /**
   * A copy, so that `setEncoding` does not write into the shared defaults.
   */
  private readonly encodings: Record<EncodedKind, TrackEncoding> = { ...DEFAULT_ENCODINGS };
  private readonly tracks: Partial<Record<MediaKind, OutgoingTrack>> = {};
  private allowed = true;
  private readonly watchers: Partial<Record<MediaKind, number>> = {};
  private picturesPerSecond = Infinity;

  constructor(private readonly changed: (kind: MediaKind) => void) {}

  set(kind: MediaKind, track: OutgoingTrack | undefined): void {
    this.tracks[kind] = track;
    this.changed(kind);
  }

  get(kind: MediaKind): OutgoingTrack | undefined {
    return this.allowed ? this.tracks[kind] : undefined;
  }

  setEncoding(kind: EncodedKind, encoding: TrackEncoding): void {
    this.encodings[kind] = encoding;
    // The small picture is another encoding of the video track, so it is the video that needs the
    // refresh.
    this.changed(kind === 'small' ? 'video' : kind);
  }

  /** An audience member keeps its tracks and sends none. */
  setAllowed(allowed: boolean): void {
    this.allowed = allowed;
    MEDIA_KINDS.forEach(this.changed);
  }

  setWatchers(kind: MediaKind, count: number): void {
    // Refreshes only if the limit moves: at 70 pictures a second a second watcher lowers it from
    // 70 to 35, while an infinite budget stays infinite.
    const before = this.framerateLimit(kind);
    this.watchers[kind] = count;
    if (this.framerateLimit(kind) !== before) this.changed(kind);
  }

  /** Each receiver has an encoder of its own; this limits all of them together. */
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
    // Never enlarges, and a width of 0 on either side means no scaling. 1280 × 720 shown 320 wide
    // gives a share of 0.25, hence 320 × 180.
    const share = shown > 0 && width > 0 ? Math.min(1, shown / width) : 1;
    return {
      ...encoding,
      width: width && Math.round(width * share),
      height: height && Math.round(height * share),
      maxFramerate: Math.min(maxFramerate, this.framerateLimit(kind)),
    };
  }

  state(): PublishedState {
    return {
      audio: this.get('audio') ? 1 : 0,
      video: this.get('video') ? 1 : 0,
      sub: this.get('sub') ? 1 : 0,
      music: this.encodings.audio.music ? 1 : 0,
    };
  }

  private framerateLimit(kind: MediaKind): number {
    if (kind === 'audio') return Infinity;
    // No watchers count as one. 280 pictures for 8 watchers allow 35 each; 40 for 20 would be 2
    // and is raised to 3.
    return Math.max(LEAST_FRAMERATE, Math.floor(this.picturesPerSecond / (this.watchers[kind] || 1)));
  }
}
