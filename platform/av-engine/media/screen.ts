import { CAPTURE_PAUSED, CAPTURE_RESUMED, CAPTURE_STOPPED, CAPTURED } from '../constants';
import { ENGINE_ERRORS, messageOf } from '../errors';
import type { EngineEventHub } from '../events';
import type { OutgoingTrack } from '../media-room';

interface ScreenOptions {
  events: EngineEventHub;
  /** Another picture, another sound, or none any more. */
  onPicture(): void;
  /** Paused or resumed, or its size has changed. */
  onChange(): void;
}

/** Newer than the standard types: keeps the others' voices out of what they hear. */
type SoundConstraints = MediaTrackConstraints & { restrictOwnAudio?: boolean };

/** Treated as a microphone's, music would fade away as if it were noise. */
const COMPUTER_SOUND: SoundConstraints = {
  restrictOwnAudio: true,
  echoCancellation: false,
  noiseSuppression: false,
  autoGainControl: false,
};

/** Shared windows are resized, and the browser learns their size only with the first picture. */
const SIZE_CHECK_MS = 500;
/** X11 gives a dot instead of a minimised window. */
const DOT_PX = 2;

const SURFACES: Record<string, number> = {
  monitor: CAPTURED.screen,
  window: CAPTURED.window,
  browser: CAPTURED.tab,
};

const surfaceOf = (track: MediaStreamTrack) =>
  SURFACES[track.getSettings().displaySurface ?? ''] ?? CAPTURED.screen;

function sizeOf(track: MediaStreamTrack): string {
  const { width, height } = track.getSettings();
  return `${width}x${height}`;
}

const isMinimised = (track: MediaStreamTrack) => track.muted || track.getSettings().width! <= DOT_PX;

/** The shared screen, window or tab, which the user chooses in the browser's own picker. */
export class ScreenCapture {
  private targetType: number = CAPTURED.screen;
  private stream: MediaStream | undefined;
  private paused = false;
  private minimised = false;
  private sizeTimer: ReturnType<typeof setInterval> | undefined;
  /** The latest start, until the user has chosen. */
  private choice: object | undefined;
  /** Pickers that the user has not answered; the browser shows one after the other. */
  private questions = 0;

  constructor(private readonly options: ScreenOptions) {}

  get sound(): MediaStreamTrack | undefined {
    return this.stream?.getAudioTracks()[0];
  }

  get picture(): OutgoingTrack | undefined {
    const track = this.stream?.getVideoTracks()[0];
    if (!track) return undefined;
    const { width, height } = track.getSettings();
    return { track, width, height, paused: this.paused };
  }

  /** For the next start: a screen or a window. */
  selectTarget(type: number): void {
    this.targetType = type;
  }

  /** While a capture runs, it goes on until another source is chosen. */
  async start(): Promise<void> {
    const { events, onPicture } = this.options;
    const choice = {};
    this.choice = choice;
    let stream: MediaStream;
    try {
      stream = await this.choose();
    } catch (error) {
      if (this.choice !== choice) return;
      if (!isRefusal(error)) events.emit('onError', ENGINE_ERRORS.screenCannotStart, messageOf(error));
      this.cancel();
      return;
    }
    if (this.choice !== choice) return stopTracks(stream);
    this.choice = undefined;
    const before = this.stream;
    const track = stream.getVideoTracks()[0]!;
    this.stream = stream;
    this.paused = false;
    this.watch(track);
    onPicture();
    if (before) stopTracks(before);
    events.emit('onScreenCaptureStarted', surfaceOf(track), this.sound !== undefined);
    this.tellMinimised();
  }

  stop(): void {
    if (this.choice) this.cancel();
    if (this.stream) this.finish(CAPTURE_STOPPED.byClient);
  }

  pause(): void {
    if (this.setPaused(true)) this.options.events.emitLater('onScreenCapturePaused', 0);
  }

  resume(): void {
    // A minimised window gives no picture until the user opens it, and that is told then.
    if (!this.setPaused(false) || isMinimised(this.stream!.getVideoTracks()[0]!)) return;
    this.options.events.emitLater('onScreenCaptureResumed', CAPTURE_RESUMED);
  }

  private setPaused(paused: boolean): boolean {
    if (!this.stream) return false;
    this.paused = paused;
    this.options.onChange();
    return true;
  }

  /** The computer's sound is always captured: it can be switched on and off while the share runs. */
  private async choose(): Promise<MediaStream> {
    const { events } = this.options;
    this.questions += 1;
    events.emitLater('onScreenPicker', true);
    try {
      return await navigator.mediaDevices.getDisplayMedia({
        video: { displaySurface: this.targetType === CAPTURED.screen ? 'monitor' : 'window' },
        audio: COMPUTER_SOUND,
      });
    } finally {
      this.questions -= 1;
      if (this.questions === 0) events.emitLater('onScreenPicker', false);
    }
  }

  private watch(track: MediaStreamTrack): void {
    const isCurrent = () => this.stream?.getVideoTracks()[0] === track;
    let size = sizeOf(track);
    clearInterval(this.sizeTimer);
    this.sizeTimer = setInterval(() => {
      if (sizeOf(track) === size) return;
      size = sizeOf(track);
      this.options.onChange();
      this.tellMinimised();
    }, SIZE_CHECK_MS);
    const isWindow = surfaceOf(track) === CAPTURED.window;
    // The browser's "Stop sharing" and a closed window look the same; a screen can't be closed.
    track.onended = () =>
      isCurrent() && this.finish(isWindow ? CAPTURE_STOPPED.windowClosed : CAPTURE_STOPPED.byClient);
    track.onmute = () => this.tellMinimised();
    track.onunmute = () => this.tellMinimised();
  }

  private tellMinimised(): void {
    const { events } = this.options;
    const track = this.stream?.getVideoTracks()[0];
    if (!track || isMinimised(track) === this.minimised) return;
    this.minimised = !this.minimised;
    if (this.minimised) events.emit('onScreenCapturePaused', CAPTURE_PAUSED.minimised);
    else events.emit('onScreenCaptureResumed', CAPTURE_RESUMED);
  }

  private cancel(): void {
    this.choice = undefined;
    this.options.events.emitLater('onScreenCaptureCancelled');
  }

  private finish(reason: number): void {
    const { stream } = this;
    clearInterval(this.sizeTimer);
    this.minimised = false;
    this.stream = undefined;
    this.options.onPicture();
    if (stream) stopTracks(stream);
    this.options.events.emitLater('onScreenCaptureStopped', reason);
  }
}

/** By the user in the picker; a refusal by the system is a fault to tell. */
function isRefusal(error: unknown): boolean {
  return error instanceof DOMException && error.name === 'NotAllowedError' && !/system/i.test(error.message);
}

function stopTracks(stream: MediaStream): void {
  stream.getTracks().forEach((track) => track.stop());
}
