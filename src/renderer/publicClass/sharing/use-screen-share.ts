import { watch } from 'vue';
import { endWithScope } from '@foundation/utilities/end-with-scope';
import { t, type TextKey } from '@foundation/language';
import { publicClassReport } from '@foundation/reports';
import { SystemInfo } from '@foundation/settings';
import { isConfirmed, toast, type Toast } from '@foundation/ui';
import type { ScreenSource } from '@platform/av-engine';
import { CAPTURE_STOPPED, CAPTURED } from '@platform/av-engine/constants';
import { ENGINE_ERRORS } from '@platform/av-engine/errors';
import { usePublicClass } from '../page';
import { useMulTeachersModule, useRoomModule, useStatusBarModule } from '../store';
import { mayInterrupt } from '../views/pages/may-interrupt';
import { showPermissionGuide } from '../views/side-bar/permission-guide';
import { isShareWanted } from './meeting-advice';
import { adviseFullScreen } from './slide-advice';
import { useSources } from './use-sources';

/**
 * The own shared screen, from the chosen source to its end. It lives as long as the room: a share goes on while
 * its teacher looks at another mode.
 */
export function useScreenShare() {
  const { services, ipc } = usePublicClass();
  const { quorvoTrtc, presentation } = services;
  const { screen } = quorvoTrtc;
  const room = useRoomModule();
  const bar = useStatusBarModule();
  const { sources, list, refresh } = useSources();
  let pausedNotice: Toast | undefined;
  let soundNotice: Toast | undefined;
  /** The other teacher's picture that this one has agreed to end. */
  let agreedTo: 'preview' | 'live' | undefined;

  const hasEnded = () => screen.current.state === 'none';
  const hasSound = () => Boolean(screen.current.hasSound) && (!SystemInfo.isMac() || room.isMacOpenDeskAudio);

  /** Only the latest holds, however quickly it came. */
  function tellSound(type: 'info' | 'warning', text: TextKey): void {
    soundNotice?.close();
    soundNotice = toast[type](t(text));
  }

  async function startScreenShare(chosen: ScreenSource): Promise<void> {
    if (useMulTeachersModule().noStageInRoundTable) return;
    if (!room.isHasScreenSharingPermission) {
      showPermissionGuide();
      return;
    }
    // A share that runs goes on when the new source has gone meanwhile.
    list();
    const source = sources.value.find((entry) => entry.source.sourceId === chosen.sourceId)?.source;
    if (!source) toast.error(t('l_sharingFailed'));
    else {
      const isInterrupting = presentation.isInterrupting();
      if (!(await mayInterrupt(presentation))) return;
      agreedTo = !isInterrupting ? undefined : room.streamPushing ? 'live' : 'preview';
      screen.choose(source);
    }
  }

  /** The browser's picker has closed: from now on something is captured. */
  async function present(isCalledOff: boolean): Promise<void> {
    // Somebody may have begun while the picker was open; a live is more than the preview that was agreed to.
    const isAgreed = agreedTo === 'live' || (agreedTo === 'preview' && !room.streamPushing);
    if (!isCalledOff && !isAgreed && !(await mayInterrupt(presentation))) return screen.stop();
    if (hasEnded()) return;
    const { source, type = CAPTURED.screen } = screen.current;
    const isScreen = type === CAPTURED.screen;
    const name = sources.value.find((entry) => entry.source.sourceId === source?.sourceId)?.name ?? '';
    bar.selectScreen({ id: source?.sourceId ?? '', name, type });
    if (isCalledOff) return;
    bar.showPreview = !isScreen;
    bar.desktopAudioOn = hasSound();
    // A warning comes back after the notice that the share has begun.
    if (!hasSound()) tellSound('warning', 'c_shareWithoutSound');
    bar.uiMode = 'screen';
    publicClassReport({ typeName: 'common_active', content: '开始共享' });
    services.sensorsLogService.click('屏幕共享');
    await presentation.showScreen();
    if (isScreen || hasEnded()) return;
    adviseFullScreen(name);
    if (!(await isShareWanted(name))) screen.stop(false);
  }

  async function stopScreenCapture(): Promise<void> {
    if (await isConfirmed({ title: t('l_confirmStopSharing') })) screen.stop(false);
  }

  function onStopped(reason: number): void {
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
    // The client itself stops a share only to show something else.
    if (reason !== CAPTURE_STOPPED.byClient) void presentation.end();
  }

  watch(
    () => bar.desktopAudioOn,
    (isOn) => {
      quorvoTrtc.setSystemAudioLoopback(isOn);
      // The next source has none, and that has been told.
      if (!isOn && !hasEnded() && !hasSound()) return;
      tellSound('info', isOn ? 'l_desktopAudioOpen' : 'l_desktopAudioClose');
    },
  );
  watch(
    () => bar.uiMode,
    () => pausedNotice?.close(),
  );

  endWithScope(
    screen.on('started', (isCalledOff) => void present(isCalledOff)),
    screen.on('stopped', onStopped),
    screen.on('paused', () => {
      pausedNotice?.close();
      pausedNotice = toast.warning(t('l_endSharingWindow'), { stay: true });
    }),
    screen.on('resumed', () => pausedNotice?.close()),
    quorvoTrtc.on('onSystemAudioLoopbackError', ({ errCode }) => {
      if (errCode !== 0) bar.desktopAudioOn = false;
    }),
    quorvoTrtc.on('onError', ({ errcode }) => {
      if (errcode === ENGINE_ERRORS.screenCannotStart) toast.error(t('l_failScreenCapture'));
    }),
  );

  return { sources, list, refresh, hasSound, startScreenShare, stopScreenCapture };
}

export type ScreenSharing = ReturnType<typeof useScreenShare>;
