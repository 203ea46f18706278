// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import {
  useClassGlobalModule,
  useOperateAuthModule,
  useRootStore,
  useScreenShareModule,
  useUsersModule,
} from '@classroom/store';
import type { MemberRecord } from '@common/records';
import { toast } from '@foundation/ui/toast/toast';
import { openClass } from '../../../testing/open-class';
import type { RoomAreas } from './places';
import { useBoardMoves } from './use-board-moves';

const room = { left: 0, top: 0, width: 1000, height: 700 };
const body = { ...room, top: 100, height: 600 };
const areas: RoomAreas = { room, body, board: body };
const onBoard = { left: 400, top: 300, width: 160, height: 90 };
/**
 * Its top of 5 lies above 100 - 25, so `isInStrip` holds; 300 is well below that line.
 */
const inStrip = { ...onBoard, top: 5 };
/**
 * One member to move and six others, who together fill the board.
 */
const IDS = ['a', 'b', 'c', 'd', 'e', 'f', 'g'];

let moves: ReturnType<typeof useBoardMoves>;
let sent: { type: number; data: any }[];
const updatePodiumList = vi.fn();
const memberOf = (id: string) => useUsersModule().users[id]!;
/**
 * Mode 1 has to make the board free: the batch message in the last test is sent only from that
 * branch.
 */
const placeFreely = (...ids: string[]) =>
  ids.forEach((userId) => useOperateAuthModule().addOnBoardId({ userId, onBoardDetail: { mode: 1 } }));
const shown = () => useClassGlobalModule().boardUserIdObj.list;

beforeEach(() => {
  const getUserList = async () => ({ board_user_ids: [], on_board_detail: {} });
  const { messages, enter } = openClass({ services: { courseManage: { updatePodiumList, getUserList } } });
  sent = messages.sent;
  // The mock is shared by the whole file, so a rejection set by one test would otherwise reach the
  // next.
  updatePodiumList.mockReset().mockResolvedValue({});
  // Forgets earlier calls, so that `toHaveBeenCalledOnce` counts the toasts of one test.
  vi.spyOn(toast, 'error').mockClear();
  // A running class, an allowed camera and an open picture are what `mayDrag` asks for; each test
  // starts with all of them and takes away at most one.
  useRootStore().commit('setLessonState', 1);
  for (const user_id of IDS) {
    const fields = { user_id, user_name: user_id, role: 1, is_online: 1, on_platform: 1, on_board: 0 };
    const rights = { is_assistant: 0, is_forbid_camera: 0, is_forbid_microphone: 0 };
    useOperateAuthModule().addNewUser({ ...fields, ...rights, on_board_mode: 1 } as MemberRecord);
  }
  useOperateAuthModule().addCameraOpenId(IDS);
  // Made anew for each test, because the closure remembers its last refusal and doesn't repeat the
  // same text while that toast is visible.
  moves = enter(useBoardMoves);
});

test('a tile lands on the board where it was let go, and goes back into the strip', async () => {
  moves.drop(memberOf('a'), onBoard, areas);
  // The message follows the server's answer, so it isn't there yet when `drop` returns.
  await vi.waitFor(() => expect(sent).toHaveLength(1));
  expect(sent[0]).toMatchObject({ type: 9, data: { flag: 1, onBoardDetail: { mode: 1, dragAction: 2 } } });
  moves.drop(memberOf('a'), inStrip, areas);
  await vi.waitFor(() => expect(sent).toHaveLength(2));
  expect(sent[1]).toMatchObject({ type: 9, data: { flag: 0, onBoardDetail: { dragAction: 1 } } });
  expect(shown()).toEqual([]);
});

// Each change has to reach a branch of `mayDrag` that tells the user. A share of the own screen
// would be refused silently and wouldn't fit here.
test.each([
  ['the board has filled up', () => placeFreely('b', 'c', 'd', 'e', 'f', 'g')],
  ['a screen share has begun', () => useScreenShareModule().commit('setScreenSharingType', 'single')],
  ['the class is not running', () => useRootStore().commit('setLessonState', 3)],
  ['the picture is gone', () => useOperateAuthModule().removeCameraOpenId('a')],
])('a tile goes back when %s while it was held', (_what, change) => {
  expect(moves.mayDrag(memberOf('a'))).toBe(true);
  change();
  moves.drop(memberOf('a'), onBoard, areas);
  expect(toast.error).toHaveBeenCalledOnce();
  // The other six may rightly be on the board in the first case, so only `a` is looked for.
  expect(shown()).not.toContain('a');
  expect(updatePodiumList).not.toHaveBeenCalled();
});

test('a video that the server refuses is back where it was', async () => {
  updatePodiumList.mockRejectedValue({ msg: 'Not now' });
  moves.drop(memberOf('a'), onBoard, areas);
  // The list changes before the server has answered; the rejection then takes `a` out again, and
  // no message goes to the others.
  expect(shown()).toEqual(['a']);
  await vi.waitFor(() => expect(shown()).toEqual([]));
  expect(sent).toEqual([]);
});

test('one that is enlarged among free videos takes all of them into the grid', () => {
  placeFreely('b', 'c');
  moves.toggleVideoStream(memberOf('a'));
  // Nothing is awaited: the batch is sent directly, without `updatePodiumList` first. The member
  // who joins comes last in the list, after those already on the board.
  expect(sent).toMatchObject([{ type: Kinds.BATCH_ON_BOARD_MSG, data: { flag: 1 } }]);
  expect(sent[0]!.data.userList.map(({ user_id }: MemberRecord) => user_id)).toEqual(['b', 'c', 'a']);
});
