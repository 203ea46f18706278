import type {
  DeviceChange,
  DeviceKind,
  EngineStatistics,
  ScreenSource,
  UserQuality,
  UserVolume,
} from '@platform/av-engine';
import type { VideoStreamType } from '@platform/av-engine/constants';

export interface TrtcEvents {
  /** The entry was asked for; the IM entry begins on it. */
  'trtc-init': [];
  'enterRoom-callback': [ownId: string];
  /** Errors and warnings; codes are negative or positive. */
  onError: [code: number];
  onSwitchRoleAnchorSuc: [];
  'start-remote-view': [userId: string, isAvailable: boolean];
  'start-subStream-view': [userId: string];
  'stop-subStream-view': [userId: string];
  /** `userId` "" is the own user. */
  'on-users-voice-volume': [volumes: UserVolume[]];
  'test-mic-volume': [volume: number];
  'test-speaker-volume': [volume: number];
  onDeviceChange: [kind: DeviceKind, change: DeviceChange];
  onNetworkQuality: [{ localQuality: UserQuality; remoteQuality: UserQuality[] }];
  onStatistics: [statistics: EngineStatistics];
  'on-exit-room': [];
  'on-recv-custom-cmd-msg': [{ cmdId: number; msg: string; userId: string }];
  /** The user has chosen; one of the engine's `CAPTURED`. */
  'on-screen-capture-started': [surface: number];
  'on-screen-capture-cancelled': [];
  'on-screen-capture-paused': [reason: number];
  'on-screen-capture-resumed': [reason: number];
  'on-screen-capture-stopped': [reason: number];
  'show-screen-list': [sources: ScreenSource[]];
  /** Newer thumbnails are ready. */
  'screen-list-refreshed': [];
  /** `userId` "" is the own user. */
  onFirstVideoFrame: [userId: string, streamType: VideoStreamType];
}
