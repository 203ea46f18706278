import { until } from '@vueuse/core';
import { ref, type Ref } from 'vue';
import { subWindowIpc as ipc } from '@classroom/bridge';
import { useRootStore } from '@classroom/store';
import { endWithScope } from '@foundation/utilities/end-with-scope';

export const STATUS_BAR = 'bigClassScreenShareStatusBar';
const PATIENCE_MS = 5000;

/** The window in which a share is ended: none may begin before it has reported itself. */
export function useStatusBar() {
  const root = useRootStore();
  const isThere = ref(false);
  endWithScope(
    ipc.registerIpcEvent('screen-share-status-bar-initialized', () => void (isThere.value = true)),
  );

  return {
    call(): void {
      if (!root.getSubWinCreated.includes(STATUS_BAR)) ipc.createWindow(STATUS_BAR);
      else if (!isThere.value) ipc.sendToTargetWindow(STATUS_BAR, 'on-refresh');
    },
    /** Slow machines take seconds to create it. False when it doesn't come. */
    async hasCome(isCalledOff: Readonly<Ref<boolean>>): Promise<boolean> {
      await until(() => isThere.value || isCalledOff.value).toBe(true, { timeout: PATIENCE_MS });
      return isThere.value;
    },
  };
}
