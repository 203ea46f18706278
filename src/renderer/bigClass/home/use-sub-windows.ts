import { onScopeDispose, watch } from 'vue';
import { useRootStore, useScreenShareModule, useToolsModule } from '@classroom/store';
import type { WindowAbove } from '@common/channels';
import type { SubWindowName } from '@common/pages';
import { isRoomWanted, windowsAbove } from '@foundation/ui';
import { useClassroom } from '../page';

/** Delay before the second sub-window is created, so that the room loads first. */
const SECOND_WINDOW_MS = 3000;

/** They stand open beside the board for long. */
const SIDE_WINDOWS: readonly SubWindowName[] = ['bigClassMemberList', 'bigClassInteraction'];

/** The discussion and the members' list are made early and hidden, so that a press shows them at once. */
export function useSubWindows(): void {
  const { services, ipc } = useClassroom();
  const root = useRootStore();
  const share = useScreenShareModule();
  const tools = useToolsModule();

  function create(name: SubWindowName): void {
    ipc.consoleLog(`【窗口】创建----name:${name}`, 'info');
    ipc.createSubModule(name);
  }
  create('bigClassMemberList');
  const timer = setTimeout(() => create('bigClassInteraction'), SECOND_WINDOW_MS);

  function closeSubwindow(): void {
    if (tools.getCommentShow) tools.commit('toggleCommentShow');
    for (const name of SIDE_WINDOWS) ipc.setBigClassDisplayWindow(name, { type: 'hide' });
  }
  watch(
    () => root.afterClass,
    (isOver) => isOver && closeSubwindow(),
  );
  watch(() => share.getIsSelfScreenSharing, closeSubwindow);

  /**
   * A dialog has no room beside them, or the browser's own picker of a screen lies below them. In a share dialogs
   * stand in a window of their own.
   */
  const isAlone = () =>
    services.quorvoTrtc.screens.picker.isOpen || (isRoomWanted.value && !share.getIsSelfScreenSharing);
  /** Back when the room is wanted no longer. */
  let away: readonly WindowAbove[] = [];
  watch(
    isAlone,
    (isWanted) => {
      const isBeside = ({ name }: WindowAbove) => SIDE_WINDOWS.includes(name);
      const before = away;
      away = isWanted ? windowsAbove.value.filter(isBeside) : [];
      ipc.makeRoom(isWanted);
      // Before main tells of it: the next dialog may open at once.
      windowsAbove.value = [
        ...windowsAbove.value.filter((one) => !isBeside(one)),
        ...(isWanted ? [] : before),
      ];
    },
    { immediate: true },
  );

  const subscriptions = [
    ipc.registerIpcEvent('windowsAbove', (windows) => (windowsAbove.value = windows)),
    ipc.registerIpcEvent('bigClassSubWinCreated', (name) => {
      ipc.consoleLog(`【窗口】创建成功----name:${name}`, 'info');
      root.commit('setSubWinCreated', name);
    }),
    ipc.registerIpcEvent('screen-share-window-select-initialized', () =>
      share.commit('updateShareIsLoading', false),
    ),
    ipc.registerIpcEvent('bigClass-sensors-log', (event) =>
      services.sensorsLogService.sentLog(event.eventName, event),
    ),
  ];
  onScopeDispose(() => {
    clearTimeout(timer);
    subscriptions.forEach((stop) => stop());
  });
}
