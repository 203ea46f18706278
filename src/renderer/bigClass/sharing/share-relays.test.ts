// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { useScreenShareModule } from '@classroom/store';
import { LessonStates } from '@foundation/constants';
import { openClass } from '../testing/open-class';
import { useShareRelays } from './use-share-relays';

// The leader and the state of the lesson decide together: `me` may end the share during the class,
// `a1`'s share survives the same request, and after the class it ends as well.
test.each([
  ['the own share', 'me', LessonStates.IN_CLASS, true],
  ["a colleague's share", 'a1', LessonStates.IN_CLASS, false],
  ["a colleague's share, once the class is over", 'a1', LessonStates.AFTER_CLASS, true],
] as const)('who asks for the end of the class ends %s', (_whose, leader, lessonState, isEnded) => {
  const { enter, services } = openClass({ userId: 'me', lessonState });
  const sharing = {
    showScreenCaptureDialog() {},
    _hideDialog() {},
    sendQuitShareIm: vi.fn(),
    removeStudent() {},
  };
  enter(() => useShareRelays({ capture: () => sharing, failedTip: () => undefined, rangeTime: () => 0 }));
  const share = useScreenShareModule();
  share.commit('setScreenSharingType', 'multi');
  // Set after `enter`, so the relay has to read the leader when the event arrives.
  share.commit('setControllerId', leader);
  services.courseManage.emit('auto-stop-screen-share');
  // `Number` turns the expectation into a count: true means exactly one quit message, false none.
  expect(sharing.sendQuitShareIm).toHaveBeenCalledTimes(Number(isEnded));
});
