/*
 * Shares one microphone capture between the room and the device test. Calls that change users,
 * quality, processing or device record what is wanted and call `settle`, whose runs of `apply`
 * compare it with the open source and open, replace or close it. Sources feed one lasting
 * `SoundPath`, whose output track is what the room can send. `tell` then adjusts the gate,
 * suspends or resumes the graph and calls `onSound`.
 */
import { AudioQuality } from '../constants';
import type { DeviceCatalog } from '../devices/catalog';
import { DeviceFailure } from '../devices/failure';
import { captureProblem, ENGINE_ERRORS, isForbidden, messageOf, type EngineProblem } from '../errors';
import { settling } from '../settling';
import { openMicrophone, type MicrophoneSource, type SoundProcessing } from './microphone-source';
import { SoundPath } from './sound-path';

type MicrophoneUser = 'room' | 'test';

interface MicrophoneOptions {
  devices: DeviceCatalog;
  /** Sound can be sent, or no longer. */
  onSound(): void;
  onOpened(): void;
  onProblem(problem: EngineProblem): void;
}

/** One capture for room and device test. The output track stays the same when device or quality change. */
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
  private path: SoundPath | undefined;
  private source: MicrophoneSource | undefined;
  private computerSound: AudioNode | undefined;
  /**
   * Keeps `rest` from suspending the graph that `openSource` has just resumed, while `source` is
   * not set yet.
   */
  private opening = false;
  private readonly settle = settling(() => this.apply());
  private readonly failure: DeviceFailure;

  constructor(private readonly options: MicrophoneOptions) {
    // `lookAgain` is ready here although it stands below: field initialisers run before the
    // constructor body.
    this.failure = new DeviceFailure(options.onProblem, this.lookAgain);
  }

  get track(): MediaStreamTrack | undefined {
    // A source opened only for the test must not give the room a track; the computer's sound gives
    // one without any microphone.
    const hasSound = (this.users.has('room') && this.source) || this.computerSound;
    return hasSound ? this.path?.output.stream.getAudioTracks()[0] : undefined;
  }

  get volume(): number {
    return this.deviceVolume;
  }

  /** The output is only silence. */
  get isSilent(): boolean {
    // The computer's sound is connected straight to the output, behind both volumes, so neither
    // they nor the gate count while it is mixed in.
    return !this.computerSound && (this.isTurnedDown || this.path?.gate.isClosed === true);
  }

  private get isTurnedDown(): boolean {
    return this.captureVolume * this.deviceVolume === 0;
  }

  open(user: MicrophoneUser, quality = this.quality): void {
    this.users.add(user);
    this.quality = quality;
    // Lets a key that failed before be tried again, which `apply` otherwise refuses.
    this.failure.end();
    this.tell();
    void this.settle();
  }

  close(user: MicrophoneUser): void {
    if (!this.users.delete(user)) return;
    this.tell();
    void this.settle();
  }

  setProcessing(processing: Partial<SoundProcessing>): void {
    this.processing = { ...this.processing, ...processing };
    void this.settle();
  }

  deviceChanged(): void {
    this.failure.end();
    void this.settle();
  }

  setVolumes({ device = this.deviceVolume, capture = this.captureVolume }): void {
    this.deviceVolume = device;
    this.captureVolume = capture;
    this.path?.setVolumes(device, capture);
    this.tell();
  }

  mixIn(track: MediaStreamTrack | undefined): void {
    this.computerSound?.disconnect();
    this.computerSound = undefined;
    if (track) this.computerSound = this.openPath().mixIn(track);
    this.tell();
  }

  /** Volume after the capture volume, or of the device itself. */
  level(of: 'sent' | 'device'): number {
    // At volume 0 the graph may be suspended, so the answer does not come from the meter.
    if (!this.source || (of === 'sent' && this.isTurnedDown)) return 0;
    return this.path?.meters[of].volume() ?? 0;
  }

  destroy(): void {
    this.users.clear();
    // The last run stops the source first; only then is the context closed.
    void this.settle().then(() => this.path?.context.close());
  }

  private tell(): void {
    // The gate needs speech with suppressed noise: music and noise never count as silence.
    const isSpeech = this.quality !== AudioQuality.TRTCAudioQualityMusic && this.processing.noiseSuppression;
    const isOn = this.users.has('room') && this.source !== undefined && !this.isTurnedDown;
    // Repeated calls with the same value change nothing in the gate, so its hold time runs on.
    this.path?.gate.setActive(isSpeech && isOn);
    this.rest();
    this.options.onSound();
  }

  /** Suspends the audio graph at volume 0, as most are in a class: silence costs as much as sound. */
  private rest(): void {
    if (this.opening) return;
    const isHeard = this.users.has('test') || (this.source && !this.isTurnedDown) || this.computerSound;
    if (isHeard) void this.path?.context.resume();
    else void this.path?.context.suspend();
  }

  private async apply(): Promise<void> {
    const stereo = this.quality === AudioQuality.TRTCAudioQualityMusic;
    const { deviceId } = this.options.devices.current('microphone');
    // Holds just what needs a new capture: changing the device or processing, or switching to or
    // from music quality, gives another key, while volumes do not. Without users there is no key
    // and the source closes.
    const key = this.users.size > 0 ? JSON.stringify([deviceId, stereo, this.processing]) : '';
    const before = this.source;
    if (!key) this.failure.end();
    else if (this.failure.isOf(key)) return;
    // An open source stays when its key is unchanged and its track has not ended; a drawn source
    // has no track and passes that test. Without a source there is only work when one is wanted.
    if (before ? before.key === key && before.track?.readyState !== 'ended' : !key) return;
    this.opening = true;
    // The old source goes on sounding until the new one is connected, and is stopped even when
    // opening fails.
    this.source = key ? await this.openSource(key, deviceId, stereo) : undefined;
    this.opening = false;
    before?.stop();
    this.tell();
  }

  private async openSource(key: string, deviceId: string, stereo: boolean) {
    const path = this.openPath();
    try {
      await path.context.resume();
    } catch (error) {
      this.failure.add(key, { code: ENGINE_ERRORS.audioStart, message: messageOf(error) }, false);
      return undefined;
    }
    try {
      const source = await openMicrophone(path.context, key, deviceId, this.processing, stereo);
      path.output.channelCount = stereo ? 2 : 1;
      source.node.connect(path.input);
      source.track?.addEventListener('ended', this.lookAgain);
      this.failure.end();
      this.options.onOpened();
      return source;
    } catch (error) {
      this.failure.add(key, captureProblem('microphone', error), !deviceId || isForbidden(error));
      return undefined;
    }
  }

  /** After unplugging, opens the next microphone. */
  private readonly lookAgain = () => void this.options.devices.refresh().then(this.settle);

  private openPath(): SoundPath {
    this.path ??= new SoundPath(() => this.options.onSound());
    this.path.setVolumes(this.deviceVolume, this.captureVolume);
    return this.path;
  }
}
