/*
 * Decides which device track goes into which of the room's slots, and how each is encoded. The
 * publish methods read the devices afresh, so they have to be called again after a track, the mute
 * state or the screen's slot has changed. Encodings are remembered here, because new settings may
 * leave out values that then stay as they were.
 */
import { AudioQuality, resolutionSize, VideoStreamType } from '../constants';
import type { VideoEncoderParams } from '../contract';
import { DEFAULT_ENCODINGS, type MediaRoom, type TrackEncoding } from '../media-room';
import type { Microphone } from '../sound/microphone';
import type { Camera } from './camera';
import type { ScreenCapture } from './screen';

const AUDIO_BITRATES: Record<AudioQuality, number> = {
  [AudioQuality.TRTCAudioQualitySpeech]: 24_000,
  [AudioQuality.TRTCAudioQualityDefault]: 48_000,
  [AudioQuality.TRTCAudioQualityMusic]: 128_000,
};

/** Publishes camera, microphone and screen in the room, at the asked quality. */
export class Publisher {
  /**
   * A copy, so that replacing an entry leaves the shared defaults alone.
   */
  private readonly encodings = { ...DEFAULT_ENCODINGS };
  /** Recordings publish the screen as their main picture. */
  private screenAs: 'sub' | 'video' = 'sub';

  constructor(
    private readonly room: MediaRoom,
    private readonly devices: { camera: Camera; microphone: Microphone; screen: ScreenCapture },
  ) {}

  publishPictures(): void {
    const { camera, screen } = this.devices;
    this.room.publish('sub', this.screenAs === 'sub' ? screen.picture : undefined);
    // In the main slot the screen goes before the camera, which fills it whenever there is no
    // screen picture.
    this.room.publish('video', (this.screenAs === 'video' && screen.picture) || camera.pictureFor('preview'));
  }

  publishSound(muted: boolean): void {
    const { track, isSilent: paused } = this.devices.microphone;
    // Muted gives no track at all, while a silent microphone keeps its track, marked as paused.
    this.room.publish('audio', track && !muted ? { track, paused } : undefined);
  }

  setScreenType(streamType: VideoStreamType): void {
    // Has to be set before `setScreenEncoder`, which writes to the slot chosen here.
    this.screenAs = streamType === VideoStreamType.TRTCVideoStreamTypeSub ? 'sub' : 'video';
  }

  setScreenEncoder(params: VideoEncoderParams): void {
    this.setEncoder(this.screenAs, params);
  }

  setAudioQuality(quality: AudioQuality): void {
    const music = quality === AudioQuality.TRTCAudioQualityMusic;
    this.room.setEncoding('audio', { maxBitrate: AUDIO_BITRATES[quality], music });
  }

  setEncoder(kind: 'video' | 'small' | 'sub', params: VideoEncoderParams): void {
    const before = this.encodings[kind];
    // Zero or less keeps the earlier value; a bitrate of 800 becomes 800000.
    const encoding: TrackEncoding = {
      ...before,
      ...resolutionSize(params.videoResolution),
      maxBitrate: params.videoBitrate > 0 ? params.videoBitrate * 1000 : before.maxBitrate,
      maxFramerate: params.videoFps > 0 ? params.videoFps : before.maxFramerate,
    };
    // The two flags are opposites, and a missing one must not undo an earlier choice.
    if (params.enableAdjustRes !== undefined) encoding.keepSize = !params.enableAdjustRes;
    this.encodings[kind] = encoding;
    this.room.setEncoding(kind, encoding);
    const { width, height, maxFramerate } = encoding;
    if (kind === 'video' && width && height) {
      this.devices.camera.setSize({ width, height, framesPerSecond: maxFramerate ?? 15 });
    }
  }
}
