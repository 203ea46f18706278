import { AppScene, AudioQuality, RoleType, VideoStreamType } from './constants';
import type * as contract from './contract';
import { createParts, type EngineOptions } from './parts';

const asPercent = (volume: number) => Math.min(100, Math.max(0, Number(volume) || 0));

/** The engine on the browser's own WebRTC. What a cloud would decide on its servers is accepted and has no effect. */
export class LocalAvEngine implements contract.AvEngine {
  private readonly parts;

  constructor(options: EngineOptions) {
    this.parts = createParts(options);
  }

  on<Name extends keyof contract.AvEngineEvents>(name: Name, listener: contract.EngineListener<Name>): void {
    this.parts.events.on(name, listener);
  }

  off<Name extends keyof contract.AvEngineEvents>(name: Name, listener: contract.EngineListener<Name>): void {
    this.parts.events.off(name, listener);
  }

  setDefaultStreamRecvMode(audio: boolean): void {
    this.parts.wishes.setReceiveSound(audio);
  }

  enterRoom(params: contract.RoomParams, scene: AppScene): void {
    const { sdkAppId, roomId, userId, userSig } = params;
    const role = params.role ?? RoleType.TRTCRoleAnchor;
    this.parts.setOwnUser(userId);
    this.parts.outgoing.setAllowed(role !== RoleType.TRTCRoleAudience);
    void this.parts.room.enter({ appId: Number(sdkAppId), roomId, userId, userSig, scene, role });
  }

  exitRoom(): void {
    this.parts.room.exit();
  }

  switchRole(role: RoleType): void {
    this.parts.room.switchRole(role);
  }

  setNetworkQosParam(): void {}
  setLogCompressEnabled(): void {}
  setConsoleEnabled(): void {}
  setRenderMode(): void {}

  callExperimentalAPI(text: string): void {
    const { api, params } = JSON.parse(text);
    const enabled = Boolean(params?.enable);
    const { microphone } = this.parts;
    if (api === 'enableAudioANS') microphone.setProcessing({ noiseSuppression: enabled });
    else if (api === 'enableAudioAGC') microphone.setProcessing({ autoGainControl: enabled });
    else if (api === 'enableAudioAEC') microphone.setProcessing({ echoCancellation: enabled });
  }

  destroy(): void {
    this.parts.destroy();
  }

  startLocalPreview(view: HTMLElement | null): void {
    this.parts.localViews.start('preview', view);
  }

  stopLocalPreview(): void {
    this.parts.localViews.stop('preview');
  }

  startRemoteView(
    userId: string,
    view: HTMLElement | null,
    streamType = VideoStreamType.TRTCVideoStreamTypeBig,
  ): void {
    this.parts.views.start(userId, view, streamType);
  }

  stopRemoteView(userId: string, streamType = VideoStreamType.TRTCVideoStreamTypeBig): void {
    this.parts.views.stop(userId, streamType);
  }

  setRemoteVideoStreamType(userId: string, streamType: VideoStreamType): void {
    this.parts.views.setStreamType(userId, streamType);
  }

  setLocalRenderParams(params: contract.RenderParams): void {
    this.parts.localViews.setParams(params);
  }

  setRemoteRenderParams(userId: string, streamType: VideoStreamType, params: contract.RenderParams): void {
    this.parts.views.setParams(userId, streamType, params);
  }

  setVideoEncoderMirror(mirrored: boolean): void {
    this.parts.effects.setMirrored(mirrored);
  }

  setVideoEncoderParam(params: contract.VideoEncoderParams): void {
    this.parts.publisher.setEncoder('video', params);
  }

  setSubStreamEncoderParam(params: contract.VideoEncoderParams): void {
    this.parts.publisher.setEncoder('sub', params);
  }

  enableSmallVideoStream(flag: boolean, params: contract.VideoEncoderParams): void {
    if (flag) this.parts.publisher.setEncoder('small', params);
  }

  setBeautyStyle(_style: number, smoothing: number, whitening: number, ruddiness = 0): void {
    this.parts.effects.setBeauty({ smoothing, whitening, ruddiness });
  }

  setEnableRenderFrame(flag: boolean): void {
    this.parts.views.setDrawing(flag);
    this.parts.localViews.setDrawing(flag);
  }

  startLocalAudio(quality = AudioQuality.TRTCAudioQualityDefault): void {
    this.parts.publisher.setAudioQuality(quality);
    this.parts.microphone.open('room', quality);
  }

  stopLocalAudio(): void {
    this.parts.microphone.close('room');
  }

  muteLocalAudio(muted: boolean): void {
    this.parts.own.muted = muted;
    this.parts.soundChanged();
  }

  setAudioCaptureVolume(volume: number): void {
    this.parts.microphone.setVolumes({ capture: asPercent(volume) });
  }

