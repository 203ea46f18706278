/*
 * Wraps the engine's device calls and adds what has to happen along with them: playout volume
 * around the tests, mirroring of the own picture, and sound processing after the microphone
 * starts. The subclass TrtcScreens builds on it and shares its engine and encoder values. Starting
 * the microphone leads through handleAECConfig to either the user's stored choice or the lesson's
 * requests, and both end as JSON in callExperimentalApi.
 */
import { bigClassIpc, type EchoCancellation } from '@classroom/bridge';
import { bigClassKpiReport } from '@foundation/reports';
import { SystemInfo } from '@foundation/settings';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import type { AvEngine, RenderParams } from '@platform/av-engine';
import { AudioQuality, VideoFillMode, VideoMirrorType, VideoRotation } from '@platform/av-engine/constants';
import {
  FULL_PROCESSING,
  processingRequests,
  storedProcessing,
  storeProcessing,
  type AudioRequests,
} from './audio-processing';
import { DEFAULT_ENCODERS } from './encoder-settings';
import type { TrtcEvents } from './trtc-events';
import { isMirrored } from './video-settings';

/** Cameras, microphones and loudspeakers: choice, tests, and how their sound is treated. */
export class TrtcDevices extends TinyEventEmitter<TrtcEvents> {
  /**
   * This is the shared default object itself, not a copy: a subclass with other values has to
   * assign a new object instead of writing into this one.
   */
  protected encoders = DEFAULT_ENCODERS;
  /**
   * Sent when the user has stored no choice of his own; while undefined, nothing is sent.
   */
  protected audio3AConf: AudioRequests | undefined;
  protected localRenderParams: RenderParams = {
    rotation: VideoRotation.TRTCVideoRotation0,
    fillMode: VideoFillMode.TRTCVideoFillMode_Fill,
    mirrorType: VideoMirrorType.TRTCVideoMirrorType_Enable,
  };

  testMicVolume = 0;
  testSpeakerVolume = 0;

  constructor(readonly rtcCloud: AvEngine) {
    super();
  }

  /**
   * These are arrow functions held in fields, so they still reach rtcCloud when handed on as bare
   * callbacks.
   */
  getCameraDevicesList = () => this.rtcCloud.getCameraDevicesList();
  getCurrentCameraDevice = () => this.rtcCloud.getCurrentCameraDevice();
  setCurrentCameraDevice = (deviceId: string) => this.rtcCloud.setCurrentCameraDevice(deviceId);
  getMicDevicesList = () => this.rtcCloud.getMicDevicesList();
  getCurrentMicDevice = () => this.rtcCloud.getCurrentMicDevice();
  getCurrentMicDeviceVolume = () => this.rtcCloud.getCurrentMicDeviceVolume();
  getSpeakerDevicesList = () => this.rtcCloud.getSpeakerDevicesList();
  getCurrentSpeakerDevice = () => this.rtcCloud.getCurrentSpeakerDevice();
  getCurrentSpeakerVolume = () => this.rtcCloud.getCurrentSpeakerVolume();
  setCurrentSpeakerDevice = (deviceId: string) => this.rtcCloud.setCurrentSpeakerDevice(deviceId);
  setCurrentSpeakerVolume = (volume: number) => this.rtcCloud.setCurrentSpeakerVolume(volume);

  /** The recording listens to the same microphone. */
  setCurrentMicDevice(deviceId: string): void {
    bigClassIpc.setCurrentMicDevice(deviceId);
    this.rtcCloud.setCurrentMicDevice(deviceId);
  }

  /**
   * Playout is silenced for the length of the test; stopMicDeviceTest puts it back to 100, so the
   * two belong together.
   */
  startMicDeviceTest(intervalMs: number): void {
    this.rtcCloud.startMicDeviceTest(intervalMs);
    this.rtcCloud.setAudioPlayoutVolume(0);
  }

  stopMicDeviceTest(): void {
    this.rtcCloud.stopMicDeviceTest();
    this.rtcCloud.setAudioPlayoutVolume(100);
  }

