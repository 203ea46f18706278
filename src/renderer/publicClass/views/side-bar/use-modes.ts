import { computed, nextTick, ref, watch } from 'vue';
import { whenever } from '@vueuse/core';
import { endWithScope } from '@foundation/utilities/end-with-scope';
import { t, type TextKey } from '@foundation/language';
import type { IconName } from '@foundation/icons';
import { publicClassReport } from '@foundation/reports';
import type { UiMode } from '../../constants/streams';
import { usePublicClass } from '../../page';
import {
  isOwn,
  useMulTeachersModule,
  usePictureModule,
  usePublicClassStore,
  useRoomModule,
  useStatusBarModule,
} from '../../store';
import { showPermissionGuide } from './permission-guide';
import { useModeNotices } from './use-mode-notices';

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

/** The teacher's view. Only the camera is shown by that alone; the others wait until something is chosen. */
export function useModes() {
  const { services } = usePublicClass();
  const { presentation, stage, quorvoTrtc, board } = services;
  const live = usePublicClassStore();
  const room = useRoomModule();
  const bar = useStatusBarModule();
  const teachers = useMulTeachersModule();
  const picture = usePictureModule();
  useModeNotices();

  const modes = computed(() => (live.isDaviv ? ENTERPRISE_MODES : MODES));
  const streamedMode = computed((): UiMode => picture.seen?.kind ?? 'camera');
  /** The viewers' picture; a screen is shared before the live begins, too. */
  const seenMode = computed(() =>
    room.streamPushing || bar.selectedScreenId !== null ? streamedMode.value : undefined,
  );
  /** The viewers' next picture. */
  const awaitedMode = computed(() => picture.wanted?.kind);

  /** After a pause the layout stands as it was: what it names counts while its presenter is on stage. */
  const presentedMode = computed((): UiMode => {
    const { userId = '' } = picture.seen ?? {};
    const isThere = teachers.getOnStageUserIds.includes(userId) || (room.isHost && isOwn(userId));
    return room.streamPushing || isThere ? streamedMode.value : 'camera';
  });
  /** The host may be on stage before the server has said what a guest shows. */
  const isEntering = ref(true);
  whenever(
    () => picture.isReady && teachers.isReadyOnlineList,
    () => void nextTick(() => (isEntering.value = false)),
    { immediate: true, once: true },
  );
  /** At a round table teachers who are not on stage see the viewers' picture. */
  const isFollowing = () => teachers.noStageInRoundTable || (room.isRoundTable && isEntering.value);
  watch(
    () => (isFollowing() ? presentedMode.value : undefined),
    (mode) => mode && (bar.uiMode = mode),
    { immediate: true },
  );

  function choose(mode: UiMode): void {
    if (teachers.noStageInRoundTable || mode === bar.uiMode) return;
    isEntering.value = false;
    if (mode === 'screen' && !room.isHasScreenSharingPermission) {
      showPermissionGuide();
      return;
    }
    const action = `UIMode has changed to ${bar.uiMode} => ${mode}`;
    services.quorvoErrorReport.report({ api_url: 'ui_mode_changed', api_msg: { action } });
    services.sensorsLogService.click(t(MODES.find((entry) => entry.mode === mode)!.label));
    publicClassReport({ content: `侧边栏切换模式:${mode}` });
    bar.uiMode = mode;
    if (mode === 'camera') {
      if (!room.isRoundTable && !bar.iscameraOn) void stage.devices.switchCamera(true);
      void presentation.showCamera();
    } else if (mode === picture.page?.kind) board.refresh(`on_switch_${mode}_bar`);
  }

  endWithScope(
    quorvoTrtc.on('onRemoteBoardEnterRoom', (userId) => {
      teachers.boardId = userId;
      publicClassReport({ key: 'board_enter_room', content: userId, topic: 'startLive:whiteboard' });
    }),
    quorvoTrtc.on('start-subStream-view', (userId) => (bar.remoteSubId = userId)),
    // Somebody else may have begun before the last one has ended.
    quorvoTrtc.on('stop-subStream-view', (userId) => {
      if (bar.remoteSubId === userId) bar.remoteSubId = '';
    }),
  );

  return { modes, seenMode, awaitedMode, choose };
}
