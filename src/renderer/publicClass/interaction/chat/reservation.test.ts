// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest';
import { refusal, SILENCE } from '@foundation/testing/page-stage';
import { toast } from '@foundation/ui/toast/toast';
import { openLive } from '../../testing/open-live';
import { rowOf } from './chat-row';
import { useChatStore } from './chat-store';
import { useReservation } from './kinds/use-reservation';

// Toasts stand in the document's body, where the next test would otherwise find the text of the
// last one.
afterEach(() => {
  toast.closeAll();
  vi.useRealTimers();
});

/**
 * Opens a live whose server gives the two answers passed in, puts one announcement into the chat
 * and returns its row together with `press` and `isBusy`.
 */
function open(subscribe: () => unknown, isFollowed = () => false) {
  const { enter } = openLive({
    answers: {
      '/_alive/client/preview/subscribe': subscribe,
      '/_alive/client/get_subscription_state': () => ({ list: [{ is_subscribe: Number(isFollowed()) }] }),
    },
  });
  const row = rowOf({ comment_id: 'c', content_type: 30, more_info: { preview_id: 'l_2' } }, true)!;
  // `press` changes the row through the store by its id, so it has to be there first; the tests
  // then read the flag from this same object.
  useChatStore().add([row]);
  return { row, ...enter(() => useReservation(() => row)) };
}

// Code 10005 counts as a success and 10008 has a text of its own. Code 1 stands for the other
// refusals, and a lost connection asks for another try.
test.each([
  ['a success', () => ({ is_attention: 1 }), true, '预约成功'],
  [
    'a second one',
    () => {
      throw refusal(10005);
    },
    true,
    '预约成功',
  ],
  [
    'a teacher without WeChat',
    () => {
      throw refusal(10008);
    },
    false,
    '请先绑定微信帐号再预约',
  ],
  [
    'a live that has begun',
    () => {
      throw refusal(1);
    },
    false,
    '直播已不可预约',
  ],
  [
    'a lost line',
    () => {
      throw SILENCE;
    },
    false,
    '预约失败，请重试',
  ],
])('%s is told', async (_what, subscribe, isReserved, text) => {
  const { row, press } = open(subscribe);
  await press();
  expect([row.isReserved, document.body.textContent]).toEqual([isReserved, expect.stringContaining(text)]);
});

test('whoever doesn’t follow the account yet is reminded once he does', async () => {
  let isFollowed = false;
  const { row, press } = open(
    () => ({ is_attention: 0, qr_code_url: 'https://a.example/q.png' }),
    () => isFollowed,
  );
  // Not awaited yet: `press` ends only after the dialog has been answered.
  const pressed = press();
  await vi.waitFor(() => expect(document.querySelector('[role=dialog] img')).not.toBeNull());
  expect(row.isReserved).toBe(false);
  // From now on the state request answers `is_subscribe: 1`, which lets the dialog finish and
  // `press` mark the row.
  isFollowed = true;
  await pressed;
  expect(row.isReserved).toBe(true);
});
