/*
 * Wraps the platform's engine for one live: it turns engine events into the service's own, keeps
 * trying to get into the room, and starts or stops camera, microphone and remote pictures.
 * `enterRoom` stores an entry function that a retry timer calls again after a failure, until
 * `exitRoom` drops it. The flags for refusal, cut-off and leaving decide how an engine event is
 * understood. Once the room has been left, local preview and sound can't be started again on this
 * instance. Sound is switched through `SoundRules`, which calls back into the service.
 */
import { DeviceService } from '@foundation/devices/device-service';
import { publicClassReport } from '@foundation/reports';
import { LocalStore, SystemInfo } from '@foundation/settings';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { RetryTimer } from '@foundation/utilities/retry-timer';
import type { AvEngine, RenderParams } from '@platform/av-engine';
import {
  AppScene,
  AudioQuality,
  RoleType,
  VideoFillMode,
  VideoMirrorType,
  VideoRotation,
  VideoStreamType,
} from '@platform/av-engine/constants';
import { ENGINE_ERRORS } from '@platform/av-engine/errors';
import { USUAL_DEFINITION } from '../../constants/definitions';
import { MixModes } from '../../constants/streams';
import { useStatusBarModule } from '../../store';
import type { AvEvents, AvService } from '../contract';
import type { RoomOptions } from '../room-options';
import { besideParams, cameraParams, screenParams } from './encoders';
import { LiveScreenShare } from './screen-share';
import { SoundRules } from './sound-rules';

/** The whiteboard's own stream is nobody on stage. */
const BOARD_MARK = 'tic_record_user_';
/**
 * Asks for volumes every 200 ms, about five times a second.
 */
const VOLUME_PACE_MS = 200;
const { TRTCVideoStreamTypeBig: BIG, TRTCVideoStreamTypeSub: SUB } = VideoStreamType;

/**
 * A code that is not in this table reaches listeners with an undefined `reason`.
 */
const LOOPBACK_REASONS: Record<number, string> = {
  0: '桌面音频开启成功',
  [-1330]: '开启系统声音录制失败，例如音频驱动插件不可用',
  [-1331]: '未授权安装音频驱动插件',
  [-1332]: '安装音频驱动插件失败',
};

/**
 * Pairs of an engine event and the key it is reported under. `as const` keeps the names literal,
 * so that they still fit the typed `on` and `emit`.
 */
const CONNECTION_REPORTS = [
  ['onConnectionLost', 'trtc_connection_lost'],
  ['onTryToReconnect', 'trtc_reconnect'],
  ['onConnectionRecovery', 'trtc_connection_recovery'],
] as const;

const isBoard = (userId: string) => userId.startsWith(BOARD_MARK);

/** `quorvoTrtc`: sound, pictures and the shared screen of the live. */
export class LiveAvService extends TinyEventEmitter<AvEvents> implements AvService {
  readonly devices: DeviceService;
  readonly screen: LiveScreenShare;
  private readonly sound: SoundRules;
  /**
   * The screen share reads this through a function, so it sees the present level and not the one
   * at construction.
   */
  private definitionLevel = USUAL_DEFINITION;
  /** Enters the room, also once more by itself; nothing after the exit. */
  private entry: ((returns: boolean) => void) | undefined;
  private readonly nextEntry = new RetryTimer();
  /** The engine has been refused its way back into the room. */
  private isRefused = false;
  /**
   * Set while the connection is lost or being retried; ended by the engine's recovery or by a
   * successful entry.
   */
  private isCutOff = false;
  /**
   * Goes from false to true once and is never reset.
   */
  private hasLeft = false;

