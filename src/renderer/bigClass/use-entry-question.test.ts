// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import { useOperateAuthModule } from '@classroom/store';
import { listOf, member, OWN_ID, openClass } from './testing/open-class';
import { useEntryQuestion } from './use-entry-question';

// Put here so that the real clock comes back even when the test fails halfway.
afterEach(() => void vi.useRealTimers());

test('what is opened after the answer and before the members’ list is there is asked for; later senders are known', async () => {
  vi.useFakeTimers();
  const { messages, enter } = openClass({});
  const [ask, show] = [vi.fn(async () => 'tools'), vi.fn()];
  const { load } = enter(() => ({
    load: useEntryQuestion({ ask, show, changedBy: [Kinds.RANK_LIST_MSG] }),
  }));
  // The 5000 ms leave room for the pause after a change, up to 1000 ms, and for the second
  // question that follows it.
  const drop = async () => {
    messages.emit('dropped', { type: Kinds.RANK_LIST_MSG });
    await vi.advanceTimersByTimeAsync(5000);
    return show.mock.calls.length;
  };
  expect(await drop()).toBe(0);
  await load();
  // `load` has shown once; this message finds an answer but no list, so it asks and shows again.
  expect(await drop()).toBe(2);
  // Once the own id is found in the list, a dropped message only notes its time.
  useOperateAuthModule().initUserList(listOf([member(OWN_ID)]));
  expect(await drop()).toBe(2);
});