  startSpeakerDeviceTest(filePath: string): void {
    // A microphone test may have left playout at 0. It is raised here because a Mac skips
    // stopMicDeviceTest, which would otherwise do it.
    this.rtcCloud.setAudioPlayoutVolume(100);
    if (!SystemInfo.isMac()) this.stopMicDeviceTest();
    this.rtcCloud.startSpeakerDeviceTest(filePath);
  }

  stopSpeakerDeviceTest(): void {
    this.rtcCloud.setAudioPlayoutVolume(0);
    // Also puts the playout volume back to 100, so the 0 above lasts only until this call.
    this.stopMicDeviceTest();
    this.rtcCloud.stopSpeakerDeviceTest();
  }

  startCameraDeviceTest(view: HTMLElement): void {
    this.rtcCloud.startCameraDeviceTest(view);
    this.applyMirror();
  }

  stopCameraDeviceTest(): void {
    this.rtcCloud.stopCameraDeviceTest();
  }

  setLocalViewMirror(isMirrored: boolean): void {
    const { TRTCVideoMirrorType_Enable: on, TRTCVideoMirrorType_Disable: off } = VideoMirrorType;
    // The parameter hides the imported isMirrored function here. Only the mirror type changes;
    // rotation and fill mode stay in the kept object and are sent again with it.
    this.localRenderParams.mirrorType = isMirrored ? on : off;
    this.rtcCloud.setLocalRenderParams(this.localRenderParams);
  }

  setVideoEncoderMirror(isMirrored: boolean): void {
    this.rtcCloud.setVideoEncoderMirror(isMirrored);
  }

  /** As the user chose in the camera's settings. */
  protected applyMirror(): void {
    this.setLocalViewMirror(isMirrored());
    this.setVideoEncoderMirror(isMirrored());
  }

  /**
   * The order matters: handleAECConfig may start the sound once more at another quality, and that
   * later start has to win.
   */
  startLocalAudio(): void {
    this.rtcCloud.startLocalAudio(this.encoders.audioQuality);
    this.handleAECConfig();
  }

  stopLocalAudio(): void {
    this.rtcCloud.stopLocalAudio();
  }

  /* Noise, gain and echo */

  /** After each start of the microphone. */
  private handleAECConfig(): void {
    const stored = storedProcessing();
    if (!stored) {
      this.send3AConf(this.audio3AConf);
      return;
    }
    const { enable, level } = stored;
    const report_content = `enable: ${enable}, level:${level}`;
    bigClassKpiReport({ api_msg: '降噪开关', report_content }, { kpi_key: 'init' });
    this.applyProcessing(stored);
  }

  setAECConfig(config: EchoCancellation): void {
    // Stored first, then applied at once; applying also starts the microphone if it was off.
    storeProcessing(config);
    this.applyProcessing(config);
  }

  /**
   * The user's own choice comes first, then the echo cancellation part of the lesson's requests,
   * then null.
   */
  getAECConfig(): EchoCancellation | null {
    return storedProcessing() ?? (this.audio3AConf?.AEC?.params as EchoCancellation | undefined) ?? null;
  }

  /** Everything but full processing sounds best at the quality for music. */
  private applyProcessing({ enable, level }: EchoCancellation): void {
    // Enable 1 with level 100 keeps the lesson's quality; 1 with 60, or 0 with 100, switches to
    // music.
    const isFull = enable === 1 && level === FULL_PROCESSING;
    // Goes straight to the engine: this class's own startLocalAudio would call handleAECConfig,
    // which leads back here without end.
    this.rtcCloud.startLocalAudio(isFull ? this.encoders.audioQuality : AudioQuality.TRTCAudioQualityMusic);
    this.send3AConf(processingRequests(enable, level));
  }

  private send3AConf(requests: AudioRequests = {}): void {
    for (const request of Object.values(requests)) this.callExperimentalApi(request);
  }

  protected callExperimentalApi(request: object): void {
    this.rtcCloud.callExperimentalAPI(JSON.stringify(request));
  }
}
