/*
 * Starts, stops and break-offs pass through one promise chain, so each finds the state that the
 * one before it has left. The engine is created once and shared by successive recordings until
 * `destroy`. Muting and switching the picture bypass the queue and act at once on the recording
 * that runs.
 */
import { TinyEventEmitter } from '@foundation/utilities';
import type { AvEngine } from '@platform/av-engine';
import { createEngine } from './class-room';
import { Recording, type RecordingOrder } from './recording';
import type { RecordingConfiguration } from './recording-settings';
import { shareRecordBridge as bridge } from './share-record-bridge';

type MacAudioResult = 'installSuccess' | 'openFail' | 'installWithoutPermission' | 'installFail';

/**
 * Codes that are not listed here emit nothing.
 */
const LOOPBACK_RESULTS: Record<number, MacAudioResult> = {
  0: 'installSuccess',
  [-1330]: 'openFail',
  [-1331]: 'installWithoutPermission',
  [-1332]: 'installFail',
};

type RecordedClass = Pick<RecordingOrder, 'lesson' | 'liveType'>;

interface ShareRecordEvents {
  shareRecord: [{ type: 'startSuccess' | 'startFail' }];
  macAudio: [{ type: MacAudioResult }];
  /** The recording broke off while the class goes on. */
  brokenOff: [];
}

/** Records the open class. Commands are queued, so only one recording can run at a time. */
export class ShareRecordService extends TinyEventEmitter<ShareRecordEvents> {
  private recording: Recording | undefined;
  private engine: Promise<AvEngine> | undefined;
  private steps: Promise<void> = Promise.resolve();
  /**
   * Counted when `stop` is called, not when its step runs; this is how a start that is still under
   * way learns of it.
   */
  private stops = 0;
  /**
   * Outlives a recording, so that muting before or between recordings applies to the next one.
   */
  private isTeacherMuted = false;

  /** Always emits "shareRecord". A `stop` during the start cancels it. */
  start(recorded: RecordedClass, configuration: () => Promise<RecordingConfiguration>): Promise<void> {
    // Read at the call, not inside the step: a stop that was called earlier must not cancel this
    // start.
    const { stops } = this;
    return this.step(async () => {
      try {
        if (!this.recording) await this.record(recorded, await configuration(), () => this.stops !== stops);
        this.emit('shareRecord', { type: 'startSuccess' });
      } catch (error) {
        bridge.recordLog({ msg: 'start failed', error: String(error) }, 'error');
        this.emit('shareRecord', { type: 'startFail' });
      }
    });
  }

  stop(): Promise<void> {
    this.stops += 1;
    return this.step(async () => {
      this.recording?.stop();
      this.recording = undefined;
    });
  }

  /** An empty source switches back to the class window. */
  switchWindow(source: object): void {
    this.recording?.followShare(Object.keys(source).length > 0);
  }

  closeRecordMic(flag: boolean): void {
    this.isTeacherMuted = flag;
    this.recording?.muteTeacher(flag);
  }

  async startSystemAudioLoopback(): Promise<void> {
    (await this.getEngine()).startSystemAudioLoopback();
  }

  async destroy(): Promise<void> {
    // The queue has to run empty first, so that a recording leaves its room before the engine is
    // destroyed.
    await this.stop();
    const { engine } = this;
    // Cleared before waiting, so that a later start creates a new engine instead of getting the
    // destroyed one.
    this.engine = undefined;
    (await engine)?.destroy();
  }

  private async record(
    recorded: RecordedClass,
    configuration: RecordingConfiguration,
    isStopped: () => boolean,
  ): Promise<void> {
    const engine = await this.getEngine();
    // Can be called while the start is still running. Its step then waits behind the start's step,
    // so `starting` has settled by the time it is awaited.
    const onEnded = (isReplaced: boolean) =>
      void this.step(async () => this.recordingEnded(await starting, isReplaced));
    const starting = Recording.start({ ...recorded, configuration, engine, onEnded });
    const recording = await starting;
    // The recording already runs but is not yet in `this.recording`, so the queued `stop` would
    // not find it. It has to be ended here.
    if (isStopped()) {
      recording.stop();
      throw new Error('stopped before it began');
    }
    recording.muteTeacher(this.isTeacherMuted);
    this.recording = recording;
  }

  /** An earlier one, whose last pieces are still being uploaded, doesn't end the next. */
  private recordingEnded(recording: Recording, isReplaced: boolean): void {
    if (this.recording !== recording) return;
    recording.stop();
    this.recording = undefined;
    if (!isReplaced) this.emit('brokenOff');
  }

  /** Created on first use, to keep the client's start fast. */
  private getEngine(): Promise<AvEngine> {
    // The promise is stored, not the engine, so that simultaneous callers share one creation. A
    // failed one is forgotten, and the next call tries again.
    this.engine ??= this.openEngine().catch((error) => {
      this.engine = undefined;
      throw error;
    });
    return this.engine;
  }

  private async openEngine(): Promise<AvEngine> {
    const engine = await createEngine(bridge);
    engine.on('onSystemAudioLoopbackError', (code) => {
      const type = LOOPBACK_RESULTS[code];
      if (type) this.emit('macAudio', { type });
    });
    return engine;
  }

  /**
   * The error is caught within the chain, so a failed action neither blocks the next ones nor
   * rejects the returned promise. An action must not await another step: that one would wait for
   * the action itself to end.
   */
  private step(action: () => Promise<void>): Promise<void> {
    this.steps = this.steps
      .then(action)
      .catch((error) => bridge.recordLog({ error: String(error) }, 'error'));
    return this.steps;
  }
}
