import { onScopeDispose, watch } from 'vue';
import { failureText, untilAnswered } from '@foundation/http';
import { t } from '@foundation/language';
import { publicClassReport } from '@foundation/reports';
import { SystemInfo } from '@foundation/settings';
import { isConfirmed, toast, type Toast } from '@foundation/ui';
import type { ScreenSource } from '@platform/av-engine';
import { CAPTURE_STOPPED, CAPTURED } from '@platform/av-engine/constants';
import { usePublicClass } from '../page';
import { takeOverQuestion } from '../services/board/texts';
import { isOwn, keepWhatIsSeen, useMulTeachersModule, useRoomModule, useStatusBarModule } from '../store';
import { showPermissionGuide } from '../views/side-bar/permission-guide';
import { isShareWanted } from './meeting-advice';
import { adviseFullScreen } from './slide-advice';
import { sharingText } from './texts';
import { useSources } from './use-sources';

/**
 * The own shared screen, from the chosen source to its end. It lives as long as the room: a share goes on while
 * its teacher looks at another mode.
 */
export function useScreenShare() {
  const { services, ipc } = usePublicClass();
  const { quorvoTrtc, quorvoTim, room: server, layouts, stage, presentation } = services;
  const { screen } = quorvoTrtc;
  const room = useRoomModule();
  const bar = useStatusBarModule();
  const teachers = useMulTeachersModule();
  const { sources, list, refresh } = useSources();
  /** Another teacher presents, and this one has said that he takes his place. */
  let takesOver = false;
  let pausedNotice: Toast | undefined;
  /** Of the running share: whether the server has taken it into the viewers' picture. */
  let claim: Promise<boolean> | undefined;

  const tell = (task: Promise<unknown>) => void task.catch((error) => ipc.consoleLog(error, 'warn'));
  const hasEnded = () => screen.current.state === 'none';
  const hasSound = () => !SystemInfo.isMac() || room.isMacOpenDeskAudio;

  /* Start */

  async function startScreenShare(chosen: ScreenSource): Promise<void> {
    if (teachers.noStageInRoundTable) return;
    if (!room.isHasScreenSharingPermission) {
      showPermissionGuide();
      return;
    }
    // A share that runs goes on when the new source has gone meanwhile.
    list();
    const source = sources.value.find((entry) => entry.source.sourceId === chosen.sourceId)?.source;
    if (!source) {
      toast.error(t('l_sharingFailed'));
      return;
    }
    takesOver = presentation.isInterrupting();
    if (takesOver && !(await isConfirmed({ title: t('inform'), message: takeOverQuestion() }))) return;
    screen.choose(source, hasSound());
  }

  /** The browser's picker has closed: from now on something is captured. */
  async function present(): Promise<void> {
    const { source, type = CAPTURED.screen } = screen.current;
    const isSwitch = bar.selectedScreenId !== null;
    const isScreen = type === CAPTURED.screen;
    const name = sources.value.find((entry) => entry.source.sourceId === source?.sourceId)?.name ?? '';
    bar.selectScreen({ id: source?.sourceId ?? '', name, type });
    bar.showPreview = !isScreen;
    bar.desktopAudioOn = hasSound();
    try {
      await presentation.comeOnStage(takesOver && !teachers.onStage);
    } catch (error) {
      screen.stop();
      toast.error(failureText(error, t('l_failScreenCapture')));
      return;
    }
    if (hasEnded()) return void presentation.stepDown();
    const other = teachers.getScreenSharingUser;
    claim = showScreen();
    if (!(await claim)) return;
    if (room.isRoundTable) await endUnlessSeen();
    if (hasEnded()) return;
    if (room.isRoundTable && ((other && !isOwn(other.user_id)) || bar.remoteSubId)) {
      tell(quorvoTim.sendStatusSyncMsg('kickSubStream', { timeStamp: Date.now() }));
    }
    tell(quorvoTim.sendStatusSyncMsg('tipsScreenCapture'));
    void stage.refresh();
    publicClassReport({ typeName: 'common_active', content: '开始共享' });
    services.sensorsLogService.click('屏幕共享');
    if (!isSwitch) toast.success(t('l_startScreenShare'));
    if (isScreen) return;
    adviseFullScreen(name);
    if ((await isShareWanted(name)) || hasEnded()) return;
    screen.stop();
    await showCameraAlone();
  }

  /** False when the server keeps the picture as it is: then there is nothing to share. */
  async function showScreen(): Promise<boolean> {
    const before = bar.shared;
    bar.uiMode = 'screen';
    bar.shared = 'screen';
    try {
      await layouts.send();
      return true;
    } catch (error) {
      if (hasEnded()) return false;
      toast.error(failureText(error, sharingText('notShown')));
      screen.stop();
      // A screen that was shared before has gone with this one.
      if (before === 'screen') void showCameraAlone();
      else {
        bar.shared = before;
        void presentation.stepDown();
      }
      return false;
    }
  }

  /* End */

  /** Of two teachers who begin at once viewers see whom the server heard last: the other one gives way. */
  async function endUnlessSeen(): Promise<void> {
    const own = claim;
    if (!(await own)) return;
    try {
      await untilAnswered(
        () => server.refreshOnlineUsers(),
        () => claim === own,
      );
    } catch (error) {
      // The next list tells.
      ipc.consoleLog(error, 'warn');
      return;
    }
    if (claim !== own || teachers.sharingMyScreen) return;
    screen.stop();
    keepWhatIsSeen();
  }

  async function giveWay(timeStamp: number): Promise<void> {
    await endUnlessSeen();
    if (hasEnded()) tell(quorvoTim.sendStatusSyncMsg('kickSubStreamDone', { timeStamp }));
  }

  watch(
    () => teachers.onlineUsers,
    () => void (room.isRoundTable && !teachers.sharingMyScreen && endUnlessSeen()),
  );

  async function stopScreenCapture(): Promise<void> {
    if (!(await isConfirmed({ title: t('l_confirmStopSharing') })) || hasEnded()) return;
    screen.stop();
    await showCameraAlone();
  }

  function onStopped(reason: number): void {
    claim = undefined;
    pausedNotice?.close();
    // Called off in the browser's picker: nobody has seen anything.
    if (bar.selectedScreenId === null) return;
    bar.selectScreen();
    bar.desktopAudioOn = false;
    publicClassReport({ typeName: 'common_active', content: '停止共享' });
    if (reason === CAPTURE_STOPPED.windowClosed) {
      ipc.restorePubilcClass();
      void isConfirmed({ title: t('c_screenShareEnded'), message: t('l_closeWindow'), cancelText: '' });
    }
    // Whoever stops it here shows something else.
    if (reason !== CAPTURE_STOPPED.byClient) void showCameraAlone();
  }

  async function clearPicture(): Promise<void> {
    bar.shared = undefined;
    try {
      await layouts.send();
    } catch (error) {
      toast.error(failureText(error, t('l_cannotStopSharing')));
    }
  }

  // A client that broke off in the middle of its share has left it in the viewers' picture.
  watch(
    () => teachers.onStage,
    (onStage) => {
      if (onStage && teachers.sharingMyScreen && hasEnded()) void clearPicture();
    },
    { immediate: true },
  );

  async function showCameraAlone(): Promise<void> {
    await clearPicture();
    void presentation.stepDown();
  }

  /* Sound */

  watch(
    () => bar.desktopAudioOn,
    (isOn) => {
      quorvoTrtc.setSystemAudioLoopback(isOn);
      toast.info(t(isOn ? 'l_desktopAudioOpen' : 'l_desktopAudioClose'));
    },
  );
  watch(
    () => bar.uiMode,
    () => pausedNotice?.close(),
  );

  const subscriptions = [
    screen.on('started', () => void present()),
    screen.on('stopped', onStopped),
    screen.on('paused', () => {
      pausedNotice?.close();
      pausedNotice = toast.warning(t('l_endSharingWindow'), { stay: true });
    }),
    screen.on('resumed', () => pausedNotice?.close()),
    quorvoTrtc.on('onSystemAudioLoopbackError', ({ errCode }) => {
      if (errCode !== 0) bar.desktopAudioOn = false;
    }),
    quorvoTim.on('kickSubStream', ({ teacherId, timeStamp }) => {
      if (room.isRoundTable && !isOwn(teacherId) && !hasEnded()) void giveWay(timeStamp);
    }),
  ];
  onScopeDispose(() => subscriptions.forEach((end) => end()));

  return { sources, list, refresh, hasSound, startScreenShare, stopScreenCapture };
}

export type ScreenSharing = ReturnType<typeof useScreenShare>;
