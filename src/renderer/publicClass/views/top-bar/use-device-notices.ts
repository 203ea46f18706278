/*
 * Listens for device changes for as long as the owning scope lives. Cameras and microphones coming
 * or going are announced in a toast, the store's chosen ids are brought up to date, and the stage
 * is told whether a camera is left. Speakers are ignored.
 */
import { onScopeDispose } from 'vue';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { usePublicClass } from '../../page';
import { useStatusBarModule } from '../../store';

/** Says what was plugged in or out, and keeps the chosen devices true. */
export function useDeviceNotices(): void {
  const { quorvoTrtc, stage } = usePublicClass().services;
  const { devices } = quorvoTrtc;
  const bar = useStatusBarModule();

  onScopeDispose(
    devices.on('onDeviceChange', (kind, change) => {
      if (kind === 'speaker') return;
      const isCamera = kind === 'camera';
      if (change !== 'active') {
        const what = t(change === 'added' ? 'l_insertedOrRemoved2Inserted' : 'l_insertedOrRemoved2Removed');
        const device = t(isCamera ? 'l_insertedOrRemoved3Camera' : 'l_insertedOrRemoved3Mic');
        toast.success(t('l_insertedOrRemoved1') + what + device);
      }
      const current = isCamera ? devices.getCurrentCameraDevice() : devices.getCurrentMicDevice();
      // A newly added device does not displace a choice already stored; it fills only an empty
      // one.
      if (change !== 'added' || !bar.deviceIdMap[kind]) bar.deviceIdMap[kind] = current.deviceId;
      if (isCamera) void stage.devices.followCamera(devices.getCameraDevicesList().length > 0);
    }),
  );
}
