import type { CaptureSource, SystemFigures } from '@common/channels';
import type {
  AppScene,
  AudioQuality,
  BeautyStyle,
  RoleType,
  VideoFillMode,
  VideoMirrorType,
  VideoResolution,
  VideoResolutionMode,
  VideoRotation,
  VideoStreamType,
} from './constants';
import type { Flag } from './wire';

/**
 * Real-time sound and pictures between the members of a room. Operations return at once; events, always in a
 * later turn, tell their results.
 */

export interface RoomParams {
  sdkAppId: number;
  roomId: number;
  userId: string;
  /** A credential: never logged, never in an address. */
  userSig: string;
  privateMapKey?: string;
  businessInfo?: string;
  streamId?: string;
  role?: RoleType;
  /** Comes back by itself: a newer client of the same user keeps its place. */
  returns?: boolean;
}

export interface VideoEncoderParams {
  videoResolution: VideoResolution;
  resMode?: VideoResolutionMode;
  videoFps: number;
  /** kbit/s */
  videoBitrate: number;
  minVideoBitrate?: number;
  /** On a weak network the resolution may be lowered, too. */
  enableAdjustRes?: boolean;
}

export interface RenderParams {
  rotation?: VideoRotation;
  fillMode?: VideoFillMode;
  mirrorType?: VideoMirrorType;
}

export interface DeviceRecord {
  deviceId: string;
  deviceName: string;
}

export type DeviceKind = 'camera' | 'microphone' | 'speaker';
export type DeviceChange = 'added' | 'removed' | 'active';

/** Raw pixels, four bytes each in the order red, green, blue, alpha; `length` 0: no picture. */
export interface SourcePicture {
  buffer: Uint8ClampedArray;
  width: number;
  height: number;
  length: number;
}

export interface ScreenSource {
  sourceId: string;
  sourceName: string;
  /** 1 desktop, 0 application window. */
  type: 0 | 1;
  isMinimizeWindow: boolean;
  thumbBGRA: SourcePicture;
  iconBGRA: SourcePicture;
}

export interface CaptureRectangle {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

export interface UserVolume {
  /** "" is the own user. */
  userId: string;
  volume: number;
}

export interface UserQuality {
  userId: string;
  quality: number;
}

export interface EngineStatistics {
  /** Milliseconds. */
  rtt: number;
  upLoss: number;
  downLoss: number;
  systemCpu: number;
  localStatisticsArray: { streamType: VideoStreamType; videoBitrate: number }[];
}

export interface AvEngineEvents {
  /** Above 0: milliseconds that the entry took; below: an error code. */
  onEnterRoom: [result: number];
  onExitRoom: [reason: number];
  onSwitchRole: [code: number, message: string];
  onError: [code: number, message: string];
  onWarning: [code: number, message: string];
  onRemoteUserEnterRoom: [userId: string];
  onRemoteUserLeaveRoom: [userId: string, reason: number];
  onUserVideoAvailable: [userId: string, available: Flag];
  onUserAudioAvailable: [userId: string, available: Flag];
  onUserSubStreamAvailable: [userId: string, available: Flag];
  /** After each start of a view, once it shows a picture; `userId` "" is the own camera. */
  onFirstVideoFrame: [userId: string, streamType: VideoStreamType, width: number, height: number];
  onFirstAudioFrame: [userId: string];
  onUserVoiceVolume: [volumes: UserVolume[], count: number, total: number];
  onTestMicVolume: [volume: number];
  onTestSpeakerVolume: [volume: number];
  onDeviceChange: [deviceId: string, kind: DeviceKind, change: DeviceChange];
  /** The camera or microphone works, perhaps after a failure: one that is wanted is tried again by itself. */
  onDeviceOpened: [kind: DeviceKind];
  onNetworkQuality: [local: UserQuality, remote: UserQuality[]];
  onStatistics: [statistics: EngineStatistics];
  onRecvCustomCmdMsg: [userId: string, cmdId: number, sequence: number, text: string];
  /**
   * The user has chosen a source, also when a running capture changed its source; one of `CAPTURED`. X11 gives no
   * sound, other systems give it where the user wants it.
   */
  onScreenCaptureStarted: [surface: number, hasSound: boolean];
  /** A start that led to nothing: the user closed the browser's picker. A capture that ran before goes on. */
  onScreenCaptureCancelled: [];
  /**
   * The browser's picker opens or has closed. After a start that was given up it stays open until the user answers.
   */
  onScreenPicker: [isOpen: boolean];
  /** Newer thumbnails than in the latest list are ready. Comes once after each list. */
  onScreenSourcesRefreshed: [];
  onScreenCapturePaused: [reason: number];
  onScreenCaptureResumed: [reason: number];
  onScreenCaptureStopped: [reason: number];
  onConnectionLost: [];
  onTryToReconnect: [];
  onConnectionRecovery: [];
  onSystemAudioLoopbackError: [code: number];
  onSetMixTranscodingConfig: [code: number, message: string];
}

export type EngineListener<Name extends keyof AvEngineEvents> = (...values: AvEngineEvents[Name]) => void;

/** A picture effect that can be loaded into the engine. */
export interface EnginePlugin {
  readonly id: string;
  enable(): void;
  /** JSON text of a record of parameters. */
  setParameter(text: string): void;
}

export type PluginCallback = (pluginId: string, code: number, message: string) => void;

export interface AvEngine {
  on<Name extends keyof AvEngineEvents>(name: Name, listener: EngineListener<Name>): void;
  off<Name extends keyof AvEngineEvents>(name: Name, listener: EngineListener<Name>): void;

