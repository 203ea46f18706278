/*
 * Offers the whole engine contract as one class, but does little itself: nearly every method
 * passes its call to one of the modules that the constructor creates. What remains here is
 * translation, such as default values, limits for volumes, and the order in which several modules
 * are told. Results reach the caller as events from the shared `events` module, not as return
 * values, apart from queries that are answered from state already held. Methods with an empty body
 * accept settings that have no effect in this engine.
 */
import { AppScene, AudioQuality, RoleType, VideoStreamType } from './constants';
import type * as contract from './contract';
import { createModules, type EngineOptions } from './modules';
import { isAllowedCommand } from './wire';

/**
 * Limits to 0 to 100 and turns what is no number into 0: 130 gives 100, -5 gives 0, "50" gives 50
 * and undefined gives 0.
 */
const asPercent = (volume: number) => Math.min(100, Math.max(0, Number(volume) || 0));

/** The engine on the browser's own media functions. Settings for a cloud's servers have no effect. */
export class LocalAvEngine implements contract.AvEngine {
  private readonly modules;

  constructor(options: EngineOptions) {
    this.modules = createModules(options);
  }

  on<Name extends keyof contract.AvEngineEvents>(name: Name, listener: contract.EngineListener<Name>): void {
    this.modules.events.on(name, listener);
  }

  off<Name extends keyof contract.AvEngineEvents>(name: Name, listener: contract.EngineListener<Name>): void {
    this.modules.events.off(name, listener);
  }

  /**
   * Only the sound flag is taken; the contract's second flag, for pictures, has no effect here.
   */
  setDefaultStreamRecvMode(audio: boolean): void {
    this.modules.room.subscribeSound(audio);
  }

  enterRoom(params: contract.RoomParams, scene: AppScene): void {
    const { sdkAppId, roomId, userId, userSig, returns } = params;
    const role = params.role ?? RoleType.TRTCRoleAnchor;
    // User and role are set before the entry, so they are in place for whatever the entry sets
    // off.
    this.modules.setOwnUser(userId);
    this.modules.own.role = role;
    // `returns` is handed over beside the entry's own data. The application id may also arrive as
    // text and is made a number.
    this.modules.room.enter({ appId: Number(sdkAppId), roomId, userId, userSig, scene, role }, returns);
    this.modules.figures.start();
  }

  exitRoom(): void {
    this.modules.figures.stop();
    this.modules.room.exit();
  }

  switchRole(role: RoleType): void {
    // Changed at once, without waiting for the room's answer. `sendCustomCmdMsg` reads this value,
    // so a new audience member can't send from this moment on.
    this.modules.own.role = role;
    this.modules.room.setRole(role);
  }

  setNetworkQosParam(): void {}
  setLogCompressEnabled(): void {}
  setConsoleEnabled(): void {}
  setRenderMode(): void {}

  callExperimentalAPI(text: string): void {
    // Text that is not valid JSON throws here; only unknown `api` names are passed over quietly.
    const { api, params } = JSON.parse(text);
    // The detour through a number makes "0" count as off, which `Boolean` alone would take as
    // true. A missing value becomes NaN and so is off, too.
    const enabled = Boolean(Number(params?.enable));
    const { microphone } = this.modules;
    if (api === 'enableAudioANS') microphone.setProcessing({ noiseSuppression: enabled });
    else if (api === 'enableAudioAGC') microphone.setProcessing({ autoGainControl: enabled });
    else if (api === 'enableAudioAEC') microphone.setProcessing({ echoCancellation: enabled });
  }

  destroy(): void {
    this.modules.destroy();
  }

  startLocalPreview(view: HTMLElement | null): void {
    // The preview and the camera test share `localViews` under two names, so each is started and
    // stopped by its own.
    this.modules.localViews.start('preview', view);
  }

  stopLocalPreview(): void {
    this.modules.localViews.stop('preview');
  }

  startRemoteView(
    userId: string,
    view: HTMLElement | null,
    streamType = VideoStreamType.TRTCVideoStreamTypeBig,
  ): void {
    this.modules.views.start(userId, view, streamType);
  }

  stopRemoteView(userId: string, streamType = VideoStreamType.TRTCVideoStreamTypeBig): void {
    this.modules.views.stop(userId, streamType);
  }

  getRemoteTrack(userId: string, kind: 'audio' | 'sub'): MediaStreamTrack | undefined {
    return this.modules.room.track(userId, kind);
  }

