import { onScopeDispose, watch } from 'vue';
import { failureText } from '@foundation/http';
import { t } from '@foundation/language';
import { publicClassReport } from '@foundation/reports';
import { SystemInfo } from '@foundation/settings';
import { isConfirmed, toast, type Toast } from '@foundation/ui';
import type { ScreenSource } from '@platform/av-engine';
import { CAPTURE_STOPPED, CAPTURED } from '@platform/av-engine/constants';
import { usePublicClass } from '../page';
import {
  isOwn,
  ownUserId,
  useMulTeachersModule,
  usePublicClassStore,
  useRoomModule,
  useStatusBarModule,
} from '../store';
import { showPermissionGuide } from '../views/side-bar/permission-guide';
import { setShared, sharedKind, switchPicture } from '../views/side-bar/switch-picture';
import { adviseFullScreen } from './slide-advice';
import { sharingText } from './texts';
import { useSources } from './use-sources';

/**
 * The own shared screen, from the chosen source to its end. It lives as long as the room: a share goes on while
 * its teacher looks at another mode.
 */
export function useScreenShare() {
  const { services, ipc } = usePublicClass();
  const { quorvoTrtc, quorvoTim, room: server, run, stage } = services;
  const { screen } = quorvoTrtc;
  const live = usePublicClassStore();
  const room = useRoomModule();
  const bar = useStatusBarModule();
  const teachers = useMulTeachersModule();
  const { sources, list, refresh } = useSources();
  /** Another teacher presents, and this one has said that he takes his place. */
  let takesOver = false;
  /** Another teacher shows his screen instead: the picture is his from now on. */
  let isHandedOver = false;
  let pausedNotice: Toast | undefined;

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
    takesOver = !room.isRoundTable && !teachers.onStage && (teachers.othersOnStage || !room.isMainTeacher);
    if (takesOver && !(await isTakeOverWanted())) return;
    screen.choose(source, hasSound());
  }

  function isTakeOverWanted(): Promise<boolean> {
    const role = t(live.isDaviv ? 'l_justHost' : 'tutor');
    const state = t(room.onLive ? 'l_living' : 'l_previewing');
    const end = t(room.onLive ? 'l_islive' : 'l_isPreview');
    const message = t('l_hasOther') + role + state + t('l_currentHasTeachers') + t('l_else') + role + end;
    return isConfirmed({ title: t('inform'), message });
  }

  /** Outside a round table only whoever is on stage shows something. */
  async function comeOnStage(): Promise<void> {
    if (room.isRoundTable || teachers.onStage) return;
    await stage.join();
    if (!takesOver) return;
    takesOver = false;
    const { wx_nickname: teacherName = '', wx_avatar: teacherImg = '' } = room.roomInfo;
    const notice = { teacherId: ownUserId(), teacherName, teacherImg, beforeClass: true } as const;
    try {
      await quorvoTim.sendSysIm({ system_type: 0, system_action: 'tickTeacher', ...notice });
    } catch (error) {
      tell(stage.quit());
      throw error;
    }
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
      await comeOnStage();
    } catch (error) {
      screen.stop();
      toast.error(takesOver ? sharingText('takeOverFailed') : failureText(error, t('l_failScreenCapture')));
      return;
    }
    if (hasEnded()) return;
    const other = teachers.getScreenSharingUser;
    if (!(await switchPicture(run, 'screen', 'screen'))) {
      screen.stop();
      return;
    }
    if (hasEnded()) return;
    if (room.isRoundTable && ((other && !isOwn(other.user_id)) || bar.remoteSubId)) {
      tell(quorvoTim.sendStatusSyncMsg('kickSubStream', { timeStamp: Date.now() }));
    }
    tell(quorvoTim.sendStatusSyncMsg('tipsScreenCapture'));
    tell(server.deActiveCourseware());
    tell(server.deActiveUsingWhiteboard());
    void stage.refresh();
    publicClassReport({ typeName: 'common_active', content: '开始共享' });
    services.sensorsLogService.click('屏幕共享');
    if (!isSwitch) toast.success(t('l_startScreenShare'));
    if (!isScreen) adviseFullScreen(name);
  }

  /* End */

  async function stopScreenCapture(): Promise<void> {
    if (await isConfirmed({ title: t('l_confirmStopSharing') })) screen.stop();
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
    if (!isHandedOver && sharedKind() === 'screen') void showCameraAlone();
  }

  async function showCameraAlone(): Promise<void> {
    setShared(undefined);
    try {
      await run.updateTemplate();
    } catch (error) {
      toast.error(failureText(error, t('l_cannotStopSharing')));
    }
    if (!room.isRoundTable && !live.inClass && teachers.onStage) tell(stage.quit());
    else void stage.refresh();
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
      if (!room.isRoundTable || isOwn(teacherId) || hasEnded()) return;
      isHandedOver = true;
      screen.stop();
      isHandedOver = false;
      tell(quorvoTim.sendStatusSyncMsg('kickSubStreamDone', { timeStamp }));
    }),
  ];
  onScopeDispose(() => subscriptions.forEach((end) => end()));

  return { sources, list, refresh, hasSound, startScreenShare, stopScreenCapture };
}

export type ScreenSharing = ReturnType<typeof useScreenShare>;
