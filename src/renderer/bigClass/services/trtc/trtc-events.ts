import type { EngineStatistics, UserQuality, UserVolume } from '@platform/av-engine';
import type { VideoStreamType } from '@platform/av-engine/constants';

export interface TrtcEvents {
  /** The entry was asked for; the IM entry begins on it. */
  'trtc-init': [];
  'enterRoom-callback': [ownId: string];
  /** Errors and warnings; codes are negative or positive. */
  onError: [code: number];
  onSwitchRoleAnchorSuc: [];
  'start-remote-view': [userId: string, isAvailable: boolean];
  /** `userId` "" is the own user. */
  'on-users-voice-volume': [volumes: UserVolume[]];
  onNetworkQuality: [{ localQuality: UserQuality; remoteQuality: UserQuality[] }];
  onStatistics: [statistics: EngineStatistics];
  'on-exit-room': [];
  /** Tried again by itself. */
  'entry-refused': [];
  'on-recv-custom-cmd-msg': [{ cmdId: number; msg: string; userId: string }];
  /** `userId` "" is the own user. */
  onFirstVideoFrame: [userId: string, streamType: VideoStreamType];
}
