import { onScopeDispose } from 'vue';
import { ScreenShareEnums } from '@classroom/constants';
import { usePersonalInfoModule, useScreenShareModule, type SourceKind } from '@classroom/store';
import type { Flag } from '@common/records';
import { t } from '@foundation/language';
import { isConfirmed, toast } from '@foundation/ui';
import { ENGINE_ERRORS } from '@platform/av-engine/errors';
import { CAPTURE_PAUSED, CAPTURE_STOPPED } from '@platform/av-engine/constants';
import { clearBoard } from '../../orders/clear-board';
import { useClassroom } from '../../page';
import { sendOrder } from '../share-messages';
import { useRecordEnd } from '../use-record-end';
import { useOwnCapture } from './use-own-capture';
import type { ShareMode } from './use-source-picker';

const STATUS_BAR = 'bigClassScreenShareStatusBar';
const { captureEvents } = ScreenShareEnums;
/** The status bar shows notices from then on, one at a time. */
const FIRST_NOTICE_MS = 2000;
const NOTICE_MS = 3000;
/** Whoever is about to show a film has to read it. */
const SILENCE_MS = 8000;

interface OwnShareEvents {
  startScreenCapture(mode: ShareMode): void;
  stopScreenCapture(): void;
}

/** The screen or window of this machine that the class sees. */
export function useOwnShare(events: OwnShareEvents) {
  const { services, ipc } = useClassroom();
  const { quorvoTrtc, ToolService } = services;
  const share = useScreenShareModule();
  const self = usePersonalInfoModule();
  const { isRunning, isCaptured, capture, forgetChoice, release } = useOwnCapture();

  /** The capture runs: the room becomes a strip of videos. Again after a change of the source. */
  function begin(mode: ShareMode, kind: SourceKind): void {
    share.commit('updateCurrentSharingUserSelectTabType', kind);
    share.commit('updateCurrentIsSharing', true);
    ipc.allowRemoteControl(mode === 'multi' && kind === 'screen');
    events.startScreenCapture(mode);
    if (!self.selfIsStaff) return;
    const notices = [
      ...(clearBoard(services) ? [() => toast.error(t('c_videoZoomInWhileScreenSharing'))] : []),
      ...(quorvoTrtc.screens.hasSound
        ? []
        : [() => toast.info({ message: t('c_shareWithoutSound'), duration: SILENCE_MS })]),
    ];
    notices.forEach((show, index) =>
      setTimeout(() => isRunning() && show(), FIRST_NOTICE_MS + index * NOTICE_MS),
    );
  }

  const holdsSingle = () => share.getIsSingleShare && share.getIsSelfScreenSharing;

  /* The server's record names who holds the only share; it is cleared by him alone. */

  const storeSingle = (is_multi_share: Flag) =>
    ToolService.setSingleScreenShare({ controller_id: self.getSelfUserId, is_multi_share });
  const recordSingle = () => void storeSingle(1).catch(ipc.logFailure);
  const recordSingleEnd = useRecordEnd(
    () => storeSingle(0),
    () => !holdsSingle(),
  );

  /** Ends the own share, and a choice of a screen that is still open. */
  function stop(): void {
    forgetChoice();
    if (isCaptured()) release();
    if (!isRunning()) return;
    ipc.allowRemoteControl(false);
    const wasSingle = holdsSingle();
    if (wasSingle) {
      share.commit('setScreenSharingType', '');
      share.commit('resetCurrentScreenSharingUser');
    }
    share.commit('updateCurrentIsSharing', false);
    share.commit('resetOperateBar');
    share.commit('setIsCanDrag', true);
    events.stopScreenCapture();
    if (!wasSingle) return;
    void recordSingleEnd();
    toast.success(t('c_screenShareEnded'));
  }

  /** The status bar goes, and the main process brings the room back. */
  function closeStatusBar(): void {
    ipc.sendToTargetWindow(STATUS_BAR, 'passive-exit');
    ipc.sendToTargetWindow('bigClassScreenShareWindowSelect', 'passive-exit');
  }

  const tellStatusBar = (type: string, reason: number) =>
    ipc.sendToTargetWindow(STATUS_BAR, 'trtc-callback', { type, reason });
  const tellPause = (isPaused: boolean) =>
    sendOrder(services, { action: 'paused', content: { puppetId: self.getSelfUserId, isPaused } });

  async function tellClosedWindow(): Promise<void> {
    share.commit('setIsCanDrag', false);
    const isKnown = await isConfirmed({
      title: t(share.getIsMultiShare ? 'c_multiScreenShareEnded' : 'c_screenShareEnded'),
      message: t('c_applicationIsClosed'),
      confirmText: t('sure'),
      cancelText: '',
      isShadowClose: false,
      buttonRightDown: true,
      confirmType: 'close-stop-screen-share',
      width: 480,
    });
    if (!isKnown || !isRunning()) return;
    closeStatusBar();
    stop();
  }

  const stops = [
    quorvoTrtc.on('onError', (code) => {
      if (code === ENGINE_ERRORS.screenCannotStart) toast.error(t('c_shareOpenFailed'));
    }),
    quorvoTrtc.screens.on('on-screen-capture-paused', (reason) => {
      tellStatusBar(captureEvents.paused, reason);
      if (reason === CAPTURE_PAUSED.minimised) tellPause(true);
    }),
    quorvoTrtc.screens.on('on-screen-capture-resumed', (reason) => {
      tellStatusBar(captureEvents.resumed, reason);
      tellPause(false);
    }),
    quorvoTrtc.screens.on('on-screen-capture-stopped', (reason) => {
      tellStatusBar(captureEvents.stopped, reason);
      // Ended before the class has been told of it.
      if (!isRunning()) return void (isCaptured() && release());
      if (reason === CAPTURE_STOPPED.windowClosed) void tellClosedWindow();
    }),
    ipc.registerIpcEvent('resume-screen-capture', () => quorvoTrtc.screens.resumeScreenCapture()),
    // The status bar has crashed and is loaded anew: without it nobody could end the share.
    ipc.registerIpcEvent('screen-share-status-bar-initialized', () => {
      if (isRunning()) events.startScreenCapture(share.getIsMultiShare ? 'multi' : 'single');
    }),
    // The recording follows the class again.
    ipc.registerIpcEvent('switch-record-Window', () => ipc.switchWindow()),
  ];
  // The class can be over before the status bar has reported the end of the share.
  onScopeDispose(() => {
    if (isRunning()) closeStatusBar();
    stop();
    stops.forEach((stopListening) => stopListening());
  });

  return { capture, begin, stop, isRunning, isCaptured, recordSingle, recordSingleEnd, closeStatusBar };
}
