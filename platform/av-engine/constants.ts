export { COMMAND_LIMITS } from './wire';

/**
 * Two-way tables: name → number and number → name. Members keep their known names, because settings and
 * server configuration store them. Configurable values begin at 1, as 0 means "keep the default".
 */

export enum AppScene {
  TRTCAppSceneVideoCall = 0,
  TRTCAppSceneLIVE = 1,
}

export enum RoleType {
  TRTCRoleAnchor = 20,
  TRTCRoleAudience = 21,
}

export enum VideoStreamType {
  TRTCVideoStreamTypeBig = 0,
  TRTCVideoStreamTypeSmall = 1,
  /** The second picture of a member: a shared screen. */
  TRTCVideoStreamTypeSub = 2,
}

export enum VideoResolution {
  TRTCVideoResolution_120_120 = 1,
  TRTCVideoResolution_320_180,
  TRTCVideoResolution_640_360,
  TRTCVideoResolution_960_540,
  TRTCVideoResolution_1280_720,
  TRTCVideoResolution_1920_1080,
}

export enum VideoResolutionMode {
  TRTCVideoResolutionModeLandscape = 1,
}

export enum VideoFillMode {
  /** Fills the view; what does not fit is cut off. */
  TRTCVideoFillMode_Fill = 1,
  /** Shown whole, with bars. */
  TRTCVideoFillMode_Fit = 2,
}

export enum VideoMirrorType {
  TRTCVideoMirrorType_Enable = 1,
  TRTCVideoMirrorType_Disable = 2,
}

export enum VideoRotation {
  TRTCVideoRotation0 = 0,
}

export enum VideoQosPreference {
  TRTCVideoQosPreferenceSmooth = 1,
}

export enum QosControlMode {
  TRTCQosControlModeServer = 1,
}

export enum AudioQuality {
  TRTCAudioQualitySpeech = 1,
  TRTCAudioQualityDefault = 2,
  TRTCAudioQualityMusic = 3,
}

export enum BeautyStyle {
  TRTCBeautyStyleSmooth = 1,
  TRTCBeautyStyleNature = 2,
}

export enum NetworkQuality {
  Unknown,
  Excellent,
  Good,
  Poor,
  Bad,
  VeryBad,
  Down,
}

export enum LeaveReason {
  Left,
  TimedOut,
  Removed,
}

/** Kinds of screen captures; the first two are also the types of capture sources. */
export const CAPTURED = { window: 0, screen: 1, tab: 2 } as const;
export const CAPTURE_PAUSED = { minimised: 2, hidden: 3 } as const;
export const CAPTURE_RESUMED = 0;
export const CAPTURE_STOPPED = { byClient: 0, windowClosed: 1 } as const;

/** Width and height as the name says them. */
export function resolutionSize(resolution: VideoResolution): { width: number; height: number } | undefined {
  const [, width, height] = /_(\d+)_(\d+)$/.exec(VideoResolution[resolution] ?? '') ?? [];
  return width ? { width: Number(width), height: Number(height) } : undefined;
}
