// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import { useAuthModule, useOperateAuthModule, useRootStore, useStatusBarModule } from '@classroom/store';
import type { RoleCode } from '@common/records';
import { member, openClass } from '../testing/open-class';
import { useBoardAuth } from './use-board-auth';
import { useMemberOrders } from './use-member-orders';

function enterClass(role: RoleCode) {
  const quorvoBoard = { initFinished: true, setDrawEnable: vi.fn() };
  const quorvoTrtc = { switchAnchorRole() {}, switchAudienceRole() {}, muteLocalAudio() {} };
  return openClass({ role, services: { quorvoBoard, quorvoTrtc } });
}

// `lessonState` and `isOnline` go to their own stores and default to 1 and true. Every other key
// is a message kind whose entry in the auth object is set.
test.each<[string, RoleCode, object, boolean]>([
  ['a teacher before the class', 0, { lessonState: 0 }, true],
  ['a teacher without network', 0, { isOnline: false }, false],
  ['a teacher over a video', 0, { [Kinds.AUTH_BOARD_ISMP4]: true }, false],
  ['a student with right, on the podium', 1, { 6: true, 10: true }, true],
  ['a student before the class', 1, { 6: true, 10: true, lessonState: 3 }, false],
  ['a student off the podium', 1, { 10: true }, false],
])('%s may draw or not', (_who, role, given, mayDraw) => {
  const { services, enter } = enterClass(role);
  const { lessonState = 1, isOnline = true, ...auth } = given as Record<string, any>;
  useRootStore().commit('setLessonState', lessonState);
  useStatusBarModule().commit('setOnline', isOnline);
  enter(useBoardAuth);
  services.emit('boardInitFinished');
  for (const [type, status] of Object.entries(auth)) {
    useAuthModule().commit('setAuthObj', { type: Number(type) as 6, status });
  }
  // Retried until it holds, because the board may be told after the last commit. Only the latest
  // call counts, so intermediate values do no harm. The second argument is true for the teacher's
  // rows and false for the student's.
  return vi.waitFor(() =>
    expect(services.quorvoBoard.setDrawEnable).toHaveBeenLastCalledWith(mayDraw, role !== 1),
  );
});

test('a student’s pen goes and comes with his place on the podium, and a late call there takes none', () => {
  const { services, enter } = enterClass(1);
  useRootStore().commit('setLessonState', 1);
  useOperateAuthModule().addNewUser(member('me'));
  enter(() => {
    useBoardAuth();
    useMemberOrders({ onMoved() {} });
  });
  services.emit('boardInitFinished');
  // `unable` is a record that forbids the board (1), `able` one that allows it (0).
  const [unable, able] = ([1, 0] as const).map((is_forbid_board) => member('me', { is_forbid_board }));
  // Step by step: up with the right gives the pen, leaving takes it, up without the right gives
  // none. Then the board message with flag 0 grants it, and a repeated call to the podium with the
  // outdated `unable` record must not take it back.
  const rights = (
    [
      [Kinds.UPTO_PLATFORM_MSG, able, 1],
      [Kinds.UPTO_PLATFORM_MSG, able, 0],
      [Kinds.UPTO_PLATFORM_MSG, unable, 1],
      [Kinds.AUTH_BOARD_MSG, able, 0],
      [Kinds.UPTO_PLATFORM_MSG, unable, 1],
    ] as const
  ).map(([kind, userInfo, flag]) => {
    // The right is read directly after each message, so the handlers have to update the store
    // synchronously.
    services.quorvoMsg.receive(kind, { userInfo, flag });
    return useAuthModule().getAuthObj[Kinds.AUTH_BOARD_MSG];
  });
  expect(rights).toEqual([true, false, false, true, true]);
});

test('an assistant whose microphone is closed still sees that all others may talk', () => {
  const { services, enter } = enterClass(2);
  enter(useBoardAuth);
  // The message concerns only the assistant's own microphone, whereas the entry checked below
  // stands for everyone else and has to be true regardless.
  services.quorvoMsg.receive(Kinds.AUTH_MIC_MSG, { userInfo: member('me'), flag: 1 });
  expect(useAuthModule().getAuthObj[Kinds.AUTH_MIC_MSG]).toBe(true);
});
