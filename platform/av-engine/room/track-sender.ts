/*
 * Brings one RTP sender to the latest wanted track and encoding. `send` and `pause` only record
 * the target and call `settle`, whose runs of `apply` never overlap; each run reads `wanted`
 * afresh, so of several quick calls the last one counts.
 */
import type { OutgoingTrack, TrackEncoding } from '../media-room';
import { settling } from '../settling';

/** Replaces the track of one RTP sender, which needs no new negotiation. */
export class TrackSender {
  private wanted: { source: OutgoingTrack; encoding: TrackEncoding } | undefined;
  private readonly settle = settling(() => this.apply());

  constructor(private readonly sender: RTCRtpSender) {}

  send(source: OutgoingTrack, encoding: TrackEncoding): void {
    this.wanted = { source, encoding };
    void this.settle();
  }

  pause(): void {
    this.wanted = undefined;
    void this.settle();
  }

  private async apply(): Promise<void> {
    const { sender, wanted } = this;
    try {
      // The limits are set before the track is swapped, so a new track does not start out with
      // those of the previous one.
      if (wanted) await this.setEncoding(wanted.source, wanted.encoding);
      const track = wanted?.source.track ?? null;
      if (sender.track !== track) await sender.replaceTrack(track);
    } catch (error) {
      // The connection was closed meanwhile.
      if (sender.transport?.state !== 'closed') console.warn('Track not sent', error);
    }
  }

  private async setEncoding(source: OutgoingTrack, encoding: TrackEncoding): Promise<void> {
    const parameters = this.sender.getParameters();
    const [first] = parameters.encodings;
    if (!first) return;
    const next: RTCRtpEncodingParameters = {
      ...first,
      maxBitrate: encoding.maxBitrate,
    };
    if (source.track.kind === 'video') {
      next.maxFramerate = encoding.maxFramerate;
      next.scaleResolutionDownBy = shrinkFactor(source, encoding);
      parameters.degradationPreference = encoding.keepSize ? 'maintain-resolution' : 'balanced';
    }
    if (JSON.stringify(next) === JSON.stringify(first)) return;
    // `setParameters` accepts only the object from the preceding `getParameters`, so that object
    // is changed in place.
    parameters.encodings[0] = next;
    await this.sender.setParameters(parameters);
  }
}

/** Never enlarges. */
function shrinkFactor(source: OutgoingTrack, encoding: TrackEncoding): number {
  // A 1280 × 720 source with a width limit of 640 and no height limit gives 2 and 0, so the factor
  // is 2; an unknown source size gives 0 and thus factor 1.
  const byWidth = (source.width ?? 0) / (encoding.width ?? Infinity);
  const byHeight = (source.height ?? 0) / (encoding.height ?? Infinity);
  return Math.max(1, byWidth, byHeight);
}
