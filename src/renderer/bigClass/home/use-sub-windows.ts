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

  /** Those that a dialog has no room beside: they are back when it is closed. */
  let away: WindowAbove[] = [];
  watch(isRoomWanted, (isWanted) => {
    const isAway = ({ name }: WindowAbove) => away.some((one) => one.name === name);
    if (isWanted && !share.getIsSelfScreenSharing) {
      away = windowsAbove.value.filter(({ name }) => SIDE_WINDOWS.includes(name));
    }
    for (const { name } of away) ipc.setBigClassDisplayWindow(name, { type: isWanted ? 'hide' : 'return' });
    // Before main tells of it: the next dialog may open at once.
    windowsAbove.value = [...windowsAbove.value.filter((one) => !isAway(one)), ...(isWanted ? [] : away)];
    if (!isWanted) away = [];
  });

  function closeSubwindow(): void {
    away = [];
    if (tools.getCommentShow) tools.commit('toggleCommentShow');
    for (const name of SIDE_WINDOWS) ipc.setBigClassDisplayWindow(name, { type: 'hide' });
  }
  watch(
    () => root.afterClass,
    (isOver) => isOver && closeSubwindow(),
  );
  watch(() => share.getIsSelfScreenSharing, closeSubwindow);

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