  /**
   * The engine's events are followed last, when the helpers and the engine's settings are in
   * place.
   */
  constructor(readonly rtcCloud: AvEngine) {
    super();
    this.devices = new DeviceService(rtcCloud, { isMirrored: () => useStatusBarModule().mirror });
    this.screen = new LiveScreenShare(rtcCloud, () => this.definitionLevel);
    // `SoundRules` decides when the microphone is captured; the starting and stopping stay here,
    // where the exit is taken into account.
    this.sound = new SoundRules(rtcCloud, (isOn) => (isOn ? this.startLocalAudio() : this.stopLocalAudio()));
    rtcCloud.setDefaultStreamRecvMode(true, true);
    rtcCloud.setConsoleEnabled(true);
    rtcCloud.setLogCompressEnabled(false);
    rtcCloud.enableAudioVolumeEvaluation(VOLUME_PACE_MS);
    if (SystemInfo.isMac()) this.experiment('setAudioDeviceSwitchStrategy', { autoSwitchStrategy: 0 });
    this.experiment('enableHowlingDetect', { enable: 1 });
    this.followEngine();
  }

  /**
   * The engine takes these calls as one JSON text that holds the name and its parameters.
   */
  private experiment(api: string, params: object): void {
    this.rtcCloud.callExperimentalAPI(JSON.stringify({ api, params }));
  }

  private followEngine(): void {
    const engine = this.rtcCloud;
    engine.on('onEnterRoom', (result) => {
      this.isRefused = false;
      // A positive result means that the room was entered; zero or less is passed on as the
      // failure's code and plans another try.
      if (result <= 0) return this.failEntry(result);
      this.nextEntry.reset();
      this.emit('enterRoomSuccess', result);
      // A cut-off may end with a new entry instead of the engine's own recovery event. Listeners
      // then get the recovery from here. If the engine's event came first, the flag is already
      // down and nothing is sent twice.
      if (!this.isCutOff) return;
      this.isCutOff = false;
      this.emit('onConnectionRecovery');
    });
    engine.on('onExitRoom', (reason) => {
      // After a refusal, an exit that nobody asked for counts as a failed entry and leads to a new
      // try. After `exitRoom` it is a plain exit, even if a refusal came before.
      if (this.isRefused && !this.hasLeft) this.failEntry(ENGINE_ERRORS.enterRoom);
      else this.emit('on-exit-room', reason);
    });
    engine.on('onRemoteUserEnterRoom', (userId) => {
      // Boards get events of their own, so that listeners who manage the people on stage never see
      // them.
      if (!isBoard(userId)) return this.emit('onRemoteUserEnterRoom', userId);
      this.emit('onRemoteBoardEnterRoom', userId);
    });
    engine.on('onRemoteUserLeaveRoom', (uid, reason) => {
      if (!isBoard(uid)) return this.emit('onRemoteUserLeaveRoom', { uid, reason });
      tell('board_leave_room', { uid, reason }, 'startLive:whiteboard');
      this.emit('onRemoteBoardLeaveRoom', { uid, reason });
    });
    engine.on('onUserVideoAvailable', (userId, isAvailable) =>
      this.emit(isAvailable ? 'remoteCameraStart' : 'remoteCameraStop', userId),
    );
    engine.on('onUserSubStreamAvailable', (userId, isAvailable) =>
      this.emit(isAvailable ? 'start-subStream-view' : 'stop-subStream-view', userId),
    );
    engine.on('onUserAudioAvailable', (userId) => {
      // A board's stream is silenced as soon as its sound is announced, since streams are received
      // automatically.
      if (isBoard(userId)) engine.muteRemoteAudio(userId, true);
    });
    engine.on('onUserVoiceVolume', (volumes, count) => {
      // With a count of 0 nothing is emitted. Otherwise the list becomes a map from user to
      // volume: `{ userId: 'a', volume: 40 }` gives `'a' → 40`.
      if (count > 0) this.emit('volumes', new Map(volumes.map(({ userId, volume }) => [userId, volume])));
    });
    engine.on('onFirstVideoFrame', (userId, streamType, width, height) => {
      tell('trtc_first_video_frame', { userId, streamType, width, height });
      this.emit('onFirstVideoFrame', userId, streamType);
    });
    engine.on('onFirstAudioFrame', (userId) => tell('trtc_first_audio_frame', userId));
    engine.on('onDeviceChange', (msg, type, state) => tell('trtc_device_change', { msg, type, state }));
    engine.on('onNetworkQuality', ({ quality }) => this.emit('onNetworkQuality', quality));
    engine.on('onStatistics', (statistics) => this.emit('onStatistics', statistics));
    engine.on('onError', (errcode, errmsg) => {
      // Other errors that follow don't lower the flag; the next try or an answer to an entry does.
      this.isRefused ||= errcode === ENGINE_ERRORS.enterRoom;
      this.emit('onError', { errcode, errmsg });
    });
    engine.on('onWarning', (warningCode, warningMsg) => this.emit('onWarning', { warningCode, warningMsg }));
    engine.on('onSystemAudioLoopbackError', (errCode) =>
      this.emit('onSystemAudioLoopbackError', { errCode, reason: LOOPBACK_REASONS[errCode] }),
    );
    for (const [name, key] of CONNECTION_REPORTS) {
      engine.on(name, () => {
        tell(key, '');
        // Both the loss and each attempt to reconnect raise the flag; the recovery lowers it.
        this.isCutOff = name !== 'onConnectionRecovery';
        this.emit(name);
      });
    }
  }

