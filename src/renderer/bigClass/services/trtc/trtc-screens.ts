import { bigClassIpc } from '@classroom/bridge';
import type { RenderParams, ScreenSource } from '@platform/av-engine';
import {
  VideoFillMode,
  VideoMirrorType,
  VideoRotation,
  VideoStreamType,
} from '@platform/av-engine/constants';
import { screenParams } from './encoder-settings';
import { TrtcDevices } from './trtc-devices';

const THUMBNAIL = { width: 200, height: 120, icon: 20 };
const SUB = VideoStreamType.TRTCVideoStreamTypeSub;
/** A shared screen is shown whole. */
const WHOLE: RenderParams = {
  rotation: VideoRotation.TRTCVideoRotation0,
  fillMode: VideoFillMode.TRTCVideoFillMode_Fit,
  mirrorType: VideoMirrorType.TRTCVideoMirrorType_Disable,
};

/** The own shared screen, and those of others. */
export class TrtcScreens extends TrtcDevices {
  /** Off after `release`: this page captures no screen any more. */
  protected screenCapture = true;
  protected screenList: ScreenSource[] = [];
  /** "" while nothing is captured. */
  screenName = '';
  /** The browser's own picker is open in the window. */
  isChoosingScreen = false;
  /** Selected last; the user can still call it off in the browser's own picker. */
  private selected: Pick<ScreenSource, 'type' | 'sourceId' | 'sourceName'> | undefined;
  protected systemAudioLoopback = false;

  getScreenCaptureList(): ScreenSource[] {
    const { width, height, icon } = THUMBNAIL;
    return this.rtcCloud.getScreenCaptureSources(width, height, icon, icon);
  }

  /** Lists the sources: as the answer, or by "show-screen-list". */
  async onStartScreenCapture(isListWanted = false): Promise<ScreenSource[] | undefined> {
    if (!this.screenCapture) {
      this.screenName = '';
      this.stopScreenCapture();
      return undefined;
    }
    this.screenList = this.getScreenCaptureList();
    if (!this.screenName) this.rtcCloud.setSubStreamEncoderParam(screenParams(this.encoders));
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
    this.rtcCloud.selectScreenCaptureTarget(type, sourceId, sourceName, whole, true, true);
    this.startScreenCapture();
    return true;
  }

  /** Another source is captured from now on: the recording follows. */
  protected screenCaptureStarted(surface: number): void {
    this.isChoosingScreen = false;
    bigClassIpc.switchWindow(this.selected);
    this.emit('on-screen-capture-started', surface);
  }

  protected screenCaptureCancelled(): void {
    this.isChoosingScreen = false;
    this.emit('on-screen-capture-cancelled');
  }

  startScreenCapture(): void {
    this.rtcCloud.startScreenCapture(null, SUB, { ...screenParams(this.encoders), enableAdjustRes: true });
    this.startSystemAudioLoopback();
  }

  stopScreenCapture(): void {
    this.rtcCloud.stopScreenCapture();
    this.screenName = '';
    this.isChoosingScreen = false;
    this.stopSystemAudioLoopback();
  }

  pauseScreenCapture(): void {
    this.rtcCloud.pauseScreenCapture();
  }

  resumeScreenCapture(): void {
    this.rtcCloud.resumeScreenCapture();
  }

  startSystemAudioLoopback(): void {
    this.systemAudioLoopback = true;
    this.rtcCloud.startSystemAudioLoopback();
  }

  stopSystemAudioLoopback(): void {
    this.systemAudioLoopback = false;
    this.rtcCloud.stopSystemAudioLoopback();
  }

  startRemoteSubStreamView(userId: string, view: HTMLElement): void {
    this.rtcCloud.startRemoteView(userId, view, SUB);
  }

  setRemoteSubStreamViewFillMode(userId: string): void {
    this.rtcCloud.setRemoteRenderParams(userId, SUB, WHOLE);
  }

  /** The own share, and its sound, go on. */
  stopRemoteSubStreamView(userId: string): void {
    this.rtcCloud.stopRemoteView(userId, SUB);
    if (!this.screenName) this.stopSystemAudioLoopback();
  }

  sendCustomCmdMsg(cmdId: number, text: string): boolean {
    return this.rtcCloud.sendCustomCmdMsg(cmdId, text, true, true);
  }
}
