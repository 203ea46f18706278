/*
 * Supplies the window's buttons, in the order and with the icons of the platform, and the pin that
 * keeps the window on top. A press only sends a command through `ipc`; `isFullScreen` changes when
 * the `fullScreen` event reports it, and icons, labels and the next press follow from that. The
 * pin is shared by all calls in the page and stored for each room.
 */
import { onScopeDispose, ref } from 'vue';
import type { IconName } from '@foundation/icons';
import { t } from '@foundation/language';
import { LocalStore, SystemInfo } from '@foundation/settings';
import { toast } from '@foundation/ui';
import { useClassroom } from '../../page';
import { topBarText } from './texts';

export type WindowButton = 'close' | 'minimize' | 'maximize';

/** Of the page: an ended class has a new top bar. */
const isTack = ref(false);

/** Window buttons, full screen, and whether the window stays above all others in this room. */
export function useWindowControls() {
  const { services, ipc } = useClassroom();
  const isMac = SystemInfo.isMac();
  const name = 'bigClass';
  // Off macOS the same flag stands for a maximized window.
  const isFullScreen = ref(Boolean(ipc.getWindowInfo(name, isMac ? 'isFullScreen' : 'isMaximized')));
  const buttons: WindowButton[] = isMac
    ? ['close', 'minimize', 'maximize']
    : ['minimize', 'maximize', 'close'];

  function press(button: WindowButton): void {
    if (button === 'close') ipc.send('close', { name });
    else if (button === 'minimize') ipc.setWindow('minimize', { name });
    else if (isMac) ipc.setWindow('setFullScreen', { name, args: [!isFullScreen.value] });
    else ipc.setWindow(isFullScreen.value ? 'unmaximize' : 'maximize', { name });
  }

  /** What `UiIconButton` shows. */
  function lookOf(button: WindowButton): { name: IconName; label: string; disabled: boolean } {
    const shown = button === 'maximize' && isFullScreen.value ? 'restore' : button;
    return {
      name: `${isMac ? 'mac' : 'win'}-${shown}`,
      label: topBarText(shown),
      // macOS can't put a full screen away.
      disabled: isMac && isFullScreen.value && button === 'minimize',
    };
  }

  const tackKey = `isAlwaysOnTop-${services.lesson.getLessonData('roomId').roomId}` as const;

  function setTack(): void {
    isTack.value = !isTack.value;
    toast.info(t(isTack.value ? 'c_stickyTopSucceed' : 'c_stickyTopCancelled'));
    ipc.setWindow('setAlwaysOnTop', { name, args: [isTack.value] });
    LocalStore.setData({ [tackKey]: isTack.value });
  }
  // `setTack` flips the value, so it may run here only while the pin is off. Without the second
  // condition a new top bar in the same page would release the window and store `false`.
  if (LocalStore.getSingleData(tackKey) === true && !isTack.value) setTack();

  onScopeDispose(ipc.registerIpcEvent('fullScreen', (flag) => (isFullScreen.value = Boolean(flag))));

  return { isMac, buttons, press, lookOf, isTack, setTack };
}
