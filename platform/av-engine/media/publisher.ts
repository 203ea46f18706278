import { AudioQuality, resolutionSize, VideoStreamType } from '../constants';
import type { VideoEncoderParams } from '../contract';
import type { Microphone } from '../sound/microphone';
import type { Camera } from './camera';
import type { Outgoing, TrackEncoding } from './outgoing';
import type { ScreenCapture } from './screen';

const AUDIO_BITRATES: Record<AudioQuality, number> = {
  [AudioQuality.TRTCAudioQualitySpeech]: 24_000,
  [AudioQuality.TRTCAudioQualityDefault]: 48_000,
  [AudioQuality.TRTCAudioQualityMusic]: 128_000,
};

/** Takes camera, microphone and screen to what is published, at the asked quality. */
export class Publisher {
  /** A recording publishes the screen in the camera's place. */
  private screenAs: 'sub' | 'video' = 'sub';

  constructor(
    private readonly outgoing: Outgoing,
    private readonly devices: { camera: Camera; microphone: Microphone; screen: ScreenCapture },
  ) {}

  publishPictures(): void {
    const { camera, screen } = this.devices;
    const screenPicture = screen.picture;
    this.outgoing.set('sub', this.screenAs === 'sub' ? screenPicture : undefined);
    this.outgoing.set('video', (this.screenAs === 'video' && screenPicture) || camera.pictureFor('preview'));
  }

  publishSound(muted: boolean): void {
    const { microphone } = this.devices;
    const { track } = microphone;
    this.outgoing.set('audio', track && !muted ? { track } : undefined);
    this.outgoing.setResting('audio', microphone.isSilent);
  }

  setScreenType(streamType: VideoStreamType): void {
    this.screenAs = streamType === VideoStreamType.TRTCVideoStreamTypeSub ? 'sub' : 'video';
  }

  setScreenEncoder(params: VideoEncoderParams): void {
    this.setEncoder(this.screenAs, params);
  }

  pauseScreen(paused: boolean): void {
    this.outgoing.setResting(this.screenAs, paused);
  }

  setAudioQuality(quality: AudioQuality): void {
    this.outgoing.setEncoding('audio', { maxBitrate: AUDIO_BITRATES[quality] });
    this.outgoing.setMusic(quality === AudioQuality.TRTCAudioQualityMusic);
  }

  setEncoder(kind: 'video' | 'small' | 'sub', params: VideoEncoderParams): void {
    const before = this.outgoing.encodings[kind];
    const encoding: TrackEncoding = {
      ...before,
      ...resolutionSize(params.videoResolution),
      maxBitrate: params.videoBitrate > 0 ? params.videoBitrate * 1000 : before.maxBitrate,
      maxFramerate: params.videoFps > 0 ? params.videoFps : before.maxFramerate,
    };
    if (params.enableAdjustRes !== undefined) encoding.keepSize = !params.enableAdjustRes;
    this.outgoing.setEncoding(kind, encoding);
    const { width, height, maxFramerate } = encoding;
    if (kind === 'video' && width && height) {
      this.devices.camera.setSize({ width, height, framesPerSecond: maxFramerate ?? 15 });
    }
  }
}
