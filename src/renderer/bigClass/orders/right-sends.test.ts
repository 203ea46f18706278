// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import { useAuthModule, useOperateAuthModule, useRootStore, useUsersModule } from '@classroom/store';
import type { Flag, MemberRecord } from '@common/records';
import { FailureCodes, HttpFailure } from '@foundation/http';
import { toast } from '@foundation/ui/toast/toast';
import { listOf, member, openClass } from '../testing/open-class';
import { useBoardAuth } from './use-board-auth';
import { useMemberOrders } from './use-member-orders';
import { useRightSends } from './use-right-sends';

/**
 * Without an answer nobody knows whether the order was stored; a refusal is a definite no. The
 * tests below depend on this difference.
 */
const silence = new HttpFailure({ url: '', msg: 'Failed to fetch', code: FailureCodes.NO_ANSWER });
const refusal = { msg: 'Not now' };
/** The server's answer to the next request. */
interface Step {
  seconds?: number;
  failure?: unknown;
}

// Answers may take nine seconds here and lost ones are repeated after a wait, so time is moved by
// hand.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A server that does what it is asked, unless the next step says otherwise. */
function enterClass() {
  // What the server holds, kept apart from the stores of the client so that the two can be
  // compared. 0 means that the microphone is allowed.
  const stored = { all: 0 as Flag, a: 0 as Flag, b: 0 as Flag };
  const steps: Step[] = [];
  const listed = (id: 'a' | 'b') => member(id, { on_platform: 1, is_forbid_microphone: stored[id] });
  const room = openClass({
    services: {
      courseManage: {
        async updateMicState(userId: string, flag: Flag) {
          // Each request uses up one step; once they are gone, the server answers at once and
          // agrees.
          const { seconds = 0, failure } = steps.shift() ?? {};
          await new Promise((done) => setTimeout(done, seconds * 1000));
          // Thrown before anything is stored, so a failed request leaves the server as it was.
          if (failure) throw failure;
          // An empty userId means all students and overwrites a and b as well: after 'mute b', a
          // stored 'free all' sets b back to 0. That is why the order of the requests matters.
          if (userId) stored[userId as 'a'] = flag;
          else Object.assign(stored, { all: flag, a: flag, b: flag });
        },
        // Built from the stored flags at the moment of the call, so whoever reads the list again
        // sees what the server holds then.
        getUserList: async () => listOf([listed('a'), listed('b')]),
      },
      user: { getEntryInfo: async () => ({ self: { global_forbid_microphone: stored.all } as never }) },
    },
  });
  useRootStore().commit('setLessonState', 1);
  for (const id of ['a', 'b'] as const) useOperateAuthModule().addNewUser(listed(id));
  const onStored = vi.fn();
  // The composables listen to messages, so they must be set up in the class before the first order
  // is given.
  room.enter(() => {
    useBoardAuth();
    useRightSends({ onStored });
    useMemberOrders({ onMoved() {} });
  });

  // Turns words into a message: 'mute a' finds member a and gives flag 1 with his record. 'free
  // all' finds no member of that name and becomes { all: true, flag: 0 }.
  const order = (who: string) => {
    const flag: Flag = who.startsWith('mute') ? 1 : 0;
    const userInfo: MemberRecord | undefined = useUsersModule().users[who.split(' ')[1]!];
    const data = userInfo ? { userInfo, flag } : { all: !flag, flag };
    room.messages.sentCustomMsg({ type: Kinds.AUTH_MIC_MSG, data });
  };
  // The same shape as stored. The right of all is kept as "allowed" and is turned round here to
  // match the forbidding flags.
  const here = () => ({
    all: useAuthModule().getAuthObj[Kinds.AUTH_MIC_MSG] ? 0 : 1,
    a: useUsersModule().users.a!.is_forbid_microphone,
    b: useUsersModule().users.b!.is_forbid_microphone,
  });
  return { stored, steps, order, here, onStored, messages: room.messages };
}

