// @vitest-environment happy-dom
import { nextTick } from 'vue';
import { beforeEach, expect, test, vi } from 'vitest';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import {
  useClassGlobalModule,
  useOperateAuthModule,
  usePersonalInfoModule,
  useUsersModule,
} from '@classroom/store';
import { toast } from '@foundation/ui';
import { listOf, member, openClass, OWN_ID } from '../testing/open-class';
import { useHeardStudents } from './use-heard-students';
import { useMemberOrders } from './use-member-orders';
import { useMissedOrders } from './use-missed-orders';

/**
 * vi.mock is lifted above the imports, so what its factory uses must be hoisted too. Each toast
 * needs close(), because a later notice closes the earlier one.
 */
const show = vi.hoisted(() => () => ({ close() {} }));
vi.mock('@foundation/ui', () => ({
  toast: { info: vi.fn(show), success: vi.fn(show), error: vi.fn(show) },
}));

/** Calls of the engine, with their values. */
let commands: string[];
/**
 * Turns a call into one string: muteLocalAudio(false) is noted as 'muteLocalAudio false', a call
 * without values as the bare name.
 */
const noted =
  (name: string) =>
  (...values: unknown[]) =>
    void commands.push([name, ...values].join(' '));
let room: ReturnType<typeof openClass>;

const student = (userId: string) => member(userId, { is_forbid_microphone: 0 });
const order = (kind: number, data: object) => room.messages.receive(kind, data);
/**
 * The texts come grouped by kind of toast (info, success, error), not in the order in which they
 * were shown.
 */
const toasts = () =>
  Object.values(toast).flatMap((show) => vi.mocked(show).mock.calls.map(([text]: unknown[]) => text));

beforeEach(() => {
  vi.clearAllMocks();
  commands = [];
  const quorvoTrtc = {
    switchAnchorRole: noted('switchAnchorRole'),
    switchAudienceRole: noted('switchAudienceRole'),
    muteLocalAudio: noted('muteLocalAudio'),
    muteRemoteAudio: noted('muteRemoteAudio'),
  };
  room = openClass({ role: 1, services: { quorvoTrtc } });
  usePersonalInfoModule().initUserInfo(student(OWN_ID));
  for (const id of [OWN_ID, 'other']) useOperateAuthModule().addNewUser(student(id));
  const { leave } = room.enter(() => {
    useMemberOrders({ onMoved: () => {} });
    useMissedOrders();
  });
  // Vitest calls the function that beforeEach returns after the test.
  return leave;
});

test('who is called onto the podium sends, and who leaves it is off the board, unseen and unheard', () => {
  order(Kinds.UPTO_PLATFORM_MSG, { flag: 1, userInfo: student('me'), stateType: 'on_platform' });
  order(Kinds.UPTO_ON_BOARD_MSG, { flag: 1, userInfo: student('me'), onBoardDetail: { mode: 0 } });
  expect(useClassGlobalModule().onPlatformUserIdList).toEqual(['me']);
  expect(useClassGlobalModule().boardUserIdObj).toEqual({ list: ['me'], mode: 0 });

  order(Kinds.UPTO_PLATFORM_MSG, { flag: 0, userInfo: student('me'), stateType: 'on_platform' });
  expect(useClassGlobalModule().onPlatformUserIdList).toEqual([]);
  expect(useClassGlobalModule().boardUserIdObj.list).toEqual([]);
  // 'muteLocalAudio false' comes from the flag 0 in the student's record. Leaving the podium
  // changes the role and makes no mute call.
  expect(commands).toEqual(['switchAnchorRole', 'muteLocalAudio false', 'switchAudienceRole']);
});

// Each row holds the order, the flags expected for me and the other, the engine's calls and the
// toasts. With all: false the order still goes to everybody, since the key counts and not its
// value.
test.each([
  ['all are muted', { flag: 1, all: false }, [1, 1], ['muteLocalAudio true'], ['你的麦克风已被关闭']],
  ['all but me are muted', { flag: 1, all: false, except: ['me'] }, [0, 1], [], []],
  ['another one is muted', { flag: 1, userInfo: student('other') }, [0, 1], [], []],
  [
    'I am muted',
    { flag: 1, userInfo: student('me') },
    [1, 0],
    ['muteLocalAudio true'],
    ['你的麦克风已被关闭'],
  ],
])('%s', (_what, data, [me, other], expected, told) => {
  // Notices about rights are shown on the podium alone. The place is given through the store,
  // which leaves commands empty.
  useOperateAuthModule().addOnPlatformId('me');
  order(Kinds.AUTH_MIC_MSG, { stateType: 'is_forbid_microphone', ...data });
  const { users } = useUsersModule();
  expect([users.me!.is_forbid_microphone, users.other!.is_forbid_microphone]).toEqual([me, other]);
  expect(commands).toEqual(expected);
  expect(toasts()).toEqual(told);
});

