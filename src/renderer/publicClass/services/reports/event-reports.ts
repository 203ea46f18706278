import type { AvEvents, AvService, ScreenShareEvents } from '../contract';
import type { LiveErrorReports } from './error-reports';

const AV_EVENTS = [
  'onError',
  'onWarning',
  'enterRoomSuccess',
  'enterRoomFail',
  'onConnectionLost',
  'onTryToReconnect',
  'onConnectionRecovery',
  'onRemoteUserLeaveRoom',
  'onRemoteBoardLeaveRoom',
  'onSystemAudioLoopbackError',
  'on-exit-room',
] as const satisfies readonly (keyof AvEvents)[];

/** Events of the own share, and the names under which they are reported. */
const SCREEN_EVENTS = [
  ['paused', 'onScreenCapturePaused'],
  ['resumed', 'onScreenCaptureResumed'],
  ['stopped', 'onScreenCaptureStopped'],
] as const satisfies readonly (readonly [keyof ScreenShareEvents, string])[];

interface Services {
  quorvoTrtc: Pick<AvService, 'on' | 'screen'>;
  quorvoErrorReport: Pick<LiveErrorReports, 'listener'>;
}

/** Tells of everything that befalls sound and pictures: so a live that went wrong can be understood later. */
export function reportEvents({ quorvoTrtc, quorvoErrorReport }: Services): void {
  for (const name of AV_EVENTS) quorvoTrtc.on(name, quorvoErrorReport.listener(name));
  for (const [event, name] of SCREEN_EVENTS) quorvoTrtc.screen.on(event, quorvoErrorReport.listener(name));
}
