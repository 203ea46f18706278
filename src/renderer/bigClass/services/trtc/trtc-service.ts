/*
 * Runs the audio and video side of a class: it enters the room, retries refused entries, shows the
 * members' tiles and reports the exit. Engine events come in through followEngine, which updates
 * the state here and passes most of them on as TrtcEvents. Devices, screen sharing and sound
 * processing are separate parts working on the same engine; the latter two also read the encoder
 * values that enterRoom fills in. enterRoom therefore has to come before renderVideo, and exitRoom
 * ends the retries before it leaves.
 */
import type { MemberRecord } from '@common/records';
import { bigClassIpc } from '@classroom/bridge';
import { usePersonalInfoModule } from '@classroom/store';
import { TerminalNames } from '@foundation/constants';
import { ErrorTypes, reportError } from '@foundation/reports';
import { DeviceService } from '@foundation/devices/device-service';
import { LocalStore, SystemInfo } from '@foundation/settings';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { RetryTimer } from '@foundation/utilities/retry-timer';
import type { AvEngine, EngineStatistics, RenderParams } from '@platform/av-engine';
import {
  AppScene,
  BeautyStyle,
  LeaveReason,
  QosControlMode,
  RoleType,
  VideoFillMode,
  VideoMirrorType,
  VideoRotation,
  VideoStreamType,
} from '@platform/av-engine/constants';
import { ENGINE_ERRORS } from '@platform/av-engine/errors';
import type { RoomOptions } from '../room-options';
import { cameraParams, DEFAULT_ENCODERS, encoderSettings, smallStreamParams } from './encoder-settings';
import { ScreenCapture } from './screen-capture';
import { SoundProcessing } from './sound-processing';
import { SpeakingIndicators } from './speaking-indicators';
import type { TrtcEvents } from './trtc-events';
import { isMirrored, readBeauty } from './video-settings';

/** Under this id the whiteboard itself sends a picture: it is no member. */
const BOARD_PUSHER = 'tic_push_user';
const TEACHER_MARK = 'lt_';
const EXIT_PATIENCE_MS = 5000;
const LOGGED_MIC_VOLUMES = 3;

const { TRTCVideoStreamTypeBig: BIG, TRTCVideoStreamTypeSmall: SMALL } = VideoStreamType;

type TileMember = Readonly<
  Pick<MemberRecord, 'user_id' | 'on_board' | 'is_forbid_camera' | 'is_forbid_microphone' | 'terminal_type'>
>;

/** `quorvoTrtc`: sound, pictures and shared screens of the class; views reach the engine only through it. */
export class TrtcService extends TinyEventEmitter<TrtcEvents> {
  /** Shared with the parts of this service and changed in place: the entry writes the lesson's values into it. */
  private readonly encoders = { ...DEFAULT_ENCODERS };
  readonly devices: DeviceService;
  readonly screens: ScreenCapture;
  readonly sound: SoundProcessing;
  /**
   * Empty until enterRoom; renderVideo compares it with a member's id to tell the own tile from
   * the others.
   */
  private userId = '';
  /**
   * Empty means that no room was ever asked for, which exitRoom checks. It also forms the storage
   * key, so it stays set after the exit.
   */
  private roomId = '';
  private appScene = AppScene.TRTCAppSceneVideoCall;
  /**
   * Stays undefined unless a live scene was entered.
   */
  private role: RoleType | undefined;
  private pushSmallVideo = false;
  private enableAdjustRes = false;
  private remoteRenderParams: RenderParams = {
    rotation: VideoRotation.TRTCVideoRotation0,
    fillMode: VideoFillMode.TRTCVideoFillMode_Fill,
    mirrorType: VideoMirrorType.TRTCVideoMirrorType_Disable,
  };
  /**
   * The type asked for last, for whichever member; it is not kept per user.
   */
  private videoStreamType = SMALL;
  private recentStatistics: EngineStatistics | undefined;
  /** "on-exit-room" is told once a page, and not at all after class. */
  private exitRoomLock = false;
  private loggedMicVolumes = 0;
  /** Enters the room, also once more; nothing after the exit. */
  private entry: (() => void) | undefined;
  /**
   * Planned after a refusal, reset once an entry succeeds and stopped by exitRoom.
   */
  private readonly nextEntry = new RetryTimer();
  /** The engine has been refused its way back into the room. */
  private isRefused = false;
  private readonly indicators = new SpeakingIndicators();