  async getReceivedPackets(userId: string): Promise<number | undefined> {
    // A room without this function gives undefined, which the contract allows where the
    // connections are the cloud's.
    return this.modules.room.receivedPackets?.(userId);
  }

  setRemoteVideoStreamType(userId: string, streamType: VideoStreamType): void {
    this.modules.views.setStreamType(userId, streamType);
  }

  setLocalRenderParams(params: contract.RenderParams): void {
    this.modules.localViews.setParams(params);
  }

  setRemoteRenderParams(userId: string, streamType: VideoStreamType, params: contract.RenderParams): void {
    this.modules.views.setParams(userId, streamType, params);
  }

  setVideoEncoderMirror(mirrored: boolean): void {
    this.modules.effects.setMirrored(mirrored);
  }

  setVideoEncoderParam(params: contract.VideoEncoderParams): void {
    // The publisher keeps encoder settings under three names: `video` for the camera, `sub` for
    // the second picture and `small` for the small stream.
    this.modules.publisher.setEncoder('video', params);
  }

  setSubStreamEncoderParam(params: contract.VideoEncoderParams): void {
    this.modules.publisher.setEncoder('sub', params);
  }

  enableSmallVideoStream(flag: boolean, params: contract.VideoEncoderParams): void {
    if (flag) this.modules.publisher.setEncoder('small', params);
  }

  setBeautyStyle(_style: number, smoothing: number, whitening: number, ruddiness = 0): void {
    // Only the three levels are passed on; the style makes no difference. A caller who leaves out
    // the ruddiness gets 0.
    this.modules.effects.setBeauty({ smoothing, whitening, ruddiness });
  }

  setEnableRenderFrame(flag: boolean): void {
    // Remote and own pictures are drawn by different modules, so both must be told.
    this.modules.views.setDrawing(flag);
    this.modules.localViews.setDrawing(flag);
  }

  startLocalAudio(quality = AudioQuality.TRTCAudioQualityDefault): void {
    // The publisher learns the quality before the microphone opens, so that sound is not first
    // sent with an earlier setting.
    this.modules.publisher.setAudioQuality(quality);
    // `room` names who wants the microphone; `stopLocalAudio` must close it under the same name.
    this.modules.microphone.open('room', quality);
  }

  stopLocalAudio(): void {
    this.modules.microphone.close('room');
  }

  muteLocalAudio(muted: boolean): void {
    // Muting sets a flag and has the modules act on it. It does not close the microphone, so
    // `stopLocalAudio` is still needed to end its use.
    this.modules.own.muted = muted;
    this.modules.soundChanged();
  }

  setAudioCaptureVolume(volume: number): void {
    // The capture volume and the device volume of `setCurrentMicDeviceVolume` are separate values;
    // setting one does not overwrite the other. The loudspeakers have the same pair with `playout`
    // and `device`.
    this.modules.microphone.setVolumes({ capture: asPercent(volume) });
  }

  setAudioPlayoutVolume(volume: number): void {
    this.modules.loudspeakers.setVolumes({ playout: asPercent(volume) });
  }

  muteRemoteAudio(userId: string, muted: boolean): void {
    this.modules.room.muteSound(userId, muted);
  }

  enableAudioVolumeEvaluation(interval: number): void {
    this.modules.volumes.setInterval(interval);
  }

  stopAllAudioEffects(): void {}

  startSystemAudioLoopback(): void {
    this.modules.setComputerSound(true);
    // Reported with code 0 as soon as the sound is requested, without waiting for it to arrive.
    // The event comes in a later turn, as the contract promises.
    this.modules.events.emitLater('onSystemAudioLoopbackError', 0);
  }

  stopSystemAudioLoopback(): void {
    this.modules.setComputerSound(false);
  }

  getCameraDevicesList(): contract.DeviceRecord[] {
    return this.modules.devices.list('camera');
  }

  getMicDevicesList(): contract.DeviceRecord[] {
    return this.modules.devices.list('microphone');
  }

  getSpeakerDevicesList(): contract.DeviceRecord[] {
    return this.modules.devices.list('speaker');
  }

  getCurrentCameraDevice(): contract.DeviceRecord {
    return this.modules.devices.current('camera');
  }

  getCurrentMicDevice(): contract.DeviceRecord {
    return this.modules.devices.current('microphone');
  }

  getCurrentSpeakerDevice(): contract.DeviceRecord {
    return this.modules.devices.current('speaker');
  }

