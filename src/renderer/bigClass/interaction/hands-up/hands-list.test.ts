// @vitest-environment happy-dom
import { mount } from '@vue/test-utils';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { nextTick } from 'vue';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import { toast } from '@foundation/ui/toast/toast';
import { openClass, type FakeMessages } from '../../testing/open-class';
import HandsList from './HandsList.vue';
import { useHandsList } from './use-hands-list';

// The list stamps hands with steadyNow and sweeps them with setInterval, so the test's clock has
// to drive both.
beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/**
 * The tick lets the watcher of the list start its sweep; without it no interval would exist yet
 * when the test moves the clock.
 */
const raiserIn = (messages: FakeMessages) => (userId: string) => {
  messages.receive(Kinds.RAISE_HAND_MSG, { userId, userName: userId });
  return nextTick();
};

test('a hand goes down five seconds after it went up, but not under the pointer', async () => {
  const { messages, enter } = openClass();
  const { hands, hold, release, leave } = enter(useHandsList);
  const raise = raiserIn(messages);
  const ids = () => hands.value.map(({ userId }) => userId);

  await raise('s1');
  vi.advanceTimersByTime(3000);
  // The second message comes while s1 is still up and must not renew its time, or s1 would outlive
  // the next check.
  await raise('s1');
  await raise('s2');
  expect(ids()).toEqual(['s1', 's2']);
  // At 5400 ms s1 is older than 5000 and gone, while s2, raised at 3000, is 2400 old.
  vi.advanceTimersByTime(2400);
  expect(ids()).toEqual(['s2']);

  hold();
  vi.advanceTimersByTime(60_000);
  expect(ids()).toEqual(['s2']);
  // Release grants five more seconds, however old the hand is: s2 still stands after 4800 ms and
  // is gone by 5200.
  release();
  vi.advanceTimersByTime(4800);
  expect(ids()).toEqual(['s2']);
  vi.advanceTimersByTime(400);
  expect(ids()).toEqual([]);
  leave();
});

test('a press invites nobody whom the list has only just moved under the pointer', async () => {
  const { messages, plugins } = openClass();
  const error = vi.spyOn(toast, 'error');
  const list = mount(HandsList, { global: { plugins } });
  const raise = raiserIn(messages);
  // They have left, which is told to whoever invites them.
  const press = async () => {
    // A click of the pointer has detail 1, one from the keyboard 0. The number of error toasts
    // serves as the count of invitations that went through.
    await list.get('li:last-child button').trigger('click', { detail: 1 });
    return error.mock.calls.length;
  };
  await raise('s1');
  await raise('s2');
  vi.advanceTimersByTime(1000);
  // A press at the moment of entering doesn't count, and one 500 ms later does. The arrival of s3
  // then moves the rows and starts the wait again.
  await list.get('section').trigger('mouseenter');
  expect(await press()).toBe(0);
  vi.advanceTimersByTime(500);
  expect(await press()).toBe(1);
  await raise('s3');
  expect(await press()).toBe(1);
  list.unmount();
});
