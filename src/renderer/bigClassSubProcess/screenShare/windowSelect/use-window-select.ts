/*
 * Takes the picker from its opening to its closing. "window-select-show" leads to `open`, which
 * notes the occasion, asks for the sources and calls the status bar. `confirm` sends the choice
 * but leaves the window as it is; a hide message, a rejection, a failed list or the system's close
 * button goes through `closeWindow`. From then on `isClosing` is true, until a list with something
 * in it arrives.
 */
import { computed, onScopeDispose, ref } from 'vue';
import { OpenWindowFrom, subWindowIpc as ipc } from '@classroom/bridge';
import { usePersonalInfoModule, useScreenShareModule, type StoreCopy } from '@classroom/store';
import { t } from '@foundation/language';
import { endWithScope } from '@foundation/utilities/end-with-scope';
import { useChoice } from './use-choice';
import { useSourceList } from './use-source-list';
import { STATUS_BAR, useStatusBar } from './use-status-bar';

const SELF = 'bigClassScreenShareWindowSelect';
/** Cleared first, so that the next opening doesn't flash the old list. */
const HIDE_MS = 100;

interface Opening {
  mode?: string;
  from?: OpenWindowFrom;
  bounds?: { x: number; y: number };
  boundsFollowBigClass?: boolean;
}

/** Lets the user choose a screen or a window. The class checks the choice and closes this window. */
export function useWindowSelect(copy: StoreCopy) {
  const self = usePersonalInfoModule();
  const share = useScreenShareModule();

  const from = ref<OpenWindowFrom>();
  const mode = ref('single');
  const isClosing = ref(false);

  const list = useSourceList({ mode, from, onFailed: () => closeWindow() });
  const { selectedId, lastId, isLoading, selectDesktop, getScreenList } = list;
  const statusBar = useStatusBar();
  const { choice, isConfirming, confirm, forget, tellGone } = useChoice({ copy, list, statusBar, isClosing });
  // The origin counts as well, because an opening from the status bar keeps the mode of the one
  // before, which can be 'multi'.
  const isInvitation = computed(() => mode.value === 'multi' && from.value !== OpenWindowFrom.statusBar);

  let isShown = false;

  function open({ mode: nextMode, from: nextFrom, bounds, boundsFollowBigClass = true }: Opening = {}): void {
    // All students are asked at the beginning, and each once more in his turn: he can be choosing already.
    const isRepeated = isShown && isInvitation.value && nextFrom === OpenWindowFrom.multiShare;
    // Set only after `isRepeated` has asked whether the window was shown before.
    isShown = true;
    if (isRepeated) return;
    from.value = nextFrom;
    const isFromStatusBar = nextFrom === OpenWindowFrom.statusBar;
    if (!isFromStatusBar) mode.value = nextMode === 'multi' ? 'multi' : 'single';
    // In the other cases the selection waits for the list, where `showSources` takes up the last
    // source.
    if (!lastId.value || nextFrom === OpenWindowFrom.leftBar) selectDesktop();
    if (isFromStatusBar) {
      // Only the status bar's request shows the window from here. A place that came with it is
      // added to the order.
      ipc.setBigClassDisplayWindow(SELF, { type: 'show', data: { boundsFollowBigClass, ...bounds } });
    }
    // An opening within 100 ms of a close would otherwise be hidden by the timer that is still
    // due.
    clearTimeout(hiding);
    getScreenList();
    statusBar.call();
  }

  let hiding: ReturnType<typeof setTimeout> | undefined;

  function closeWindow(isRejecting = false): void {
    // Otherwise the wait for a list would run out after the closing and report a failure.
    list.stopWaiting();
    isShown = false;
    isClosing.value = true;
    clearTimeout(hiding);
    hiding = setTimeout(() => {
      ipc.setBigClassDisplayWindow(SELF, { type: 'hide' });
      // Lets the bar's button for this window go back to inactive.
      ipc.sendToTargetWindow(STATUS_BAR, 'window-select-hide');
      if (isRejecting) ipc.notifyBigClassRenderer('reject-share', choice());
      ipc.notifyBigClassRenderer('window-select-hide');
      isLoading.value = true;
    }, HIDE_MS);
  }

  // Drops what an event brings along. The bar sends an object with its hide message, and
  // `closeWindow` would take that for `isRejecting` and turn the share down.
  const close = () => closeWindow();
  endWithScope(
    ipc.registerIpcEvent('window-select-show', open),
    ipc.registerIpcEvent('get-screen-list', (sources) => {
      // When an awaited list is empty, `showSources` has already started the closing, so
      // `isClosing` has to stay true.
      if (list.showSources(sources)) isClosing.value = false;
    }),
    ipc.registerIpcEvent('window-select-hide', close),
    // This can arrive late, when the student has already been asked to share again.
    ipc.registerIpcEvent('quit-screen-share', () => isInvitation.value || close()),
    ipc.registerIpcEvent('passive-exit', close),
    ipc.registerIpcEvent('abnormal-situation', () => void tellGone()),
    ipc.registerIpcEvent('shared-app-hidden', selectDesktop),
    ipc.registerIpcEvent('shared-app-closed', forget),
    // The system's own close button.
    ipc.registerIpcEvent('closeRequest', () => closeWindow(isInvitation.value)),
  );
  // The class answers with what this window is to be opened for.
  void copy.ready.then(() => ipc.notifyBigClassRenderer('window-select-show'));
  onScopeDispose(() => {
    copy.stop();
    clearTimeout(hiding);
  });

  return {
    desktops: list.desktops,
    windows: list.windows,
    selectedId,
    isLoading,
    isClosing,
    isConfirming,
    isInvitation,
    title: computed(() => {
      // Asked before the mode, which may be left over from an invitation.
      if (from.value === OpenWindowFrom.statusBar) return t('c_newScreenShare');
      return t(mode.value === 'multi' ? 'c_mScreenShare' : 'c_sceenSharing');
    }),
    hint: computed(() =>
      isInvitation.value && list.allDesktops.value.length > 1 ? `*${t('secondScreenNotSupportShare')}` : '',
    ),
    mayClose: computed(() => self.selfIsStaff || share.getIsSelfScreenSharing),
    getScreenList,
    confirm,
    close,
    reject: () => closeWindow(true),
  };
}