test('an order that comes late to the podium gives nobody back what was taken from him since', () => {
  const up = { flag: 1, userInfo: student('other'), stateType: 'on_platform' };
  order(Kinds.UPTO_PLATFORM_MSG, up);
  order(Kinds.AUTH_MIC_MSG, { flag: 1, userInfo: student('other') });
  // This repeated order still carries is_forbid_microphone 0. If movePodium didn't return early,
  // it would write that 0 over the 1 set just before.
  order(Kinds.UPTO_PLATFORM_MSG, up);
  expect(useUsersModule().users.other).toMatchObject({ on_platform: 1, is_forbid_microphone: 1 });
});

test('a student who hears at once that he was sent off the podium and called back sends as the call says', () => {
  const move = (flag: 0 | 1, userInfo = student('me')) =>
    order(Kinds.UPTO_PLATFORM_MSG, { flag, userInfo, stateType: 'on_platform' });
  move(1);
  commands = [];
  move(0);
  // No await stands between the two moves, so Vue's watchers can't run in between. The second call
  // brings its own flag 1, hence 'muteLocalAudio true' at the end.
  move(1, { ...student('me'), is_forbid_microphone: 1 });
  // His tile stays, and with it his camera.
  expect(commands).toEqual(['switchAudienceRole', 'switchAnchorRole', 'muteLocalAudio true']);
});

test('messages without what they should carry change nothing', () => {
  // With {} the handlers find no userInfo, no all and no userList, and must return before they
  // touch the store or the engine.
  for (const kind of [6, 7, 9, 25]) order(kind, {});
  expect(useClassGlobalModule().onPlatformUserIdList).toEqual([]);
  expect(commands).toEqual([]);
});

test('who has lost his place on the podium without a word stops sending', async () => {
  order(Kinds.UPTO_PLATFORM_MSG, { flag: 1, userInfo: student('me'), stateType: 'on_platform' });
  commands = [];
  // The list has me online but without a place, and no order says so. The watcher in
  // useMissedOrders has to notice the difference and pass it on like an order.
  const me = { ...student('me'), on_platform: 0 as const };
  useOperateAuthModule().initFinalUserList(
    {
      user_data: { me },
      online_user_ids: ['me'],
      ...{ online_teacher_ids: [], platform_user_ids: [], board_user_ids: [], on_board_detail: {} },
    },
    Date.now() + 1,
  );
  await nextTick();
  expect(usePersonalInfoModule().getUserPlatformState).toBe(0);
  expect(commands).toEqual(['switchAudienceRole']);
});

test.each([
  ['his client says that it is off', false, [[Kinds.AUTH_MIC_MSG, 1]]],
  ['an order that comes meanwhile switches it on', true, []],
])('a microphone is off, and for a while the members’ list has it on: %s', async (_what, isOrdered, told) => {
  vi.useFakeTimers();
  const turn = (flag: 0 | 1) => order(Kinds.AUTH_MIC_MSG, { flag, userInfo: student('me') });
  // Every reading comes 10 seconds after the last step and claims is_forbid_microphone 0, against
  // the order that has switched the microphone off.
  const readList = async () => {
    await vi.advanceTimersByTimeAsync(10_000);
    useOperateAuthModule().initUserList(listOf([{ ...student('me'), on_platform: 1 }]));
    await nextTick();
  };
  order(Kinds.UPTO_PLATFORM_MSG, { flag: 1, userInfo: student('me'), stateType: 'on_platform' });
  turn(1);
  await readList();
  // The first reading merely starts the clock: the contradiction is 0 ms old, and tellOff waits
  // for STORED_MS. At the second reading it has lasted 10 seconds.
  expect(room.messages.sent).toEqual([]);
  if (isOrdered) turn(0);
  await readList();
  vi.useRealTimers();
  expect(room.messages.sent.map(({ type, data }) => [type, data.flag])).toEqual(told);
  // The list alone doesn't switch the microphone on: without an order the last call is still
  // 'muteLocalAudio true'.
  expect(commands.at(-1)).toBe(`muteLocalAudio ${!isOrdered}`);
});

test('a student is heard on the podium alone, and only unmuted', async () => {
  const { leave } = room.enter(useHeardStudents);
  const users = useUsersModule();
  for (const [stateType, flag] of [
    ['on_platform', 1],
    ['is_forbid_microphone', 1],
  ] as const) {
    users.SYNC_USERS_STATUS({ userId: 'other', configList: [{ stateType, flag }] });
    // Each change needs its own flush. Taken together, they would leave 'other' in the unheard
    // list before and after, and the watcher would call nothing.
    await nextTick();
  }
  leave();
  // The first call comes from the immediate run, while 'other' is still off the podium; the place
  // unmutes him and the ban mutes him again.
  expect(commands.filter((command) => command.startsWith('muteRemote'))).toEqual([
    'muteRemoteAudio other true',
    'muteRemoteAudio other false',
    'muteRemoteAudio other true',
  ]);
});
