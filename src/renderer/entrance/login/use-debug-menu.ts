import { LocalStore } from '@foundation/settings';
import { useEntrance } from '../page';

const CLICKS = 8;
const LONGEST_PAUSE_MS = 500;

declare global {
  interface Window {
    /** For the developer console, once the debug menu has been opened. */
    storage?: typeof LocalStore;
  }
}

/** For support: the ninth click of a quick run opens the debug menu. */
export function useDebugMenu() {
  const { ipc } = useEntrance();
  let count = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function openDebugMenu(): void {
    clearTimeout(timer);
    if (count < CLICKS) {
      count += 1;
      timer = setTimeout(() => (count = 0), LONGEST_PAUSE_MS);
      return;
    }
    count = 0;
    window.storage = LocalStore;
    ipc.openDebugMenu();
  }
  return { openDebugMenu };
}
