import { onScopeDispose } from 'vue';
import { SystemInfo } from '@foundation/settings';
import { usePublicClass } from '../../page';

/** On macOS nothing is drawn while nobody sees the window; sending goes on. */
export function useHiddenWindow(): void {
  const { ipc, services } = usePublicClass();
  if (!SystemInfo.isMac()) return;
  onScopeDispose(
    ipc.registerIpcEvent('change-window-status', (status) =>
      services.quorvoTrtc.setEnableRenderFrame(status === 'restore' || status === 'show'),
    ),
  );
}
