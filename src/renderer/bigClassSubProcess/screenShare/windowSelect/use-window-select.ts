import { until } from '@vueuse/core';
import { computed, nextTick, onScopeDispose, ref } from 'vue';
import { OpenWindowFrom, subWindowIpc as ipc } from '@classroom/bridge';
import { usePersonalInfoModule, useRootStore, useScreenShareModule, type StoreCopy } from '@classroom/store';
import { SystemInfo } from '@foundation/settings';
import { t } from '@foundation/language';
import { isConfirmed, toast } from '@foundation/ui';
import { shareWindowText } from '../texts';
import { useSourceList } from './use-source-list';

const SELF = 'bigClassScreenShareWindowSelect';
const STATUS_BAR = 'bigClassScreenShareStatusBar';
const STATUS_BAR_PATIENCE_MS = 5000;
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
  const root = useRootStore();
  const self = usePersonalInfoModule();
  const share = useScreenShareModule();

  const from = ref<OpenWindowFrom>();
  const mode = ref('single');
  const isClosing = ref(false);
  /** Until the status bar has reported itself a share could not be ended. */
  const hasStatusBar = ref(false);
  const isConfirming = ref(false);
  let isSoundShared = !SystemInfo.isMac();

  const list = useSourceList({ mode, from, onFailed: () => closeWindow() });
  const { selectedId, lastId, isLoading, selectDesktop, getScreenList } = list;
  const isInvitation = computed(() => mode.value === 'multi' && from.value !== OpenWindowFrom.statusBar);

  /* Opening and closing. */

  let isShown = false;

  function open({ mode: nextMode, from: nextFrom, bounds, boundsFollowBigClass = true }: Opening = {}): void {
    // All students are asked at the beginning, and each once more in his turn: he can be choosing already.
    const isRepeated = isShown && isInvitation.value && nextFrom === OpenWindowFrom.multiShare;
    isShown = true;
    if (isRepeated) return;
    from.value = nextFrom;
    const isFromStatusBar = nextFrom === OpenWindowFrom.statusBar;
    if (!isFromStatusBar) mode.value = nextMode === 'multi' ? 'multi' : 'single';
    if (!lastId.value || nextFrom === OpenWindowFrom.leftBar) selectDesktop();
    if (isFromStatusBar) {
      ipc.setBigClassDisplayWindow(SELF, { type: 'show', data: { boundsFollowBigClass, ...bounds } });
    }
    clearTimeout(hiding);
    getScreenList();
    if (!root.getSubWinCreated.includes(STATUS_BAR)) ipc.createWindow(STATUS_BAR);
    else if (!hasStatusBar.value) ipc.sendToTargetWindow(STATUS_BAR, 'on-refresh');
  }

  let hiding: ReturnType<typeof setTimeout> | undefined;

  function closeWindow(isRejecting = false): void {
    list.stopWaiting();
    isShown = false;
    isClosing.value = true;
    clearTimeout(hiding);
    hiding = setTimeout(() => {
      ipc.setBigClassDisplayWindow(SELF, { type: 'hide' });
      ipc.sendToTargetWindow(STATUS_BAR, 'window-select-hide');
      if (isRejecting) ipc.notifyBigClassRenderer('reject-share', choice());
      ipc.notifyBigClassRenderer('window-select-hide');
      isLoading.value = true;
    }, HIDE_MS);
  }

  /* The choice. */

  const choice = () => ({
    selectScreenId: selectedId.value,
    isShareSound: isSoundShared,
    tabType: list.isWindow(selectedId.value) ? 'window' : 'screen',
  });

  async function confirm(): Promise<void> {
    if (isLoading.value || isConfirming.value) return;
    isConfirming.value = true;
    // The status bar is created when this window opens, and takes longer on a slow machine.
    await until(() => hasStatusBar.value || isClosing.value).toBe(true, { timeout: STATUS_BAR_PATIENCE_MS });
    isConfirming.value = false;
    if (isClosing.value) return;
    if (!hasStatusBar.value) {
      ipc.consoleLog('Screen share: the status bar has not reported itself');
      toast.error(shareWindowText('notReady'));
      return;
    }
    await nextTick();
    ipc.notifyBigClassRenderer('confirm-share', choice());
    lastId.value = selectedId.value;
  }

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
    lastId.value = '';
    selectDesktop();
    getScreenList();
  }

  const close = () => closeWindow();
  const stops = [
    ipc.registerIpcEvent('window-select-show', open),
    ipc.registerIpcEvent('get-screen-list', (sources) => {
      if (list.showSources(sources)) isClosing.value = false;
    }),
    ipc.registerIpcEvent('window-select-hide', close),
    // This can arrive late, when the student has already been asked to share again.
    ipc.registerIpcEvent('quit-screen-share', () => isInvitation.value || close()),
    ipc.registerIpcEvent('passive-exit', close),
    ipc.registerIpcEvent('abnormal-situation', () => void tellGone()),
    ipc.registerIpcEvent('screen-share-status-bar-initialized', () => void (hasStatusBar.value = true)),
    ipc.registerIpcEvent('shared-app-hidden', selectDesktop),
    ipc.registerIpcEvent('shared-app-closed', () => {
      lastId.value = '';
      selectDesktop();
    }),
    // The system's own close button.
    ipc.registerIpcEvent('closeRequest', () => closeWindow(isInvitation.value)),
  ];
  void copy.ready.then(() => {
    isSoundShared = share.getIsShareSound || isSoundShared;
    // The class answers with what this window is to be opened for.
    ipc.notifyBigClassRenderer('window-select-show');
  });
  onScopeDispose(() => {
    stops.forEach((stop) => stop());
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
