import { AudioQuality } from '../constants';
import type { DeviceCatalog } from '../devices/catalog';
import { captureProblem, ENGINE_ERRORS, messageOf, type EngineProblem } from '../errors';
import { settling } from '../settling';
import { LevelMeter } from './level';
import { openMicrophone, type MicrophoneSource, type SoundProcessing } from './microphone-source';

export type MicrophoneUser = 'room' | 'test';

export interface MicrophoneOptions {
  devices: DeviceCatalog;
  /** Sound can be sent, or no longer. */
  onSound(): void;
  onProblem(problem: EngineProblem): void;
}

/**
 * microphone → device volume → capture volume → the others, with the computer's sound mixed in at the
 * end. The track that leaves stays the same when device, quality or processing change.
 */
export class Microphone {
  private readonly users = new Set<MicrophoneUser>();
  private processing: SoundProcessing = {
    echoCancellation: true,
    noiseSuppression: true,
    autoGainControl: true,
  };
  private quality = AudioQuality.TRTCAudioQualityDefault;
  private deviceVolume = 100;
  private captureVolume = 100;
  private sound: SoundPath | undefined;
  private source: MicrophoneSource | undefined;
  private computerSound: MediaStreamAudioSourceNode | undefined;
  private failed = '';
  private readonly settle = settling(() => this.apply());

  constructor(private readonly options: MicrophoneOptions) {}

  get track(): MediaStreamTrack | undefined {
    const hasSound = (this.users.has('room') && this.source) || this.computerSound;
    return hasSound ? this.sound?.output.stream.getAudioTracks()[0] : undefined;
  }

  get volume(): number {
    return this.deviceVolume;
  }

  /** Nothing but silence leaves. */
  get isSilent(): boolean {
    return this.captureVolume * this.deviceVolume === 0 && !this.computerSound;
  }

  open(user: MicrophoneUser, quality = this.quality): void {
    this.users.add(user);
    this.quality = quality;
    this.failed = '';
    if (this.source) this.options.onSound();
    void this.settle();
  }

  close(user: MicrophoneUser): void {
    if (!this.users.delete(user)) return;
    this.options.onSound();
    void this.settle();
  }

  setProcessing(processing: Partial<SoundProcessing>): void {
    this.processing = { ...this.processing, ...processing };
    void this.settle();
  }

  deviceChanged(): void {
    this.failed = '';
    void this.settle();
  }

  setVolumes({ device = this.deviceVolume, capture = this.captureVolume }): void {
    this.deviceVolume = device;
    this.captureVolume = capture;
    this.applyVolumes();
    this.options.onSound();
  }

  mixIn(track: MediaStreamTrack | undefined): void {
    this.computerSound?.disconnect();
    this.computerSound = undefined;
    if (track) {
      this.sound ??= createSoundPath();
      void this.sound.context.resume();
      this.computerSound = this.sound.context.createMediaStreamSource(new MediaStream([track]));
      this.computerSound.connect(this.sound.output);
    }
    this.options.onSound();
  }

  /** What the others hear, and what the device hears whatever they do. */
  level(of: 'sent' | 'device'): number {
    return this.source ? (this.sound?.meters[of].volume() ?? 0) : 0;
  }

  destroy(): void {
    this.users.clear();
    void this.settle().then(() => this.sound?.context.close());
  }

  private async apply(): Promise<void> {
    const deviceId = this.users.size > 0 ? this.options.devices.current('microphone').deviceId : '';
    const stereo = this.quality === AudioQuality.TRTCAudioQualityMusic;
    const key = deviceId && JSON.stringify([deviceId, stereo, this.processing]);
    const before = this.source;
    if (key && key === this.failed) return;
    if (before ? before.key === key && before.track?.readyState !== 'ended' : !key) return;
    this.source = key ? await this.openSource(key, deviceId, stereo) : undefined;
    before?.stop();
    if (this.sound && !this.source && !this.computerSound) await this.sound.context.suspend();
    this.options.onSound();
  }

  private async openSource(key: string, deviceId: string, stereo: boolean) {
    const { onProblem } = this.options;
    try {
      this.sound ??= createSoundPath();
      await this.sound.context.resume();
      this.applyVolumes();
    } catch (error) {
      this.failed = key;
      onProblem({ code: ENGINE_ERRORS.audioStart, message: messageOf(error) });
      return undefined;
    }
    try {
      const source = await openMicrophone(this.sound.context, key, deviceId, this.processing, stereo);
      this.sound.output.channelCount = stereo ? 2 : 1;
      source.node.connect(this.sound.device);
      source.track?.addEventListener('ended', () => void this.settle());
      return source;
    } catch (error) {
      this.failed = key;
      onProblem(captureProblem('microphone', error));
      return undefined;
    }
  }

  private applyVolumes(): void {
    if (!this.sound) return;
    this.sound.device.gain.value = this.deviceVolume / 100;
    this.sound.capture.gain.value = this.captureVolume / 100;
  }
}

type SoundPath = ReturnType<typeof createSoundPath>;

/** Newer than the standard types: no loudspeaker is opened for sound that only leaves the computer. */
type SoundOptions = AudioContextOptions & { sinkId: { type: 'none' } };

function createSoundPath() {
  const options: SoundOptions = { sampleRate: 48_000, sinkId: { type: 'none' } };
  const context = new AudioContext(options);
  const device = new GainNode(context);
  const capture = new GainNode(context);
  const deviceMeter = new AnalyserNode(context);
  const sentMeter = new AnalyserNode(context);
  const output = new MediaStreamAudioDestinationNode(context);
  device.connect(deviceMeter);
  device.connect(capture).connect(output);
  capture.connect(sentMeter);
  const meters = { sent: new LevelMeter(sentMeter), device: new LevelMeter(deviceMeter) };
  return { context, device, capture, output, meters };
}
