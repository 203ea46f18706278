/*
 * Follows the events of the audio and video engine and keeps the store's list of visible cameras
 * in step with them. A first frame or an available remote view adds a user, while an unavailable
 * view or an error of the own camera removes one. The listeners are handed to `endWithScope`, and
 * the notices to the user are left to `useDeviceErrors`.
 */
import { endWithScope } from '@foundation/utilities/end-with-scope';
import { useOperateAuthModule, usePersonalInfoModule } from '@classroom/store';
import { bigClassKpiReport } from '@foundation/reports';
import { VideoStreamType } from '@platform/av-engine/constants';
import { useClassroom } from '../../page';
import { useDeviceErrors } from './use-device-errors';

const VOLUME_REPORT_MS = 200;
const CAMERA_ERRORS = [1111, 1112, 1301, 1314, 1316];

/** Keeps the list of cameras whose picture is there, and reports broken devices. */
export function useCameras(): void {
  const { services } = useClassroom();
  const { quorvoTrtc } = services;
  const members = useOperateAuthModule();
  const self = usePersonalInfoModule();

  function reportError(given: number): void {
    // Codes may come negative: -1314 and 1314 both count as 1314. All are reported, but only those
    // in the list take the own camera away.
    const code = Math.abs(given);
    bigClassKpiReport({ api_msg: `trtc错误码${code}` }, { kpi_key: 'onError' });
    if (CAMERA_ERRORS.includes(code)) members.removeCameraOpenId(self.getSelfUserId);
  }

  function receiveFirstFrame(userId: string, streamType: VideoStreamType): void {
    // The sub stream is not the camera's picture. Without a user id, the frame is the user's own.
    if (streamType === VideoStreamType.TRTCVideoStreamTypeSub) return;
    members.addCameraOpenId(userId || self.getSelfUserId);
  }

  useDeviceErrors();
  endWithScope(
    quorvoTrtc.on('onError', reportError),
    quorvoTrtc.on('onFirstVideoFrame', receiveFirstFrame),
    quorvoTrtc.on('start-remote-view', (userId, isAvailable) => {
      if (isAvailable) members.addCameraOpenId(userId);
      else members.removeCameraOpenId(userId);
    }),
  );
  quorvoTrtc.enableAudioVolumeEvaluation(VOLUME_REPORT_MS);
}
