import { onScopeDispose } from 'vue';
import { deviceText } from '@foundation/devices/texts';
import { toast } from '@foundation/ui';
import type { DeviceKind } from '@platform/av-engine';
import { useClassroom } from '../../page';
import { classDeviceText } from './texts';

/** Says which device takes the place of one that was pulled out. */
export function useUnplugNotice(): void {
  const { quorvoTrtc } = useClassroom().services;
  const currentName = (kind: DeviceKind) =>
    ({
      camera: quorvoTrtc.devices.getCurrentCameraDevice,
      microphone: quorvoTrtc.devices.getCurrentMicDevice,
      speaker: quorvoTrtc.devices.getCurrentSpeakerDevice,
    })[kind]().deviceName;

  /** The engine reports the removed device first, and right after it the one that it uses instead. */
  let removed: DeviceKind | undefined;

  onScopeDispose(
    quorvoTrtc.devices.on('onDeviceChange', (kind, change) => {
      const device = deviceText(kind);
      const name = currentName(kind);
      if (change === 'removed') {
        removed = kind;
        queueMicrotask(() => (removed = undefined));
        if (!name) toast.error(classDeviceText('isGone', { device }));
      } else if (change === 'active' && removed === kind) {
        toast.warning(classDeviceText('isUnplugged', { device, name }));
      }
    }),
  );
}
