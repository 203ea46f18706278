import { onScopeDispose, watch } from 'vue';
import { useRootStore, useScreenShareModule, useToolsModule } from '@classroom/store';
import type { SubWindowName } from '@common/pages';
import { windowsAbove } from '@foundation/ui';
import { useClassroom } from '../page';

/** Delay before the second sub-window is created, so that the room loads first. */
const SECOND_WINDOW_MS = 3000;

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
    ipc.setBigClassDisplayWindow('bigClassInteraction', { type: 'hide' });
    ipc.setBigClassDisplayWindow('bigClassMemberList', { type: 'hide' });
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
