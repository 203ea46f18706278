import { onScopeDispose } from 'vue';
import { toast } from '@foundation/ui';
import type { DeviceKind } from '@platform/av-engine';
import { useClassroom } from '../../page';
import { deviceText } from './texts';

/** Says which device takes the place of one that was pulled out. */
export function useUnplugNotice(): void {
  const { quorvoTrtc } = useClassroom().services;
  const currentName = (kind: DeviceKind) =>
    ({
      camera: quorvoTrtc.getCurrentCameraDevice,
      microphone: quorvoTrtc.getCurrentMicDevice,
      speaker: quorvoTrtc.getCurrentSpeakerDevice,
    })[kind]().deviceName;

  /** The engine first names what is gone, then what it uses instead, in one go. */
  let removed: DeviceKind | undefined;

  onScopeDispose(
    quorvoTrtc.on('onDeviceChange', (kind, change) => {
      const device = deviceText(kind);
      const name = currentName(kind);
      if (change === 'removed') {
        removed = kind;
        queueMicrotask(() => (removed = undefined));
        if (!name) toast.error(deviceText('isGone', { device }));
      } else if (change === 'active' && removed === kind) {
        toast.warning(deviceText('isUnplugged', { device, name }));
      }
    }),
  );
}
