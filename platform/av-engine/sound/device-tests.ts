/*
 * Runs a microphone test and a speaker test, each reporting volumes through events on its own
 * timer. The microphone test joins the shared `Microphone` as user `test`, so stopping it leaves a
 * capture for the room open. The speaker test plays an address on a player from `Loudspeakers`;
 * `speakerTest` marks the current run, and asynchronous steps compare against it to notice that
 * they were stopped or replaced.
 */
import { ENGINE_ERRORS, messageOf } from '../errors';
import type { EngineEventHub } from '../events';
import { LevelMeter } from './level';
import type { Loudspeakers } from './loudspeakers';
import type { Microphone } from './microphone';

const SPEAKER_REPORT_MS = 200;

/** Tests of microphone and speaker, inside and outside a room. */
export class SoundTests {
  private microphoneTimer: ReturnType<typeof setInterval> | undefined;
  private speakerTest: { player: HTMLAudioElement; stop(): void } | undefined;

  constructor(
    private readonly events: EngineEventHub,
    private readonly microphone: Microphone,
    private readonly loudspeakers: Loudspeakers,
  ) {}

  startMicrophone(interval: number): void {
    clearInterval(this.microphoneTimer);
    this.microphone.open('test');
    this.microphoneTimer = setInterval(
      () => this.events.emit('onTestMicVolume', this.microphone.level('device')),
      Math.max(50, interval),
    );
  }

  stopMicrophone(): void {
    clearInterval(this.microphoneTimer);
    this.microphone.close('test');
  }

  async startSpeaker(address: string): Promise<void> {
    this.stopSpeaker();
    const player = this.loudspeakers.createPlayer();
    // Until playback has begun, stopping only discards the player; `measure` then supplies a stop
    // that also ends its timer and audio context.
    const test = { player, stop: () => this.loudspeakers.discard(player) };
    this.speakerTest = test;
    player.src = address;
    player.onended = () => this.speakerTest === test && this.stopSpeaker();
    try {
      await player.play();
      if (this.speakerTest === test) test.stop = this.measure(player);
    } catch (error) {
      // Discarding the player makes a pending `play` reject, which is no error of the speaker when
      // the test was stopped or replaced.
      if (this.speakerTest !== test) return;
      this.stopSpeaker();
      this.events.emit('onError', ENGINE_ERRORS.speakerCannotOpen, messageOf(error));
    }
  }

  stopSpeaker(): void {
    this.speakerTest?.stop();
    this.speakerTest = undefined;
  }

  private measure(player: HTMLAudioElement & { captureStream?(): MediaStream }): () => void {
    const context = new AudioContext();
    const analyser = new AnalyserNode(context);
    const meter = new LevelMeter(analyser);
    const stream = player.captureStream?.();
    // Without `captureStream` or an audio track the analyser stays unconnected and the reported
    // volume is 0.
    if (stream?.getAudioTracks().length) context.createMediaStreamSource(stream).connect(analyser);
    const timer = setInterval(
      () => this.events.emit('onTestSpeakerVolume', meter.volume()),
      SPEAKER_REPORT_MS,
    );
    return () => {
      clearInterval(timer);
      this.loudspeakers.discard(player);
      void context.close();
    };
  }
}