  setDefaultStreamRecvMode(audio: boolean, video: boolean): void;
  enterRoom(params: RoomParams, scene: AppScene): void;
  exitRoom(): void;
  switchRole(role: RoleType): void;
  setNetworkQosParam(params: { preference: number; controlMode: number }): void;
  setLogCompressEnabled(flag: boolean): void;
  setConsoleEnabled(flag: boolean): void;
  setRenderMode(mode: number): void;
  /** JSON text {api, params}; unknown ones are ignored. */
  callExperimentalAPI(text: string): void;
  destroy(): void;

  /** With another view the picture moves there; null publishes without showing. */
  startLocalPreview(view: HTMLElement | null): void;
  stopLocalPreview(): void;
  /** May be called before the user publishes anything. */
  startRemoteView(userId: string, view: HTMLElement | null, streamType?: VideoStreamType): void;
  stopRemoteView(userId: string, streamType?: VideoStreamType): void;
  /** The user's sound, or the screen that a view shows, as it arrives: for recordings. */
  getRemoteTrack(userId: string, kind: 'audio' | 'sub'): MediaStreamTrack | undefined;
  /**
   * Grows as long as the user's line stands, also while he sends neither sound nor pictures; 0 outside the room.
   * Undefined without a connection to him, unless one is being made, or where all connections are the cloud's.
   */
  getReceivedPackets(userId: string): Promise<number | undefined>;
  setRemoteVideoStreamType(userId: string, streamType: VideoStreamType): void;
  setLocalRenderParams(params: RenderParams): void;
  setRemoteRenderParams(userId: string, streamType: VideoStreamType, params: RenderParams): void;
  /** Mirrors the picture that the others see. */
  setVideoEncoderMirror(mirrored: boolean): void;
  setVideoEncoderParam(params: VideoEncoderParams): void;
  setSubStreamEncoderParam(params: VideoEncoderParams): void;
  enableSmallVideoStream(flag: boolean, params: VideoEncoderParams): void;
  /** Levels 0 to 10; all 0 is off. */
  setBeautyStyle(style: BeautyStyle, smoothing: number, whitening: number, ruddiness: number): void;
  setEnableRenderFrame(flag: boolean): void;

  startLocalAudio(quality?: AudioQuality): void;
  stopLocalAudio(): void;
  muteLocalAudio(muted: boolean): void;
  setAudioCaptureVolume(volume: number): void;
  setAudioPlayoutVolume(volume: number): void;
  muteRemoteAudio(userId: string, muted: boolean): void;
  /** Milliseconds between two reports; 0 ends them. */
  enableAudioVolumeEvaluation(interval: number): void;
  stopAllAudioEffects(): void;
  startSystemAudioLoopback(): void;
  stopSystemAudioLoopback(): void;

  getCameraDevicesList(): DeviceRecord[];
  getMicDevicesList(): DeviceRecord[];
  getSpeakerDevicesList(): DeviceRecord[];
  getCurrentCameraDevice(): DeviceRecord;
  getCurrentMicDevice(): DeviceRecord;
  getCurrentSpeakerDevice(): DeviceRecord;
  setCurrentCameraDevice(deviceId: string): void;
  setCurrentMicDevice(deviceId: string): void;
  setCurrentSpeakerDevice(deviceId: string): void;
  getCurrentMicDeviceVolume(): number;
  setCurrentMicDeviceVolume(volume: number): void;
  getCurrentSpeakerVolume(): number;
  setCurrentSpeakerVolume(volume: number): void;
  startCameraDeviceTest(view: HTMLElement): void;
  stopCameraDeviceTest(): void;
  startMicDeviceTest(interval: number): void;
  stopMicDeviceTest(): void;
  /** Absolute path of a sound file. */
  startSpeakerDeviceTest(path: string): void;
  stopSpeakerDeviceTest(): void;

  getScreenCaptureSources(
    thumbWidth: number,
    thumbHeight: number,
    iconWidth?: number,
    iconHeight?: number,
  ): ScreenSource[];
  selectScreenCaptureTarget(
    type: number,
    sourceId: string,
    sourceName: string,
    rectangle: CaptureRectangle,
    captureMouse: boolean,
    highlight: boolean,
    params?: VideoEncoderParams,
  ): void;
  /**
   * Asks the user to choose in the browser's picker; answered by `onScreenCaptureStarted` or
   * `onScreenCaptureCancelled`. While a capture runs, its source changes in place.
   */
  startScreenCapture(
    view: HTMLElement | null,
    streamType: VideoStreamType,
    params?: VideoEncoderParams,
  ): void;
  stopScreenCapture(): void;
  pauseScreenCapture(): void;
  resumeScreenCapture(): void;

  /** False: not sent, outside a room, from an audience member, or over `COMMAND_LIMITS`. */
  sendCustomCmdMsg(cmdId: number, text: string, reliable?: boolean, ordered?: boolean): boolean;
  startPublishing(streamId: string, streamType: VideoStreamType): void;
  setMixTranscodingConfig(config: unknown): void;

  initPluginManager(): void;
  destroyPluginManager(): void;
  addPlugin(plugin: { id: string; path: string; type: number }): void;
  removePlugin(id: string): void;
  getPluginList(): EnginePlugin[];
  setPluginCallback(callback: PluginCallback): void;
}

/** Functions of the desktop client for the engine; all are optional. */
export interface AvHost {
  captureSources?(): CaptureSource[];
  systemInfo?(): Promise<SystemFigures>;
  /** Address of a file; a relative path lies below the program's folder. */
  fileUrl?(path: string): string;
  log?(line: string): void;
}

/** Creates engines. Await `prepare` first: it reads the device lists, which engines answer at once. */
export interface AvPlatform {
  prepare(): Promise<void>;
  createEngine(): AvEngine;
}