  constructor(readonly rtcCloud: AvEngine) {
    super();
    this.devices = new DeviceService(rtcCloud, {
      isMirrored,
      // The recording listens to the same microphone.
      onMicrophoneChosen: (deviceId) => bigClassIpc.setCurrentMicDevice(deviceId),
    });
    this.screens = new ScreenCapture(rtcCloud, this.encoders);
    this.sound = new SoundProcessing(rtcCloud, this.encoders);
    rtcCloud.setDefaultStreamRecvMode(true, true);
    rtcCloud.setLogCompressEnabled(false);
    this.followEngine();
    if (SystemInfo.isMac()) {
      const request = { api: 'setAudioDeviceSwitchStrategy', params: { autoSwitchStrategy: 0 } };
      rtcCloud.callExperimentalAPI(JSON.stringify(request));
    }
  }

  private followEngine(): void {
    const engine = this.rtcCloud;
    const isPusher = (userId: string) => userId.includes(BOARD_PUSHER);
    engine.on('onError', (errcode, errMsg) => {
      reportError(ErrorTypes.AUDIO_VIDEO, { errcode, errMsg });
      // Stays set when other errors follow; only an answer from onEnterRoom clears it.
      this.isRefused ||= errcode === ENGINE_ERRORS.enterRoom;
      this.emit('onError', errcode);
    });
    engine.on('onWarning', (code, message) => {
      bigClassIpc.consoleLog(`Audio/video warning ${code}: ${message}`, 'warn');
      this.emit('onError', code);
    });
    engine.on('onEnterRoom', (result) => {
      bigClassIpc.consoleLog(`Audio/video room entered: ${result}`, 'info');
      // Cleared on a failed answer too: that case plans its own retry below, and an exit reported
      // afterwards must not plan another.
      this.isRefused = false;
      if (result >= 0) this.nextEntry.reset();
      else this.enterAgain();
    });
    engine.on('onSwitchRole', (code) => {
      // switchRole stores the role before it asks the engine, so this answer can be matched to the
      // role wanted.
      if (code === 0 && this.role === RoleType.TRTCRoleAnchor) this.emit('onSwitchRoleAnchorSuc');
    });
    engine.on('onUserVideoAvailable', (userId, available) => {
      if (isPusher(userId)) engine.stopRemoteView(userId, BIG);
      else this.emit('start-remote-view', userId, Boolean(available));
    });
    engine.on('onUserAudioAvailable', (userId, available) => {
      // Only a user whose own id has the mark passes this on, and only for ids without it. The
      // mark may stand anywhere in the id.
      if (this.userId.includes(TEACHER_MARK) && !userId.includes(TEACHER_MARK)) {
        bigClassIpc.sendUserAudioAvailable([{ uid: userId, available: Boolean(available) }]);
      }
      if (isPusher(userId)) engine.muteRemoteAudio(userId, true);
    });
    engine.on('onUserVoiceVolume', (volumes, count) => {
      // An empty report is dropped here; SpeakingIndicators has its own timer that counts members
      // as silent when no report comes.
      if (count <= 0) return;
      this.emit('on-users-voice-volume', volumes);
      this.indicators.show(volumes.slice(0, count));
    });
    engine.on('onTestMicVolume', (volume) => {
      this.indicators.showLevel(usePersonalInfoModule().getSelfUserId, volume);
      // Counts over all tests of this service and is not reset: volumes one to three are logged,
      // the fourth is not.
      if (this.loggedMicVolumes++ < LOGGED_MIC_VOLUMES) {
        bigClassIpc.consoleLog(`Microphone test: volume ${volume}`, 'info');
      }
    });
    engine.on('onNetworkQuality', (localQuality, remoteQuality) =>
      this.emit('onNetworkQuality', { localQuality, remoteQuality }),
    );
    engine.on('onStatistics', (statistics) => {
      this.recentStatistics = statistics;
      this.emit('onStatistics', statistics);
    });
    engine.on('onExitRoom', (reason) => {
      // Opened again after any other end, the class would throw the user's next computer out.
      const wasAsked = reason === LeaveReason.Left;
      // exitRoom clears the entry, so an exit the user asked for is never turned into a retry. The
      // second case needs the stored false of an earlier exit from this room; otherwise the timer
      // in exitRoom tells it.
      if (this.isRefused && this.entry) this.enterAgain();
      else if (wasAsked && LocalStore.getSingleData(this.firstEntryKey) === false) this.tellExit();
    });
    engine.on('onRecvCustomCmdMsg', (userId, cmdId, _sequence, msg) => {
      // Messages with command id 0 are dropped.
      if (cmdId) this.emit('on-recv-custom-cmd-msg', { cmdId, msg, userId });
    });
    engine.on('onFirstVideoFrame', (userId, streamType) =>
      this.emit('onFirstVideoFrame', userId, streamType),
    );
  }

