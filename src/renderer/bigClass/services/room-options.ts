import type { AppScene } from '@platform/av-engine/constants';
import type { RoleCode } from '@common/records';

/** Encoder settings of the lesson's configuration; missing ones and zeros leave the usual values. */
export type TrtcVideoOptions = Partial<
  Record<
    | 'smallVideoResolution'
    | 'smallVideoFps'
    | 'smallVideoBitrate'
    | 'smallVideoMinVideoBitrate'
    | 'bigVideoResolution'
    | 'bigVideoFps'
    | 'bigVideoBitrate'
    | 'bigVideoMinVideoBitrate'
    | 'screenCaptureResolution'
    | 'screenCaptureFps'
    | 'screenCaptureBitrate'
    | 'audioQuality'
    | 'videoQosPreference'
    | 'renderMode',
    number
  >
> & {
  enableDoubleStream?: boolean;
  /** Name → request of the engine's experimental interface. */
  audio3AConf?: Record<string, { api: string; params: unknown }>;
};

/** Parameters of all real-time services for the lesson's room. One object, filled by `initOptions`. */
export interface RoomOptions {
  appScene: AppScene;
  userId: string;
  roomId: string;
  role: RoleCode;
  lessonId: string;
  /** `userSig` is a credential: it stands in no log or report. */
  sdkInfo: { sdkAppId: number; userSig: string };
  /** Starts on the podium. */
  onPlatform: boolean;
  isHiddenVideo: boolean;
  _trtcVideoOptions: TrtcVideoOptions;
  /** Of the board's area. */
  domId: string;
  dom: HTMLElement | null;
}
