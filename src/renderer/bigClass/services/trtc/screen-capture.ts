import { shallowReactive } from 'vue';
import { bigClassIpc } from '@classroom/bridge';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import type { AvEngine, RenderParams, ScreenSource } from '@platform/av-engine';
import {
  VideoFillMode,
  VideoMirrorType,
  VideoRotation,
  VideoStreamType,
} from '@platform/av-engine/constants';
import { screenParams, type EncoderSettings } from './encoder-settings';

const THUMBNAIL = { width: 200, height: 120, icon: 20 };
const SUB = VideoStreamType.TRTCVideoStreamTypeSub;
/** A shared screen is shown whole. */
const WHOLE: RenderParams = {
  rotation: VideoRotation.TRTCVideoRotation0,
  fillMode: VideoFillMode.TRTCVideoFillMode_Fit,
  mirrorType: VideoMirrorType.TRTCVideoMirrorType_Disable,
};

interface ScreenEvents {
  'start-subStream-view': [userId: string];
  'stop-subStream-view': [userId: string];
  /** The user has chosen; one of the engine's `CAPTURED`. */
  'on-screen-capture-started': [surface: number];
  'on-screen-capture-cancelled': [];
  'on-screen-capture-paused': [reason: number];
  'on-screen-capture-resumed': [reason: number];
  'on-screen-capture-stopped': [reason: number];
  'show-screen-list': [sources: ScreenSource[]];
  /** Newer thumbnails are ready. */
  'screen-list-refreshed': [];
}

/** The own shared screen, and those of others. */
export class ScreenCapture extends TinyEventEmitter<ScreenEvents> {
  /** Off after `release`: this page captures no screen any more. */
  private screenCapture = true;
  private screenList: ScreenSource[] = [];
  /** "" while nothing is captured. */
  screenName = '';
  /** A source for the own share is being chosen in the browser's own picker. */
  isChoosingScreen = false;
  /** Of what is captured. */
  hasSound = false;
  /** That picker stands in the window, perhaps for a choice that was given up. */
  readonly picker = shallowReactive({ isOpen: false });
  /** Selected last; the user can still call it off in the browser's own picker. */
  private selected: Pick<ScreenSource, 'type' | 'sourceId' | 'sourceName'> | undefined;
  private systemAudioLoopback = false;

  constructor(
    private readonly engine: AvEngine,
    private readonly encoders: Readonly<EncoderSettings>,
  ) {
    super();
    engine.on('onUserSubStreamAvailable', (userId, available) =>
      this.emit(available ? 'start-subStream-view' : 'stop-subStream-view', userId),
    );
    engine.on('onScreenCaptureStarted', (surface, hasSound) => {
      this.isChoosingScreen = false;
      this.hasSound = hasSound;
      // Another source is captured from now on: the recording follows.
      bigClassIpc.switchWindow(this.selected);
      this.emit('on-screen-capture-started', surface);
    });
    engine.on('onScreenCaptureCancelled', () => {
      this.isChoosingScreen = false;
      this.emit('on-screen-capture-cancelled');
    });
    engine.on('onScreenPicker', (isOpen) => (this.picker.isOpen = isOpen));
    engine.on('onScreenSourcesRefreshed', () => this.emit('screen-list-refreshed'));
    engine.on('onScreenCapturePaused', (reason) => this.emit('on-screen-capture-paused', reason));
    engine.on('onScreenCaptureResumed', (reason) => this.emit('on-screen-capture-resumed', reason));
    engine.on('onScreenCaptureStopped', (reason) => this.emit('on-screen-capture-stopped', reason));
  }

  getScreenCaptureList(): ScreenSource[] {
    const { width, height, icon } = THUMBNAIL;
    return this.engine.getScreenCaptureSources(width, height, icon, icon);
  }

  /** Lists the sources: as the answer, or by "show-screen-list". */
  async onStartScreenCapture(isListWanted = false): Promise<ScreenSource[] | undefined> {
    if (!this.screenCapture) {
      this.screenName = '';
      this.stopScreenCapture();
      return undefined;
    }
    this.screenList = this.getScreenCaptureList();
    if (!this.screenName) this.engine.setSubStreamEncoderParam(screenParams(this.encoders));
    if (isListWanted) return this.screenList;
    this.emit('show-screen-list', this.screenList);
    return undefined;
  }

  /** False for a source that is not in the latest list. */
  onSelectScreenCapture(sourceId: string): boolean {
    const source = this.screenList.find((one) => one.sourceId === sourceId);
    if (!this.screenCapture || !source) return false;
    const { type, sourceName } = source;
    const whole = { left: 0, top: 0, right: 0, bottom: 0 };
    this.screenName = sourceName;
    this.selected = { type, sourceId, sourceName };
    this.isChoosingScreen = true;
    this.engine.selectScreenCaptureTarget(type, sourceId, sourceName, whole, true, true);
    this.startScreenCapture();
    return true;
  }

  private startScreenCapture(): void {
    this.engine.startScreenCapture(null, SUB, { ...screenParams(this.encoders), enableAdjustRes: true });
    this.systemAudioLoopback = true;
    this.engine.startSystemAudioLoopback();
  }

  stopScreenCapture(): void {
    this.engine.stopScreenCapture();
    this.screenName = '';
    this.isChoosingScreen = false;
    this.stopSystemAudioLoopback();
  }

  resumeScreenCapture(): void {
    this.engine.resumeScreenCapture();
  }

  private stopSystemAudioLoopback(): void {
    this.systemAudioLoopback = false;
    this.engine.stopSystemAudioLoopback();
  }

  startRemoteSubStreamView(userId: string, view: HTMLElement): void {
    this.engine.startRemoteView(userId, view, SUB);
  }

  setRemoteSubStreamViewFillMode(userId: string): void {
    this.engine.setRemoteRenderParams(userId, SUB, WHOLE);
  }

  /** The own share, and its sound, go on. */
  stopRemoteSubStreamView(userId: string): void {
    this.engine.stopRemoteView(userId, SUB);
    if (!this.screenName) this.stopSystemAudioLoopback();
  }

  release(): void {
    if (this.screenCapture) this.engine.stopScreenCapture();
    if (this.systemAudioLoopback) this.stopSystemAudioLoopback();
    this.screenCapture = false;
    this.screenName = '';
  }
}