  /* Room */

  /** Retries a failed entry. What is shown and published is applied after the next one. */
  private enterAgain(): void {
    // The entry is looked up when the timer fires, not now, since exitRoom may have removed it by
    // then.
    this.nextEntry.plan(() => this.entry?.());
    this.emit('entry-refused');
  }

  /**
   * Asks for the entry and applies the settings without waiting for the engine's answer, which
   * arrives in onEnterRoom. A retry repeats only the entry itself, not the settings below it.
   */
  enterRoom(options: RoomOptions): void {
    const { userId, roomId, sdkInfo, onPlatform, _trtcVideoOptions: video } = options;
    this.userId = userId;
    this.roomId = roomId;
    // Needs roomId to be set already. An existing value stays: a false from an earlier exit lets
    // the next exit be told as soon as the engine reports it.
    if (!LocalStore.has(this.firstEntryKey)) LocalStore.setData({ [this.firstEntryKey]: true });

    const isLive = options.appScene === AppScene.TRTCAppSceneLIVE;
    // An unknown scene keeps the former one, which is the video call at first.
    if (AppScene[options.appScene] !== undefined) this.appScene = options.appScene;
    if (isLive) this.role = onPlatform ? RoleType.TRTCRoleAnchor : RoleType.TRTCRoleAudience;
    Object.assign(this.encoders, encoderSettings(video));
    this.pushSmallVideo = Boolean(video.enableDoubleStream);
    this.sound.audio3AConf = video.audio3AConf;

    const engine = this.rtcCloud;
    const params = { roomId: Number.parseInt(roomId), userId };
    // Role and scene are read on each call, so a retry after switchRole enters with the new role,
    // while user and room stay fixed. The fields of sdkInfo are spread last and win over equal
    // names.
    this.entry = () => {
      const entry = { ...params, role: this.role, privateMapKey: '', businessInfo: '', streamId: '' };
      // The signature may be another one by the next try.
      engine.enterRoom({ ...entry, ...sdkInfo }, this.appScene);
    };
    this.entry();
    this.emit('trtc-init');

    // Once on, it stays on for later entries, even into a live scene.
    this.enableAdjustRes ||= !isLive;
    if (video.renderMode) engine.setRenderMode(2);
    // Everyone starts with the small picture; renderVideo changes to the big one when the own
    // member is on the board.
    const camera = cameraParams(this.encoders, 'small', this.enableAdjustRes);
    engine.setVideoEncoderParam(camera);
    this.devices.applyMirror(true);
    this.applyStoredBeauty();
    if (this.pushSmallVideo) engine.enableSmallVideoStream(true, { ...camera, enableAdjustRes: true });
    engine.setNetworkQosParam({
      preference: this.encoders.videoQosPreference,
      controlMode: QosControlMode.TRTCQosControlModeServer,
    });
    // Told at the end of this call, so it does not prove that the engine has let the user in.
    this.emit('enterRoom-callback', userId);
  }