  /* Room */

  enterRoom(options: RoomOptions): void {
    const { userId, roomId, streamId } = options;
    // These values are fixed for all tries of this entry, while `sdkInfo` is read from `options`
    // anew each time. The room's id goes to the engine as a number, so `'1024'` becomes 1024.
    const params = {
      userId,
      roomId: Number.parseInt(roomId),
      role: RoleType.TRTCRoleAnchor,
      privateMapKey: '',
      businessInfo: '',
      streamId,
    };
    // Drops a retry that an earlier failure may have planned, or it would run beside the entry
    // below.
    this.nextEntry.stop();
    // The signature may be another one by the next try.
    this.entry = (returns) => {
      // A refusal belongs to the try before; left standing, it would make a later exit look like a
      // failed entry.
      this.isRefused = false;
      this.rtcCloud.enterRoom({ ...params, ...options.sdkInfo, returns }, AppScene.TRTCAppSceneLIVE);
    };
    // The first try passes `false`; those from the timer pass `true` to mark a return.
    this.entry(false);
  }

  private failEntry(result: number): void {
    this.emit('enterRoomFail', result);
    // The function is looked up when the timer fires, so a try after the exit finds none and does
    // nothing.
    this.nextEntry.plan(() => this.entry?.(true));
  }

  /** For good: whatever the page still shows, camera and microphone stay off. */
  exitRoom(): void {
    // A repeated exit is answered at once, as the engine is not asked a second time.
    if (this.hasLeft) return this.emit('on-exit-room', 0);
    // Without an entry there is no room to leave, and no event follows.
    if (!this.entry) return;
    // Set before the engine is told to leave, so that its exit event is not taken for a refusal
    // and retried.
    this.hasLeft = true;
    this.entry = undefined;
    this.nextEntry.stop();
    this.screen.stop();
    this.stopLocalPreview();
    this.stopLocalAudio();
    this.rtcCloud.exitRoom();
  }

  /* Pictures */

  startLocalPreview(view: HTMLElement | null): void {
    if (this.hasLeft) return;
    this.rtcCloud.startLocalPreview(view);
    // Applied after each start, so that the new preview follows the mirror setting.
    this.devices.applyMirror();
  }

  stopLocalPreview(): void {
    this.rtcCloud.stopLocalPreview();
  }

  setLocalRender(isMirrored: boolean): void {
    this.devices.applyMirror(isMirrored);
  }

