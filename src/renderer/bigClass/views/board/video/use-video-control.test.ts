// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { nextTick, watch } from 'vue';
import { ImCustomMsgKinds as Kinds, ToolKindConstants as Tools } from '@classroom/constants';
import { useAuthModule, useRootStore, useToolsModule } from '@classroom/store';
import { openClass, OWN_ID } from '../../../testing/open-class';
import { useVideoControl } from './use-video-control';

// Each step changes one of the values that the hook watches and then reads what the controls ended
// up as. The network break is played by the drawing right, whose return shows the controls to
// everybody on the teaching side.
test('before class only who opened the video controls it, also after a break of the network', async () => {
  let hasControls = true;
  const quorvoBoard = { board: { showVideoControl: (isShown: boolean) => (hasControls = isShown) } };
  const { enter } = openClass({ services: { quorvoBoard } });
  const auth = useAuthModule();
  enter(() => {
    useVideoControl();
    // As the drawing rights do it.
    watch(
      () => auth.getOwnBoardAuth,
      () => (hasControls = true),
    );
  });
  // One tick is enough for both kinds of watchers: those that run before rendering and the hook's
  // own, which runs after it.
  const after = async (change: () => void) => {
    change();
    await nextTick();
    return hasControls;
  };
  const open = (value: string) => useToolsModule().commit('setToolUsedKey', { key: Tools.VIDEO, value });

  auth.commit('setAuthObj', { type: Kinds.AUTH_BOARD_ISMP4, status: true });
  expect(await after(() => open('other'))).toBe(false);
  // The watcher above sets the controls to true first, then the hook's later one takes them away
  // again. Without `flush: 'post'` in the hook the result would depend on which watcher was
  // registered first.
  expect(await after(() => auth.commit('setOwnBoardAuth', true))).toBe(false);
  expect(await after(() => open(OWN_ID))).toBe(true);
  await after(() => open('other'));
  // Somebody else still counts as the opener here, so it is the begin of the class alone that
  // gives the controls back.
  expect(await after(() => useRootStore().commit('setLessonState', 1))).toBe(true);
});

test('a film pauses for everybody as soon as a screen stands in its place', async () => {
  const pauseVideo = vi.fn();
  const { enter } = openClass({
    services: { quorvoBoard: { board: { pauseVideo, showVideoControl() {} } } },
  });
  enter(useVideoControl);
  const share = async (status: boolean) => {
    useAuthModule().commit('setAuthObj', { type: Kinds.SCREEN_CAPTURE_AUTH, status });
    await nextTick();
    return pauseVideo.mock.calls.length;
  };
  // The count runs on over both calls: the first share pauses once, and its end adds nothing.
  expect([await share(true), await share(false)]).toEqual([1, 1]);
});