  isTRTCAppSceneLIVE(): boolean {
    return this.appScene === AppScene.TRTCAppSceneLIVE;
  }

  switchAnchorRole(): void {
    this.switchRole(RoleType.TRTCRoleAnchor);
  }

  switchAudienceRole(): void {
    this.switchRole(RoleType.TRTCRoleAudience);
  }

  private switchRole(role: RoleType): void {
    // Outside a live scene there are no roles, and the request is ignored silently.
    if (!this.isTRTCAppSceneLIVE()) return;
    this.role = role;
    this.rtcCloud.switchRole(role);
  }

  /**
   * Without a room, a plain exit is told at once and one after class does nothing.
   */
  exitRoom(reason?: 'afterClass'): void {
    if (!this.roomId) return reason ? undefined : this.tellExit();
    this.nextEntry.stop();
    // Has to be gone before the engine leaves, or onExitRoom could enter the room again after a
    // refusal.
    this.entry = undefined;
    this.release();
    this.rtcCloud.exitRoom();
    // Locked in advance, so neither onExitRoom nor the timer below tells this exit.
    if (reason === 'afterClass') this.exitRoomLock = true;
    // On the first exit from a room the stored value is still true, so onExitRoom stays quiet and
    // this timer tells the exit after 5 seconds. It then stores false, and the next exit from that
    // room is told right on onExitRoom, with the timer finding the lock set.
    setTimeout(() => {
      if (this.exitRoomLock) return;
      LocalStore.setData({ [this.firstEntryKey]: false });
      this.tellExit();
    }, EXIT_PATIENCE_MS);
  }

  private get firstEntryKey(): string {
    return `isFirstEnterRoom-${this.roomId}`;
  }

  private tellExit(): void {
    if (this.exitRoomLock) return;
    this.exitRoomLock = true;
    this.emit('on-exit-room');
  }

  /**
   * Final for screen sharing: ScreenCapture refuses new captures afterwards, although camera and
   * microphone can be started again.
   */
  release(): void {
    this.stopLocalPreview();
    this.stopLocalAudio();
    this.screens.release();
    this.rtcCloud.stopAllAudioEffects();
  }

  /* Pictures and sound of the members */

  renderVideo(member: TileMember, view: HTMLElement): void {
    view.firstChild?.remove();
    const { user_id: userId, on_board: isOnBoard } = member;
    if (userId !== this.userId) {
      const isPhone =
        member.terminal_type === TerminalNames.android || member.terminal_type === TerminalNames.iphone;
      // The stream type is set last on purpose of order: setRemoteViewFillMode uses the type
      // chosen before, possibly for another member, and setRemoteVideoStreamType then sends the
      // same render parameters for this member's own type.
      this.startRemoteView(userId, view);
      this.setRemoteViewFillMode(userId);
      if (isPhone && !isOnBoard) this.setRemoteVideoStreamTypeSmall(userId);
      else this.setRemoteVideoStreamTypeBig(userId);
      return;
    }
    if (isOnBoard) this.bigVideoEncoderChanged();
    else this.smallVideoEncoderChanged();
    // A forbidden camera gets no preview, but a forbidden microphone is still started and only its
    // capture volume is set to 0.
    if (!member.is_forbid_camera) {
      this.devices.applyMirror();
      this.startLocalPreview(view);
    }
    this.startLocalAudio();
    this.muteLocalAudio(Boolean(member.is_forbid_microphone));
  }

  startLocalPreview(view: HTMLElement): void {
    this.rtcCloud.startLocalPreview(view);
    this.devices.setLocalViewFillMode();
  }

