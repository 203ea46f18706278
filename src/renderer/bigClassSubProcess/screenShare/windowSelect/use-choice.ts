/*
 * Turns the selected source into the choice that the class receives. `confirm` waits until the
 * status bar has reported itself, then sends the choice and remembers it in the list's `lastId`.
 * `forget` and `tellGone` drop that memory when the shared window is gone. `isClosing` calls off a
 * confirmation that is still waiting.
 */
import { nextTick, ref, type Ref } from 'vue';
import { subWindowIpc as ipc } from '@classroom/bridge';
import { useScreenShareModule, type StoreCopy } from '@classroom/store';
import { t } from '@foundation/language';
import { SystemInfo } from '@foundation/settings';
import { isConfirmed, toast } from '@foundation/ui';
import { shareWindowText } from '../texts';
import type { useSourceList } from './use-source-list';
import type { useStatusBar } from './use-status-bar';

interface Parts {
  copy: StoreCopy;
  list: ReturnType<typeof useSourceList>;
  statusBar: ReturnType<typeof useStatusBar>;
  isClosing: Readonly<Ref<boolean>>;
}

/** What is to be shared, and its way to the class. */
export function useChoice({ copy, list, statusBar, isClosing }: Parts) {
  const share = useScreenShareModule();
  const isConfirming = ref(false);
  let isSoundShared = !SystemInfo.isMac();
  // On a Mac the sound is on only if the store says so; elsewhere it is on from the start, and a
  // false in the store leaves it on.
  void copy.ready.then(() => (isSoundShared = share.getIsShareSound || isSoundShared));

  const choice = () => ({
    selectScreenId: list.selectedId.value,
    isShareSound: isSoundShared,
    tabType: list.isWindow(list.selectedId.value) ? 'window' : 'screen',
  });

  async function confirm(): Promise<void> {
    if (list.isLoading.value || isConfirming.value) return;
    isConfirming.value = true;
    const isEndable = await statusBar.hasCome(isClosing);
    isConfirming.value = false;
    // Asked before the result is looked at: the wait also ends when the window closes, and that is
    // no error to report.
    if (isClosing.value) return;
    if (!isEndable) {
      ipc.consoleLog('Screen share: the status bar has not reported itself');
      toast.error(shareWindowText('notReady'));
      return;
    }
    await nextTick();
    ipc.notifyBigClassRenderer('confirm-share', choice());
    // The next opening selects this source again if it is a window that still exists, unless it
    // comes from the left bar.
    list.lastId.value = list.selectedId.value;
  }

  function forget(): void {
    list.lastId.value = '';
    list.selectDesktop();
  }

  /** The shared window has been closed. */
  async function tellGone(): Promise<void> {
    const isKnown = await isConfirmed({
      title: t('c_tips'),
      message: t('c_shareWinClosed'),
      confirmText: t('sure'),
      cancelText: '',
      buttonRightDown: true,
      isShadowClose: false,
      width: 480,
    });
    if (!isKnown) return;
    forget();
    list.getScreenList();
  }

  return { choice, isConfirming, confirm, forget, tellGone };
}
