/*
 * Supplies a self-drawn title bar with its buttons, their looks and their actions. One flag, asked
 * for at the start and then kept up by an event, means full screen on macOS and maximised
 * elsewhere; it decides both what a press requests and which icon is shown.
 */
import { onScopeDispose, ref } from 'vue';
import type { PageName } from '@common/pages';
import type { IconName } from '../../icons';
import { usePage } from '../../page';
import { SystemInfo } from '../../settings';
import { uiText } from '../texts';

type WindowButton = 'close' | 'minimize' | 'maximize';

/** The buttons of a window that draws its own title bar, in the system's order. */
export function useWindowButtons(name: PageName, close: () => void) {
  const { ipc } = usePage();
  const isMac = SystemInfo.isMac();
  const isFullScreen = ref(Boolean(ipc.getWindowInfo(name, isMac ? 'isFullScreen' : 'isMaximized')));
  const buttons: WindowButton[] = isMac
    ? ['close', 'minimize', 'maximize']
    : ['minimize', 'maximize', 'close'];

  function press(button: WindowButton): void {
    // Closing is left to the caller's function; the other buttons go straight to the window.
    if (button === 'close') close();
    else if (button === 'minimize') ipc.setWindow('minimize', { name });
    else if (isMac) ipc.setWindow('setFullScreen', { name, args: [!isFullScreen.value] });
    else ipc.setWindow(isFullScreen.value ? 'unmaximize' : 'maximize', { name });
  }

  /** Props of the `UiIconButton` for a window button. */
  function lookOf(button: WindowButton): { name: IconName; label: string; disabled: boolean } {
    // A maximised window on Windows gets `win-restore` and the label for `restore`; otherwise both
    // come from `maximize`.
    const shown = button === 'maximize' && isFullScreen.value ? 'restore' : button;
    return {
      name: `${isMac ? 'mac' : 'win'}-${shown}`,
      label: uiText(shown),
      // macOS can't put a full screen away.
      disabled: isMac && isFullScreen.value && button === 'minimize',
    };
  }

  // `press` never sets the flag itself, so icon and next action change only when this event
  // arrives.
  onScopeDispose(ipc.registerIpcEvent('fullScreen', (flag) => (isFullScreen.value = Boolean(flag))));

  return { buttons, press, lookOf };
}
