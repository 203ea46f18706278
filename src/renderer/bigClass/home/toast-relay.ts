import { bigClassIpc } from '@classroom/bridge';
import { useScreenShareModule } from '@classroom/store';
import { setToastRelay } from '@foundation/ui';

/**
 * While the own screen is shared the class window is out of sight: the status bar shows its toasts. It has no
 * buttons for them, so what can be answered waits here as well, and so does what stays until it is over.
 */
export function relayToasts(): void {
  setToastRelay(({ type, message, duration, button, stay }) => {
    if (!useScreenShareModule().getIsSelfScreenSharing || typeof message === 'object') return false;
    bigClassIpc.sendToStatusBarWindow({ type, message, duration });
    return !(button || stay);
  });
}