  setAudioPlayoutVolume(volume: number): void {
    this.parts.loudspeakers.setVolumes({ playout: asPercent(volume) });
  }

  muteRemoteAudio(userId: string, muted: boolean): void {
    this.parts.wishes.mute(userId, muted);
  }

  enableAudioVolumeEvaluation(interval: number): void {
    this.parts.volumes.setInterval(interval);
  }

  stopAllAudioEffects(): void {}

  startSystemAudioLoopback(): void {
    this.parts.setComputerSound(true);
    this.parts.events.emitLater('onSystemAudioLoopbackError', 0);
  }

  stopSystemAudioLoopback(): void {
    this.parts.setComputerSound(false);
  }

  getCameraDevicesList(): contract.DeviceRecord[] {
    return this.parts.devices.list('camera');
  }

  getMicDevicesList(): contract.DeviceRecord[] {
    return this.parts.devices.list('microphone');
  }

  getSpeakerDevicesList(): contract.DeviceRecord[] {
    return this.parts.devices.list('speaker');
  }

  getCurrentCameraDevice(): contract.DeviceRecord {
    return this.parts.devices.current('camera');
  }

  getCurrentMicDevice(): contract.DeviceRecord {
    return this.parts.devices.current('microphone');
  }

  getCurrentSpeakerDevice(): contract.DeviceRecord {
    return this.parts.devices.current('speaker');
  }

  setCurrentCameraDevice(deviceId: string): void {
    if (this.parts.devices.choose('camera', deviceId)) this.parts.camera.deviceChanged();
  }

  setCurrentMicDevice(deviceId: string): void {
    if (this.parts.devices.choose('microphone', deviceId)) this.parts.microphone.deviceChanged();
  }

  setCurrentSpeakerDevice(deviceId: string): void {
    if (this.parts.devices.choose('speaker', deviceId)) this.parts.loudspeakers.deviceChanged();
  }

  getCurrentMicDeviceVolume(): number {
    return this.parts.microphone.volume;
  }

  setCurrentMicDeviceVolume(volume: number): void {
    this.parts.microphone.setVolumes({ device: asPercent(volume) });
  }

  getCurrentSpeakerVolume(): number {
    return this.parts.loudspeakers.volume;
  }

  setCurrentSpeakerVolume(volume: number): void {
    this.parts.loudspeakers.setVolumes({ device: asPercent(volume) });
  }

  startCameraDeviceTest(view: HTMLElement): void {
    this.parts.localViews.start('test', view);
  }

  stopCameraDeviceTest(): void {
    this.parts.localViews.stop('test');
  }

  startMicDeviceTest(interval: number): void {
    this.parts.soundTests.startMicrophone(interval);
  }

  stopMicDeviceTest(): void {
    this.parts.soundTests.stopMicrophone();
  }

  startSpeakerDeviceTest(path: string): void {
    void this.parts.soundTests.startSpeaker(this.parts.fileUrl(path));
  }

  stopSpeakerDeviceTest(): void {
    this.parts.soundTests.stopSpeaker();
  }

  getScreenCaptureSources(
    thumbWidth: number,
    thumbHeight: number,
    iconWidth = 0,
    iconHeight = 0,
  ): contract.ScreenSource[] {
    return this.parts.sources.list([thumbWidth, thumbHeight], [iconWidth, iconHeight]);
  }

  selectScreenCaptureTarget(type: number): void {
    this.parts.screen.selectTarget(type);
  }

  startScreenCapture(
    view: HTMLElement | null,
    streamType: VideoStreamType,
    params?: contract.VideoEncoderParams,
  ): void {
    const { publisher, screen, screenView } = this.parts;
    publisher.setScreenType(streamType);
    if (params) publisher.setScreenEncoder(params);
    screenView.start(view);
    void screen.start();
  }

  stopScreenCapture(): void {
    this.parts.screen.stop();
  }

  pauseScreenCapture(): void {
    this.parts.screen.pause();
  }

  resumeScreenCapture(): void {
    this.parts.screen.resume();
  }

  /** 0 would mean "no command" to the receivers. */
  sendCustomCmdMsg(cmdId: number, text: string): void {
    if (cmdId > 0) this.parts.room.request('command', { cmdId, text });
  }

  startPublishing(): void {}

  setMixTranscodingConfig(): void {
    this.parts.events.emitLater('onSetMixTranscodingConfig', 0, '');
  }

  initPluginManager(): void {}

  destroyPluginManager(): void {
    this.parts.effects.plugins.clear();
  }

  addPlugin({ id }: { id: string }): void {
    this.parts.effects.plugins.add(id);
  }

  removePlugin(id: string): void {
    this.parts.effects.plugins.remove(id);
  }

  getPluginList(): contract.EnginePlugin[] {
    return this.parts.effects.plugins.list();
  }

  setPluginCallback(callback: contract.PluginCallback): void {
    this.parts.effects.plugins.setCallback(callback);
  }
}
