import { computed, onScopeDispose } from 'vue';
import { t, type TextKey } from '@foundation/language';
import type { IconName } from '@foundation/icons';
import { publicClassReport } from '@foundation/reports';
import { toast } from '@foundation/ui';
import type { UiMode } from '../../constants/streams';
import { usePublicClass } from '../../page';
import {
  isOwn,
  useMulTeachersModule,
  usePublicClassStore,
  useRoomModule,
  useStatusBarModule,
} from '../../store';
import { showPermissionGuide } from './permission-guide';
import { useModeNotices } from './use-mode-notices';
import { useStreamedMode } from './use-streamed-mode';

interface Mode {
  mode: UiMode;
  icon: IconName;
  label: TextKey;
}

const MODES: readonly Mode[] = [
  { mode: 'camera', icon: 'camera', label: 'l_camera' },
  { mode: 'course', icon: 'courseware', label: 'l_courseWare' },
  { mode: 'board', icon: 'board', label: 'l_whiteBoard' },
  { mode: 'screen', icon: 'share', label: 'l_screenShare' },
];
/** An enterprise live shows files only. */
const ENTERPRISE_MODES = MODES.filter(({ mode }) => mode !== 'board').map((entry) =>
  entry.mode === 'course' ? { ...entry, label: 'l_demonstrateFile' as const } : entry,
);

/** What the teacher presents. Camera alone is a picture of its own; the others wait until something is shown. */
export function useModes() {
  const { services, ipc } = usePublicClass();
  const { presentation, stage, quorvoTrtc, quorvoTim } = services;
  const live = usePublicClassStore();
  const room = useRoomModule();
  const bar = useStatusBarModule();
  const teachers = useMulTeachersModule();
  const streamedMode = useStreamedMode();
  useModeNotices();

  const modes = computed(() => (live.isDaviv ? ENTERPRISE_MODES : MODES));

  /** What the viewers see; a screen is shared before the live begins, too. */
  const seenMode = computed((): UiMode | undefined => {
    if (!room.streamPushing && bar.selectedScreenId === null) return undefined;
    if (room.isRoundTable || teachers.onStage) return streamedMode.value ?? bar.shared ?? 'camera';
    // Another teacher presents: nobody sees the own layout.
    if (live.coursewareActive) return 'course';
    if (teachers.whiteboardActive) return 'board';
    return bar.remoteSubId ? 'screen' : 'camera';
  });

  function choose(mode: UiMode): void {
    if (teachers.noStageInRoundTable || mode === bar.uiMode) return;
    if (mode === 'screen' && !room.isHasScreenSharingPermission) {
      showPermissionGuide();
      return;
    }
    const action = `UIMode has changed to ${bar.uiMode} => ${mode}`;
    services.quorvoErrorReport.report({ api_url: 'ui_mode_changed', api_msg: { action } });
    services.sensorsLogService.click(t(MODES.find((entry) => entry.mode === mode)!.label));
    publicClassReport({ content: `侧边栏切换模式:${mode}` });
    if (mode === 'camera') {
      void showCamera();
      return;
    }
    bar.uiMode = mode;
    if (mode === 'course' && live.coursewareActive) {
      if (room.isRoundTable || live.useCourseIsMe) bar.shared = 'course';
      services.board.refresh('on_switch_course_bar');
    }
    if (mode === 'board' && teachers.whiteboardActive) services.board.refresh('on_switch_board_bar');
  }

  async function showCamera(): Promise<void> {
    const before = { uiMode: bar.uiMode, shared: bar.shared };
    const isNews = room.isRoundTable && streamedMode.value !== 'camera';
    if (!room.isRoundTable && !bar.iscameraOn) void stage.devices.switchCamera(true);
    bar.uiMode = 'camera';
    if (!(await presentation.end())) {
      // The viewers still see what was shown, and so does the teacher.
      if (bar.uiMode === 'camera') bar.uiMode = before.uiMode;
      bar.shared = before.shared;
      return;
    }
    // Something else is shown by now.
    if (bar.shared) return;
    endScreen();
    if (isNews) {
      toast.success(t('l_chooseCameraMode'));
      tell(quorvoTim.sendStatusSyncMsg('switchToCamera'));
    }
    void presentation.stepDown();
  }

  const tell = (task: Promise<unknown>) => void task.catch((error) => ipc.consoleLog(error, 'warn'));

  function endScreen(): void {
    const sharer = teachers.getScreenSharingUser;
    quorvoTrtc.screen.stop();
    if (room.isRoundTable && sharer && !isOwn(sharer.user_id)) {
      tell(quorvoTim.sendStatusSyncMsg('kickSubStream', { timeStamp: Date.now() }));
    }
  }

  const subscriptions = [
    quorvoTrtc.on('onRemoteBoardEnterRoom', (userId) => {
      teachers.boardId = userId;
      publicClassReport({ key: 'board_enter_room', content: userId, topic: 'startLive:whiteboard' });
    }),
    quorvoTrtc.on('start-subStream-view', (userId) => (bar.remoteSubId = userId)),
    // Somebody else may have begun before the last one has ended.
    quorvoTrtc.on('stop-subStream-view', (userId) => {
      if (bar.remoteSubId === userId) bar.remoteSubId = '';
    }),
  ];
  onScopeDispose(() => subscriptions.forEach((end) => end()));

  return { modes, streamedMode, seenMode, choose };
}