const [refused, lost] = [{ failure: refusal }, { failure: silence }];
// Each row gives the server's next answers, the orders, the state that must hold at the end both
// here and on the server, and the toasts. With two lost answers 'mute a' needs a third request,
// which is stored, and no toast appears.
test.each<[string, Step[], string[], object, string[]]>([
  ['a refusal is taken back', [refused], ['mute a'], { all: 0, a: 0, b: 0 }, ['Not now']],
  ['a lost answer is no refusal', [lost, lost], ['mute a'], { all: 0, a: 1, b: 0 }, []],
  [
    'a late refusal leaves newer orders alone',
    [{ seconds: 9, ...refused }],
    ['mute all', 'free all', 'mute all'],
    { all: 1, a: 1, b: 1 },
    [],
  ],
  [
    'what was said last holds last',
    [{ seconds: 9 }],
    ['mute all', 'free all', 'mute b'],
    { all: 0, a: 0, b: 1 },
    [],
  ],
  [
    'an order to one outlives the refusal of an older one to all',
    [refused],
    ['mute all', 'mute b'],
    { all: 0, a: 0, b: 1 },
    ['Not now'],
  ],
])('%s', async (_what, steps, orders, expected, told) => {
  const room = enterClass();
  // The spy may be the one from the row before, so its calls are cleared.
  const error = vi.spyOn(toast, 'error').mockClear();
  room.steps.push(...steps);
  for (const order of orders) {
    room.order(order);
    // A refusal without delay arrives within these 100 ms, before the next order. One that takes
    // nine seconds arrives after all orders were given, and then it must neither undo them nor be
    // shown.
    await vi.advanceTimersByTimeAsync(100);
  }
  await vi.runAllTimersAsync();
  expect(room.here()).toEqual(expected);
  expect(room.stored).toEqual(expected);
  expect(error.mock.calls.map(([text]) => text)).toEqual(told);
});

// The old order "all may talk" is repeated when c comes in, but b was muted after it was given.
// The repetition therefore has to name b as an exception.
test('what is said again to all for a newcomer opens nobody’s microphone that was switched off since', async () => {
  const { order, messages, stored, here } = enterClass();
  order('mute all');
  order('free all');
  await vi.advanceTimersByTimeAsync(500);
  // Changed on the server directly, as if by somebody else's order; the message below tells this
  // client about it.
  stored.b = 1;
  messages.receive(Kinds.AUTH_MIC_MSG, { userInfo: useUsersModule().users.b, flag: 1 }, 'b');
  messages.receive(Kinds.STUDENT_INFO, { userInfo: member('c') }, 'c');
  await vi.runAllTimersAsync();
  // The first two messages are the orders above; exactly one more may follow.
  expect(messages.sent.slice(2).map(({ data }) => data)).toMatchObject([{ all: true, except: ['b'] }]);
  expect(here()).toEqual({ all: 0, a: 0, b: 1 });
});

// The same rule for the board, with a member who isn't set on the podium. The server's list
// already shows b without the right, and the assistant's message says so to the room.
test('what is said again to all for a newcomer gives nobody off the podium the pen that he has lost since', async () => {
  const [before, since] = [member('b'), member('b', { is_forbid_board: 1 })];
  const { enter, messages } = openClass({
    services: {
      courseManage: { updateBoardState: async () => {}, getUserList: async () => listOf([since]) },
      user: { getEntryInfo: async () => ({ self: { global_forbid_board: 0 } as never }) },
    },
  });
  useRootStore().commit('setLessonState', 1);
  useOperateAuthModule().addNewUser(before);
  enter(() => useRightSends({ onStored() {} }));
  messages.sentCustomMsg({ type: Kinds.AUTH_BOARD_MSG, data: { all: true, flag: 0 } });
  await vi.advanceTimersByTimeAsync(500);
  messages.receive(Kinds.AUTH_BOARD_MSG, { userInfo: since, flag: 1 }, 'assistant');
  messages.receive(Kinds.STUDENT_INFO, { userInfo: member('c') }, 'c');
  await vi.runAllTimersAsync();
  expect(messages.sent.slice(1).map(({ data }) => data)).toMatchObject([{ all: true, except: ['b'] }]);
});

// A message reported as failed may still have reached some. Since the mute never got to the
// server, a second message with flag 0 brings those listeners back to what is stored.
test('whoever heard an order that did not get out for certain hears what holds', async () => {
  const { order, messages, stored } = enterClass();
  messages.outcome = 'Fail';
  order('mute a');
  await vi.advanceTimersByTimeAsync(0);
  messages.outcome = 'Success';
  await vi.runAllTimersAsync();
  expect(messages.sent.map(({ data }) => data.flag)).toEqual([1, 0]);
  expect(stored.a).toBe(0);
});
