// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { expect, test } from 'vitest';
import { nextTick, watch } from 'vue';
import { ImCustomMsgKinds as Kinds, ToolKindConstants as Tools } from '@classroom/constants';
import { useAuthModule, usePersonalInfoModule, useRootStore, useToolsModule } from '@classroom/store';
import { createPage } from '@foundation/services';
import { enterView, setPageStage } from '@foundation/testing/page-stage';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { useVideoControl } from './use-video-control';

test('before class only who opened the video controls it, also after a break of the network', async () => {
  setPageStage();
  setActivePinia(createPinia());
  const auth = useAuthModule();
  usePersonalInfoModule().initUserInfo({ user_id: 'own', role: 0 });
  let hasControls = true;
  const quorvoBoard = { board: { showVideoControl: (isShown: boolean) => (hasControls = isShown) } };
  const services = Object.assign(new TinyEventEmitter(), { quorvoBoard, quorvoMsg: new TinyEventEmitter() });
  enterView(
    () => {
      useVideoControl();
      // As the drawing rights do it.
      watch(
        () => auth.getOwnBoardAuth,
        () => (hasControls = true),
      );
    },
    createPage({ ipc: {} as never, services }),
  );
  const after = async (change: () => void) => {
    change();
    await nextTick();
    return hasControls;
  };
  const open = (value: string) => useToolsModule().commit('setToolUsedKey', { key: Tools.VIDEO, value });

  auth.commit('setAuthObj', { type: Kinds.AUTH_BOARD_ISMP4, status: true });
  expect(await after(() => open('other'))).toBe(false);
  expect(await after(() => auth.commit('setOwnBoardAuth', true))).toBe(false);
  expect(await after(() => open('own'))).toBe(true);
  await after(() => open('other'));
  expect(await after(() => useRootStore().commit('setLessonState', 1))).toBe(true);
});
