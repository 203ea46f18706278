import { CAPTURE_PAUSED, CAPTURE_RESUMED, CAPTURE_STOPPED } from '../constants';
import type { EngineEventHub } from '../events';
import type { OutgoingTrack } from './outgoing';

export interface ScreenOptions {
  events: EngineEventHub;
  /** Another picture, another sound, or none any more. */
  onPicture(): void;
  onPause(paused: boolean): void;
}

/** Newer than the standard types: keeps the others' voices out of what they hear. */
type SoundConstraints = MediaTrackConstraints & { restrictOwnAudio?: boolean };

/** The shared screen or window. */
export class ScreenCapture {
  private targetType = 1;
  private stream: MediaStream | undefined;
  private running = false;
  /** Counts starts and stops, so that a slow choice in the browser's picker can come too late. */
  private turn = 0;

  constructor(private readonly options: ScreenOptions) {}

  get sound(): MediaStreamTrack | undefined {
    return this.stream?.getAudioTracks()[0];
  }

  get picture(): OutgoingTrack | undefined {
    const track = this.stream?.getVideoTracks()[0];
    if (!track) return undefined;
    const { width, height } = track.getSettings();
    return { track, width, height };
  }

  /** Counts at the next start. 1 desktop, 0 window. */
  selectTarget(type: number): void {
    this.targetType = type;
  }

  async start(): Promise<void> {
    this.running = true;
    const turn = ++this.turn;
    let stream: MediaStream;
    try {
      stream = await this.choose();
    } catch {
      // Nothing chosen: a share that runs goes on with the source before.
      if (turn === this.turn && !this.stream) this.finish(CAPTURE_STOPPED.byClient);
      return;
    }
    if (turn !== this.turn) return stopTracks(stream);
    const before = this.stream;
    this.stream = stream;
    this.watch(stream.getVideoTracks()[0]!);
    this.options.onPause(false);
    this.options.onPicture();
    if (before) stopTracks(before);
  }

  stop(): void {
    if (this.running) this.finish(CAPTURE_STOPPED.byClient);
  }

  pause(): void {
    if (!this.running) return;
    this.options.onPause(true);
    this.options.events.emitLater('onScreenCapturePaused', 0);
  }

  resume(): void {
    if (!this.running) return;
    this.options.onPause(false);
    this.options.events.emitLater('onScreenCaptureResumed', CAPTURE_RESUMED);
  }

  /** The computer's sound comes along always: it is switched on and off while the share runs. */
  private choose(): Promise<MediaStream> {
    const sound: SoundConstraints = { restrictOwnAudio: true };
    return navigator.mediaDevices.getDisplayMedia({
      video: { displaySurface: this.targetType === 1 ? 'monitor' : 'window' },
      audio: sound,
    });
  }

  private watch(track: MediaStreamTrack): void {
    const { events } = this.options;
    const isCurrent = () => this.stream?.getVideoTracks()[0] === track;
    track.onended = () => isCurrent() && this.finish(CAPTURE_STOPPED.windowClosed);
    track.onmute = () => isCurrent() && events.emit('onScreenCapturePaused', CAPTURE_PAUSED.minimised);
    track.onunmute = () => isCurrent() && events.emit('onScreenCaptureResumed', CAPTURE_RESUMED);
  }

  private finish(reason: number): void {
    this.turn++;
    this.running = false;
    const { stream } = this;
    this.stream = undefined;
    this.options.onPause(false);
    this.options.onPicture();
    if (stream) stopTracks(stream);
    this.options.events.emitLater('onScreenCaptureStopped', reason);
  }
}

function stopTracks(stream: MediaStream): void {
  stream.getTracks().forEach((track) => track.stop());
}
