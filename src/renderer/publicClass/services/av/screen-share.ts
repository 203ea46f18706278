import { WINDOW_TITLES } from '@common/pages';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import type { AvEngine, ScreenSource } from '@platform/av-engine';
import { CAPTURE_STOPPED, CAPTURED, VideoStreamType } from '@platform/av-engine/constants';
import { shallowReactive } from 'vue';
import type { ScreenShare, ScreenShareEvents, ScreenShareState } from '../contract';
import { screenParams } from './encoders';

const THUMBNAIL = { width: 200, height: 120, icon: 80 };
/** The user has closed the browser's picker. */
const NEVER_BEGAN = 2;
/** The share was ended, as by the browser's own button, and nothing takes its place in the viewers' picture. */
const ALONE = 3;

/** The own shared screen: chosen in the room, then in the browser's picker, and only then seen by others. */
export class LiveScreenShare extends TinyEventEmitter<ScreenShareEvents> implements ScreenShare {
  readonly current = shallowReactive<ScreenShareState>({ state: 'none' });
  readonly picture = document.createElement('div');
  /** Chosen in the room, until it is captured or given up. */
  private next: ScreenSource | undefined;

  constructor(
    private readonly engine: AvEngine,
    private readonly definition: () => number,
  ) {
    super();
    this.picture.style.height = '100%';
    engine.on('onScreenCaptureStarted', (surface, hasSound) => {
      const type = surface === CAPTURED.screen ? CAPTURED.screen : CAPTURED.window;
      // The picker lists everything once more: a window may have become a screen.
      const { next } = this;
      const source = next?.type === type ? next : undefined;
      this.next = undefined;
      Object.assign(this.current, { state: 'started', type, source, hasSound } satisfies ScreenShareState);
      this.emit('started', next === undefined);
    });
    engine.on('onScreenSourcesRefreshed', () => this.emit('sourcesRefreshed'));
    engine.on('onScreenCaptureCancelled', () => {
      this.next = undefined;
      if (this.current.state === 'chosen') this.end(NEVER_BEGAN);
      this.emit('cancelled');
    });
    engine.on('onScreenCapturePaused', (reason) => {
      this.current.state = 'paused';
      this.emit('paused', reason);
    });
    engine.on('onScreenCaptureResumed', () => {
      this.current.state = 'started';
      this.emit('resumed');
    });
    // A share that `stop` has ended is over before the engine's event, and the next one may be chosen by then.
    engine.on('onScreenCaptureStopped', (reason) => {
      if (this.current.state !== 'chosen') this.end(reason === CAPTURE_STOPPED.byClient ? ALONE : reason);
    });
  }

  getSources(): ScreenSource[] {
    const { width, height, icon } = THUMBNAIL;
    return this.engine
      .getScreenCaptureSources(width, height, icon, icon)
      .filter(({ sourceName }) => !sourceName.startsWith(WINDOW_TITLES.publicClass));
  }

  choose(source: ScreenSource): void {
    const { type, sourceId, sourceName } = source;
    const whole = { left: 0, top: 0, right: 0, bottom: 0 };
    const params = screenParams(this.definition());
    // While a share runs, its source changes in place: for the others it goes on.
    if (this.current.state === 'none') this.current.state = 'chosen';
    this.next = source;
    this.engine.setSubStreamEncoderParam(params);
    this.engine.selectScreenCaptureTarget(type, sourceId, sourceName, whole, true, false, params);
    this.engine.startScreenCapture(this.picture, VideoStreamType.TRTCVideoStreamTypeSub, params);
  }

  get isStarting(): boolean {
    return this.next !== undefined;
  }

  callOff(): void {
    this.next = undefined;
    // The engine can't give up a new source alone: a share that runs ends with what is shown instead.
    if (this.current.state === 'chosen') this.stop();
  }

  stop(isReplaced = true): void {
    if (this.current.state === 'none') return;
    this.engine.stopScreenCapture();
    this.end(isReplaced ? CAPTURE_STOPPED.byClient : ALONE);
  }

  /** The engine tells of each stop, also of one that was asked for here. */
  private end(reason: number): void {
    if (this.current.state === 'none') return;
    this.next = undefined;
    this.current.state = 'none';
    this.current.source = undefined;
    this.engine.stopSystemAudioLoopback();
    this.emit('stopped', reason);
  }
}
