/*
 * Joins the bar's clock, notices, window and buttons into the course of one share. The class's
 * start message shows the bar and sets the clock going; capture events then change the tip and the
 * notices and keep the picker informed. A stopped capture, a forced exit or the user himself ends
 * it through `quit`. `isRunning` lets the opening and closing steps run once per share, and
 * `isReady` holds back presses until the store copy has arrived.
 */
import { onScopeDispose, ref } from 'vue';
import { subWindowIpc as ipc } from '@classroom/bridge';
import { ScreenShareEnums } from '@classroom/constants';
import { usePersonalInfoModule, type StoreCopy } from '@classroom/store';
import { t } from '@foundation/language';
import { CAPTURE_PAUSED, CAPTURE_STOPPED } from '@platform/av-engine/constants';
import type { Operation } from './operations';
import { useBarButtons } from './use-bar-buttons';
import { useBarClock } from './use-bar-clock';
import { useBarNotices } from './use-bar-notices';
import { useBarWindow } from './use-bar-window';

const PICKER = 'bigClassScreenShareWindowSelect';
const FIRST_FOLD_MS = 5000;
const WATCHED_TIP_MS = 5000;
const { captureEvents } = ScreenShareEnums;

/** Controls of the class in place of its window, while the user shares the screen. */
export function useStatusBar(copy: StoreCopy) {
  const self = usePersonalInfoModule();

  const isRunning = ref(false);
  const isReady = ref(false);
  const tipText = ref(t('c_screenShare'));
  const clock = useBarClock();
  const notices = useBarNotices({ isReady: () => isReady.value, isRunning: () => isRunning.value });
  const bar = useBarWindow(isRunning, notices);
  const buttons = useBarButtons(notices);

  void copy.ready.then(() => (isReady.value = true));
  /** Tells the picker that a share can be ended from here. */
  const announce = () => ipc.sendToTargetWindow(PICKER, 'screen-share-status-bar-initialized', {});

  function start({ time = 0 }: { time?: number }): void {
    tipText.value = t('c_screenShare');
    // A start message during a share only renews the clock, the fold timer and the toast; the
    // windows opened meanwhile keep their flags.
    if (!isRunning.value) {
      isRunning.value = true;
      buttons.reset();
      bar.show();
    }
    clock.start(time);
    // Has to follow `isRunning`, because `foldLater` sets no timer without a running share.
    bar.foldLater(FIRST_FOLD_MS);
    if (!self.selfIsStaff) {
      notices.showToast({ message: t('c_shareingAndTeacherWatch'), duration: WATCHED_TIP_MS });
    }
  }

  async function quit(): Promise<void> {
    if (!isRunning.value) return;
    // Set before the wait below, so that a second call, say a forced exit right after a stopped
    // capture, returns at once. The class is told last, when the bar's hiding has been ordered.
    isRunning.value = false;
    clock.stop();
    buttons.reset();
    notices.clear();
    await bar.hide();
    ipc.screenShareQuit();
  }

  function followCapture({ type, reason }: { type?: string; reason?: number }): void {
    const { longToasts } = notices;
    const isPaused = type === captureEvents.paused;
    // A stop without a numeric reason doesn't end the share.
    const isStopped = type === captureEvents.stopped && typeof reason === 'number';
    const isMinimised = isPaused && reason === CAPTURE_PAUSED.minimised;
    // Any event but a minimised window brings the usual text back, whereas the resume notice stays
    // until a resume with reason 0 or 2, or the end of the share.
    tipText.value = t(isMinimised ? 'c_shareingWinMin' : 'c_screenShare');
    if (isMinimised) longToasts.resumeToastState = true;
    if (type === captureEvents.resumed && (reason === 0 || reason === 2)) longToasts.resumeToastState = false;
    if (isPaused && reason === CAPTURE_PAUSED.hidden) {
      ipc.sendToTargetWindow(PICKER, 'shared-app-hidden', { hidden: true });
    }
    if (isStopped && reason === CAPTURE_STOPPED.windowClosed) {
      ipc.sendToTargetWindow(PICKER, 'shared-app-closed', { closed: true });
    }
    // Comes after the message about a closed window, so the picker hears of that before the share
    // is wound up.
    if (isStopped) void quit();
  }

  const stops = [
    ipc.registerIpcEvent('start-screen-share', start),
    ipc.registerIpcEvent('trtc-callback', followCapture),
    ipc.registerIpcEvent('passive-exit', () => void quit()),
    ipc.registerIpcEvent('on-refresh', () => {
      copy.refresh();
      announce();
    }),
  ];
  onScopeDispose(() => {
    stops.forEach((stop) => stop());
    copy.stop();
  });
  // Follows the registrations: the picker lets a share begin once it has heard this, and by then
  // `start` is listening.
  announce();

  return {
    ...bar,
    ...notices,
    ...buttons,
    tipText,
    clockText: clock.text,
    enter(): void {
      bar.unfold();
      notices.holdHands(true);
    },
    leave(): void {
      bar.foldLater();
      notices.holdHands(false);
    },
    // Takes the place of the `operate` spread from `buttons` above, so it must stay below it.
    // Presses before the state has arrived do nothing.
    operate: (operation: Operation) => isReady.value && buttons.operate(operation),
    quit,
  };
}
