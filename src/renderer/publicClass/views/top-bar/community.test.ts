// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { refusal } from '@foundation/testing/page-stage';
import { openLive } from '../../testing/open-live';
import { useCommunity } from './use-community';

// The clock is faked before the view is entered, so that its waiting can be skipped.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a way into the community that can’t be had is told, and can be asked for again', async () => {
  // Read at each request, so flipping it later changes the answer without opening another live.
  let isDown = true;
  const answers = {
    '/_alive/client/community/get_alive_community_info': () => ({
      is_bind_community: 1,
      community_item: { community_id: 'c_1' },
    }),
    '/_alive/client/alive_jump_community'() {
      if (isDown) throw refusal(5, 'Not now');
      return { jumpUrl: 'https://shop.test/c_1' };
    },
  };
  const view = openLive({ answers }).enter(useCommunity);
  await vi.advanceTimersByTimeAsync(5000);
  // The binding is known although the link was refused: the two come from separate requests.
  expect([view.isBound.value, view.hasFailed.value, view.link.value]).toEqual([true, true, '']);
  isDown = false;
  void view.load();
  // The load isn't awaited; advancing by nothing lets its promises settle.
  await vi.advanceTimersByTimeAsync(0);
  expect([view.hasFailed.value, view.link.value]).toEqual([false, 'https://shop.test/c_1']);
  view.leave();
});
