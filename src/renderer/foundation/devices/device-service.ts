/*
 * Stands between the audio and video engine and whoever lets the user choose or test a device.
 * Engine events are passed on under the service's own names, while choices go to the engine first
 * and are then announced as a new try. The tests share the engine's playout volume, which they
 * switch between 0 and 100, so the order of their calls matters. Mirroring is kept in one set of
 * render parameters, sent again as a whole whenever it changes.
 */
import type { AvEngine, DeviceChange, DeviceKind, RenderParams } from '@platform/av-engine';
import { VideoFillMode, VideoMirrorType, VideoRotation } from '@platform/av-engine/constants';
import { SystemInfo } from '../settings';
import { TinyEventEmitter } from '../utilities/emitter';

export interface DeviceEvents {
  /** Errors and warnings; codes are negative or positive. */
  onError: [code: number];
  onDeviceChange: [kind: DeviceKind, change: DeviceChange];
  /** Another device was chosen, or the same is tried again or works: why it failed before counts no more. */
  onDeviceTried: [kind: DeviceKind];
  'test-mic-volume': [volume: number];
  'test-speaker-volume': [volume: number];
}

interface DeviceOptions {
  /** Whether the user wants the own picture as in a mirror, here and for the others. */
  isMirrored(): boolean;
  /** Told before the microphone is taken. */
  onMicrophoneChosen?(deviceId: string): void;
}

/** Cameras, microphones and loudspeakers: choice and tests. */
export class DeviceService extends TinyEventEmitter<DeviceEvents> {
  /**
   * The engine gets this same object each time; only `mirrorType` changes. Until
   * `setLocalViewMirror` is called, the own picture is mirrored.
   */
  private readonly localRenderParams: RenderParams = {
    rotation: VideoRotation.TRTCVideoRotation0,
    fillMode: VideoFillMode.TRTCVideoFillMode_Fill,
    mirrorType: VideoMirrorType.TRTCVideoMirrorType_Enable,
  };

  constructor(
    private readonly engine: AvEngine,
    private readonly options: DeviceOptions,
  ) {
    super();
    const tellError = (code: number) => this.emit('onError', code);
    engine.on('onError', tellError);
    engine.on('onWarning', tellError);
    engine.on('onDeviceChange', (_deviceId, kind, change) => this.emit('onDeviceChange', kind, change));
    // A device that opens counts as tried, just like one that was chosen: listeners can drop an
    // earlier failure in both cases.
    engine.on('onDeviceOpened', (kind) => this.emit('onDeviceTried', kind));
    engine.on('onTestMicVolume', (volume) => this.emit('test-mic-volume', volume));
    engine.on('onTestSpeakerVolume', (volume) => this.emit('test-speaker-volume', volume));
  }

  /**
   * Arrow functions in fields keep their `this` when they are handed on alone; the methods further
   * down must be called on the service.
   */
  getCameraDevicesList = () => this.engine.getCameraDevicesList();
  getCurrentCameraDevice = () => this.engine.getCurrentCameraDevice();
  getMicDevicesList = () => this.engine.getMicDevicesList();
  getCurrentMicDevice = () => this.engine.getCurrentMicDevice();
  getCurrentMicDeviceVolume = () => this.engine.getCurrentMicDeviceVolume();
  getSpeakerDevicesList = () => this.engine.getSpeakerDevicesList();
  getCurrentSpeakerDevice = () => this.engine.getCurrentSpeakerDevice();
  getCurrentSpeakerVolume = () => this.engine.getCurrentSpeakerVolume();
  setCurrentSpeakerVolume = (volume: number) => this.engine.setCurrentSpeakerVolume(volume);

  setCurrentCameraDevice = (deviceId: string): void => {
    this.engine.setCurrentCameraDevice(deviceId);
    this.emit('onDeviceTried', 'camera');
  };
  setCurrentMicDevice = (deviceId: string): void => {
    this.options.onMicrophoneChosen?.(deviceId);
    this.engine.setCurrentMicDevice(deviceId);
    this.emit('onDeviceTried', 'microphone');
  };
  setCurrentSpeakerDevice = (deviceId: string): void => {
    this.engine.setCurrentSpeakerDevice(deviceId);
    this.emit('onDeviceTried', 'speaker');
  };

  /**
   * Playout is silenced for as long as the microphone is tested; `stopMicDeviceTest` puts it back
   * to 100.
   */
  startMicDeviceTest(intervalMs: number): void {
    this.engine.startMicDeviceTest(intervalMs);
    this.engine.setAudioPlayoutVolume(0);
  }

  stopMicDeviceTest(): void {
    this.engine.stopMicDeviceTest();
    this.engine.setAudioPlayoutVolume(100);
  }

  startSpeakerDeviceTest(filePath: string): void {
    // A microphone test may have left the volume at 0. On a Mac that test isn't stopped here, so
    // nothing else would raise it.
    this.engine.setAudioPlayoutVolume(100);
    if (!SystemInfo.isMac()) this.stopMicDeviceTest();
    this.engine.startSpeakerDeviceTest(filePath);
  }

  stopSpeakerDeviceTest(): void {
    // Silent only for a moment: `stopMicDeviceTest` sets the volume to 100 again, which is where
    // it stays.
    this.engine.setAudioPlayoutVolume(0);
    this.stopMicDeviceTest();
    this.engine.stopSpeakerDeviceTest();
  }

  startCameraDeviceTest(view: HTMLElement): void {
    this.engine.startCameraDeviceTest(view);
    // Has to follow the start, because a picture that starts has the engine's own mirroring.
    this.applyMirror();
  }

  stopCameraDeviceTest(): void {
    this.engine.stopCameraDeviceTest();
  }

  setLocalViewMirror(isMirrored: boolean): void {
    const { TRTCVideoMirrorType_Enable: on, TRTCVideoMirrorType_Disable: off } = VideoMirrorType;
    this.localRenderParams.mirrorType = isMirrored ? on : off;
    this.setLocalViewFillMode();
  }

  /** Also after each start of the own picture: it begins with the engine's own way to show it. */
  setLocalViewFillMode(): void {
    this.engine.setLocalRenderParams(this.localRenderParams);
  }

  setVideoEncoderMirror(isMirrored: boolean): void {
    this.engine.setVideoEncoderMirror(isMirrored);
  }

  /**
   * Without an argument the user's wish is asked for anew at each call. Both sides get the same
   * value, so the own picture and what the others see agree.
   */
  applyMirror(isMirrored = this.options.isMirrored()): void {
    this.setLocalViewMirror(isMirrored);
    this.setVideoEncoderMirror(isMirrored);
  }
}