  stopLocalPreview(): void {
    this.rtcCloud.stopLocalPreview();
  }

  startLocalAudio(): void {
    this.rtcCloud.startLocalAudio(this.encoders.audioQuality);
    // Has to follow the start: a stored choice may start the sound again at the quality for music.
    this.sound.handleAECConfig();
  }

  stopLocalAudio(): void {
    this.rtcCloud.stopLocalAudio();
  }

  /** The microphone keeps running, so that the user can be told that he talks unheard. */
  muteLocalAudio(isMuted: boolean): void {
    this.rtcCloud.setAudioCaptureVolume(isMuted ? 0 : 100);
  }

  muteRemoteAudio(userId: string, isMuted: boolean): void {
    this.rtcCloud.muteRemoteAudio(userId, isMuted);
  }

  startRemoteView(userId: string, view: HTMLElement): void {
    this.rtcCloud.startRemoteView(userId, view, BIG);
  }

  stopRemoteView(userId: string): void {
    this.rtcCloud.stopRemoteView(userId, BIG);
  }

  setRemoteVideoStreamTypeBig(userId: string): void {
    this.setRemoteVideoStreamType(userId, BIG);
  }

  setRemoteVideoStreamTypeSmall(userId: string): void {
    this.setRemoteVideoStreamType(userId, SMALL);
  }

  private setRemoteVideoStreamType(userId: string, type: VideoStreamType): void {
    this.videoStreamType = type;
    this.rtcCloud.setRemoteVideoStreamType(userId, type);
    this.rtcCloud.setRemoteRenderParams(userId, type, this.remoteRenderParams);
  }

  setRemoteViewFillMode(userId: string): void {
    this.remoteRenderParams.fillMode = VideoFillMode.TRTCVideoFillMode_Fill;
    this.rtcCloud.setRemoteRenderParams(userId, this.videoStreamType, this.remoteRenderParams);
  }

  setBeautyStyle(style: keyof typeof BeautyStyle, beauty: number, white: number, ruddiness = 0): void {
    this.rtcCloud.setBeautyStyle(BeautyStyle[style], beauty, white, ruddiness);
  }

  private applyStoredBeauty(): void {
    const stored = readBeauty();
    // With nothing stored, the engine's beauty settings are left untouched.
    if (!stored) return;
    // A stored "off" is sent as strength 0, so that an effect set earlier is taken back.
    if (stored.openBeauty) this.setBeautyStyle(stored.beautyStyle, stored.beauty, stored.white);
    else this.setBeautyStyle('TRTCBeautyStyleNature', 0, 0);
  }

  bigVideoEncoderChanged(): void {
    this.changeCameraEncoder('big');
  }

  smallVideoEncoderChanged(): void {
    this.changeCameraEncoder('small');
  }

  private changeCameraEncoder(size: 'big' | 'small'): void {
    // Resolution may adapt here in each scene, whatever enableAdjustRes says.
    this.rtcCloud.setVideoEncoderParam(cameraParams(this.encoders, size, true));
    // The second stream stays small when the main one grows: by default 960 by 540 at 600 kbit/s
    // beside 320 by 180 at 100.
    if (this.pushSmallVideo) this.rtcCloud.enableSmallVideoStream(true, smallStreamParams(this.encoders));
  }

  getRecentStatistics(): EngineStatistics | undefined {
    return this.recentStatistics;
  }

  sendCustomCmdMsg(cmdId: number, text: string): boolean {
    return this.rtcCloud.sendCustomCmdMsg(cmdId, text, true, true);
  }

  /**
   * The interval should stay below the 300 ms that SpeakingIndicators waits; with longer gaps it
   * counts extra silent reports in between and the borders go out early.
   */
  enableAudioVolumeEvaluation(intervalMs: number): void {
    this.rtcCloud.enableAudioVolumeEvaluation(intervalMs);
  }
}