  /**
   * A shared screen is shown whole, other pictures fill their view. `params` is spread last and
   * may override each of these defaults.
   */
  startRemoteView(userId: string, view: HTMLElement, type = BIG, params?: RenderParams): void {
    const { TRTCVideoFillMode_Fill: filled, TRTCVideoFillMode_Fit: whole } = VideoFillMode;
    this.rtcCloud.startRemoteView(userId, view, type);
    this.rtcCloud.setRemoteRenderParams(userId, type, {
      rotation: VideoRotation.TRTCVideoRotation0,
      fillMode: type === SUB ? whole : filled,
      mirrorType: VideoMirrorType.TRTCVideoMirrorType_Disable,
      ...params,
    });
  }

  stopRemoteView(userId: string, type = BIG): void {
    this.rtcCloud.stopRemoteView(userId, type);
  }

  setEnableRenderFrame(isDrawn: boolean): void {
    this.rtcCloud.setEnableRenderFrame(isDrawn);
  }

  setVideoModel(level: number): void {
    // Kept even if no encoder is changed now, because the screen share asks for it later.
    this.definitionLevel = level;
    const { mixin } = useStatusBarModule();
    if (mixin === MixModes.camera) this.rtcCloud.setVideoEncoderParam(cameraParams(level));
    // Relies on the numeric order of `MixModes`: a mode above `course` sets the main stream here
    // and the sub stream below. In `screen` mode the sub stream alone is set.
    if (mixin > MixModes.course) this.rtcCloud.setVideoEncoderParam(besideParams(level));
    if (mixin === MixModes.screen || mixin > MixModes.course) {
      this.rtcCloud.setSubStreamEncoderParam(screenParams(level));
    }
  }

  /* Sound */

  /** At the quality for music the sound is left as it is; only the echo is always taken out. */
  private startLocalAudio(): void {
    // Also stops a late call from `SoundRules` from opening the microphone after the exit.
    if (this.hasLeft) return;
    const stored = LocalStore.getData('musicQualityLocal', 'musicQuality');
    // The local choice wins over the general one. If the chosen value is missing, zero or not a
    // number, the engine's default is used.
    const quality =
      Number(stored.musicQualityLocal || stored.musicQuality) || AudioQuality.TRTCAudioQualityDefault;
    const enable = quality === AudioQuality.TRTCAudioQualityMusic ? 0 : 1;
    publicClassReport({ content: `${enable ? '开启' : '关闭'}3A音频处理算法` });
    const calls = {
      disableANS: { api: 'enableAudioANS', params: { enable } },
      disableAEC: { api: 'enableAudioAEC', params: { enable: 1 } },
      disableAGC: { api: 'enableAudioAGC', params: { enable } },
    };
    publicClassReport({ content: `3A配置：${JSON.stringify(calls)}` });
    // Sent before the capture starts, so that it begins with this processing.
    for (const { api, params } of Object.values(calls)) this.experiment(api, params);
    this.rtcCloud.startLocalAudio(quality);
  }

  private stopLocalAudio(): void {
    this.rtcCloud.stopLocalAudio();
  }

  /**
   * The event goes out even when nothing is captured; the restart itself happens only during
   * capture. Starting anew also reads the stored quality again.
   */
  restartLocalAudio(): void {
    this.devices.emit('onDeviceTried', 'microphone');
    if (!this.sound.isCaptured) return;
    this.stopLocalAudio();
    this.startLocalAudio();
  }

  muteRemoteAudio(userId: string, isMuted: boolean): void {
    this.rtcCloud.muteRemoteAudio(userId, isMuted);
  }

  setSystemAudioLoopback(isOn: boolean): void {
    if (isOn) this.rtcCloud.startSystemAudioLoopback();
    else this.rtcCloud.stopSystemAudioLoopback();
  }
}

/**
 * Reports under the live's usual topic unless another is named, as for the whiteboard's departure.
 */
function tell(key: string, content: unknown, topic = 'startLive:trtc'): void {
  publicClassReport({ key, topic, content });
}