  setCurrentCameraDevice(deviceId: string): void {
    // An unknown id is refused by `choose`, so the running camera is not disturbed. Choosing the
    // device that is already current counts as accepted and still calls `deviceChanged`.
    // Microphone and speaker work alike.
    if (this.modules.devices.choose('camera', deviceId)) this.modules.camera.deviceChanged();
  }

  setCurrentMicDevice(deviceId: string): void {
    if (this.modules.devices.choose('microphone', deviceId)) this.modules.microphone.deviceChanged();
  }

  setCurrentSpeakerDevice(deviceId: string): void {
    if (this.modules.devices.choose('speaker', deviceId)) this.modules.loudspeakers.deviceChanged();
  }

  getCurrentMicDeviceVolume(): number {
    return this.modules.microphone.volume;
  }

  setCurrentMicDeviceVolume(volume: number): void {
    this.modules.microphone.setVolumes({ device: asPercent(volume) });
  }

  getCurrentSpeakerVolume(): number {
    return this.modules.loudspeakers.volume;
  }

  setCurrentSpeakerVolume(volume: number): void {
    this.modules.loudspeakers.setVolumes({ device: asPercent(volume) });
  }

  startCameraDeviceTest(view: HTMLElement): void {
    this.modules.localViews.start('test', view);
  }

  stopCameraDeviceTest(): void {
    this.modules.localViews.stop('test');
  }

  startMicDeviceTest(interval: number): void {
    this.modules.soundTests.startMicrophone(interval);
  }

  stopMicDeviceTest(): void {
    this.modules.soundTests.stopMicrophone();
  }

  startSpeakerDeviceTest(path: string): void {
    // The page needs an address, not a path, so the path is translated first. The start is not
    // awaited, as operations return at once.
    void this.modules.soundTests.startSpeaker(this.modules.fileUrl(path));
  }

  stopSpeakerDeviceTest(): void {
    this.modules.soundTests.stopSpeaker();
  }

  getScreenCaptureSources(
    thumbWidth: number,
    thumbHeight: number,
    iconWidth = 0,
    iconHeight = 0,
  ): contract.ScreenSource[] {
    return this.modules.sources.list([thumbWidth, thumbHeight], [iconWidth, iconHeight]);
  }

  selectScreenCaptureTarget(type: number): void {
    // Only the type is used. Which window or screen is captured is decided by the user in the
    // browser's picker, so the id, name and rectangle are not needed.
    this.modules.screen.selectTarget(type);
  }

  startScreenCapture(
    view: HTMLElement | null,
    streamType: VideoStreamType,
    params?: contract.VideoEncoderParams,
  ): void {
    const { publisher, screen, screenView } = this.modules;
    // Stream type, encoder and view are set before the start, so that the capture finds them
    // ready.
    publisher.setScreenType(streamType);
    // Without parameters the settings made earlier stay in force.
    if (params) publisher.setScreenEncoder(params);
    screenView.start(view);
    // Not awaited, because the user may take any time in the picker; events tell how it ended.
    void screen.start();
  }

  stopScreenCapture(): void {
    this.modules.screen.stop();
  }

  pauseScreenCapture(): void {
    this.modules.screen.pause();
  }

  resumeScreenCapture(): void {
    this.modules.screen.resume();
  }

  sendCustomCmdMsg(cmdId: number, text: string): boolean {
    const { own, room, commandRate } = this.modules;
    // The order matters: `commandRate.take()` comes last, so a command refused for its role or its
    // content never reaches the rate limit. For the same reason `room.sendCommand` runs only when
    // all three conditions hold.
    const isAllowed =
      own.role !== RoleType.TRTCRoleAudience && isAllowedCommand(cmdId, text) && commandRate.take();
    return isAllowed && room.sendCommand(cmdId, text);
  }

  startPublishing(): void {}

  setMixTranscodingConfig(): void {
    // The configuration itself is not used, but a caller who waits for the answer gets one with
    // code 0.
    this.modules.events.emitLater('onSetMixTranscodingConfig', 0, '');
  }

  initPluginManager(): void {}

  destroyPluginManager(): void {
    this.modules.effects.plugins.clear();
  }

  addPlugin({ id }: { id: string }): void {
    // A plugin is known by its id alone; the path and type in the contract are not read.
    this.modules.effects.plugins.add(id);
  }

  removePlugin(id: string): void {
    this.modules.effects.plugins.remove(id);
  }

  getPluginList(): contract.EnginePlugin[] {
    return this.modules.effects.plugins.list();
  }

  setPluginCallback(callback: contract.PluginCallback): void {
    this.modules.effects.plugins.setCallback(callback);
  }
}
