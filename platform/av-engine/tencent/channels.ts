/*
 * Turns an own track and its wished encodings into the SDK calls that start, change and stop
 * sound, camera and screen. A sender picks the entry of its kind, starts it once and then updates
 * it, as long as what `fixed` returns stays the same. Encodings come as a function, so each call
 * reads the values that hold at that moment.
 */
import type { EncodedKind, TrackEncoding } from '../media-room';
import type { MediaKind } from '../wire';
import type { RtcClient } from './sdk';

export type Encodings = (kind: EncodedKind) => TrackEncoding;

/** How the SDK takes one kind of own track. */
export interface Channel {
  start(track: MediaStreamTrack, encodings: Encodings): Promise<void>;
  update(track: MediaStreamTrack, encodings: Encodings): Promise<void>;
  stop(): Promise<void>;
  /** Values that a running channel keeps: for others it has to start anew. */
  fixed?(encodings: Encodings): unknown;
}

/**
 * Bitrates are divided by 1000 for the SDK: 2,000,000 becomes 2000. A missing size goes out as 0
 * by 0.
 */
const profileOf = ({ width = 0, height = 0, maxFramerate = 15, maxBitrate }: TrackEncoding) => ({
  width,
  height,
  frameRate: maxFramerate,
  bitrate: Math.round(maxBitrate / 1000),
});

const preferenceOf = ({ keepSize }: TrackEncoding) => (keepSize ? 'clear' : 'smooth');

function camera(videoTrack: MediaStreamTrack, encodings: Encodings) {
  const [video, small] = [encodings('video'), encodings('small')];
  // A second picture is worth its encoder only when it is smaller.
  const hasSmall = (video.width ?? 0) > (small.width ?? 0);
  // With widths of 640 and 160 two pictures go out; with equal widths `small` is false and only
  // one does.
  return {
    option: {
      videoTrack,
      profile: profileOf(video),
      small: hasSmall && profileOf(small),
      qosPreference: preferenceOf(video),
    },
  } as const;
}

export const CHANNELS: Record<MediaKind, (client: RtcClient) => Channel> = {
  audio: (client) => ({
    start(audioTrack, encodings) {
      const profile = encodings('audio').music ? 'high-stereo' : 'standard';
      return client.startLocalAudio({ option: { audioTrack, profile } });
    },
    update: (audioTrack) => client.updateLocalAudio({ option: { audioTrack } }),
    stop: () => client.stopLocalAudio(),
    // `update` passes on the track alone, so another sound profile needs a stop and a new start.
    fixed: (encodings) => encodings('audio').music,
  }),
  video: (client) => ({
    start: (track, encodings) => client.startLocalVideo(camera(track, encodings)),
    update: (track, encodings) => client.updateLocalVideo(camera(track, encodings)),
    stop: () => client.stopLocalVideo(),
  }),
  sub: (client) => ({
    start(videoTrack, encodings) {
      const encoding = encodings('sub');
      const option = {
        videoTrack,
        profile: profileOf(encoding),
        qosPreference: preferenceOf(encoding),
      } as const;
      return client.startScreenShare({ option });
    },
    update: (videoTrack) => client.updateScreenShare({ option: { videoTrack } }),
    stop: () => client.stopScreenShare(),
    // The whole encoding counts, as a running screen share is only ever given another track here.
    fixed: (encodings) => encodings('sub'),
  }),
};
