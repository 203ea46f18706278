import type { DeviceKind } from '@foundation/devices/texts';
import { deviceOf } from '@foundation/devices/use-device';
import { toast } from '@foundation/ui';
import { endWithScope } from '@foundation/utilities/end-with-scope';
import { useClassroom } from '../../page';
import { deviceErrorText } from './feedback-texts';

/** A device that comes back at once is no error to the user. */
const ERROR_PATIENCE_MS = 3500;

/** Tells of cameras, microphones and loudspeakers that fail, for as long as they do. */
export function useDeviceErrors(isTold = () => true): void {
  const { quorvoTrtc } = useClassroom().services;
  /** Each takes back what is said, or about to be said, of a device. */
  const ends: Partial<Record<DeviceKind, () => void>> = {};

  function tell(kind: DeviceKind, text: string): void {
    ends[kind]?.();
    const timer = setTimeout(() => {
      const notice = toast.error(text);
      ends[kind] = () => notice.close();
    }, ERROR_PATIENCE_MS);
    ends[kind] = () => clearTimeout(timer);
  }

  endWithScope(
    quorvoTrtc.on('onError', (code) => {
      const text = deviceErrorText(code);
      const kind = deviceOf(code);
      if (text && kind && isTold()) tell(kind, text);
    }),
    quorvoTrtc.devices.on('onDeviceTried', (kind) => ends[kind]?.()),
    // Whoever takes the devices over hears of the failure himself.
    () => Object.values(ends).forEach((end) => end()),
  );
}
